/** What guests send from their phones becomes an order once, whoever sends at once and however often. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { isOffItsMenu, type SetMenu } from '../../../domain/set-menus/index.ts'
import {
  aRestaurant,
  callFunction,
  literal,
  nobody,
  sendCart,
  staff,
} from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

let restaurant: string
let table: string
let guests: Caller

// A new restaurant, table and token for each test, so that the cart and orders of one do not reach
// the next. guests holds only the table's token; which phone speaks is said in the call, by
// p_device_id.
beforeEach(async () => {
  restaurant = await aRestaurant(db)
  const token = randomUUID()
  const [{ id }] = await sql<{ id: string }>(
    `insert into mesas (local_id, numero_mesa, qr_code_data) values ('${restaurant}', '1', '${token}') returning id`,
  )
  table = id
  guests = { ...nobody, tableToken: token }
})

/** Sits down with a phone of this name. */
const join = (name: string) =>
  callFunction<string>(db, guests, 'rpc_unirse_mesa', { p_nombre: name, p_device_id: `movil-de-${name}` })

/**
 * Several lines make one cart row. The sitting is the diner's own, but the table is the one from
 * beforeEach, so this does not serve for a diner at a second table.
 */
const choose = (diner: string, ...lines: OrderLine[]) =>
  sql(`insert into carrito_compartido (local_id, mesa_id, sesion_id, comensal_id, item_data, lineas)
    select local_id, '${table}', sesion_id, id, '{}', ${literal(lines)} from comensales where id = '${diner}'`)

const seating = async () =>
  (await sql<{ id: string }>(`select sesion_actual_id as id from mesas where id = '${table}'`))[0].id

/**
 * Names no phone and goes through without anybody being ready, unlike sendWith.
 */
const sendAll = () => sendCart(db, table)

/** What somebody with the table's code asks with this phone. */
const sendWith = async (name: string, p_sesion_id?: string) =>
  callFunction<string>(db, guests, 'confirmar_pedido_grupal', {
    p_mesa_id: table,
    p_sesion_id: p_sesion_id ?? (await seating()),
    p_device_id: `movil-de-${name}`,
  })

/**
 * The name gives the phone and p_comensal_id the diner, kept apart so that a test can try to send
 * another guest's dishes. The sitting is the one current at the time of the call.
 */
const sendOwn = async (name: string, p_comensal_id: string) =>
  callFunction<string>(db, guests, 'confirmar_pedido_individual', {
    p_mesa_id: table,
    p_sesion_id: await seating(),
    p_comensal_id,
    p_device_id: `movil-de-${name}`,
  })

/** The dishes of all orders, and where they stand. */
const ordered = async () => {
  const lines = await sql<{ line: OrderLine }>(
    `select line from comandas, jsonb_array_elements(items) line where mesa_id = '${table}'`,
  )
  return lines.map(({ line }) => `${line.comensal_nombre}: ${line.nombre} ${line.estado_item}`).sort()
}

test('phones that all send at the same moment, each twice, order every dish once', async () => {
  const names = ['Ana', 'Eva', 'Luis', 'Pepe']
  const diners = await Promise.all(names.map(join))
  await Promise.all(diners.map(diner => choose(diner, { nombre: 'Arroz' })))
  // Twelve requests race: for each of four diners the whole cart twice and the own dishes once.
  // Whoever comes too late must get CARRITO_VACIO rather than an error, and each dish must be in
  // the orders exactly once.
  const answers = await Promise.all(
    diners.flatMap((diner, place) => [sendAll(), sendOwn(names[place], diner), sendAll()]),
  )
  expect(new Set(answers)).toEqual(new Set(['OK', 'CARRITO_VACIO']))
  expect(await ordered()).toEqual(names.map(name => `${name}: Arroz en_cocina`))
})

test('the whole cart goes out with a guest’s phone once all who take part are ready; whoever is alone sends the own dishes', async () => {
  const [ana, luis, eva] = [await join('Ana'), await join('Luis'), await join('Eva')]
  for (const diner of [ana, luis, eva]) await choose(diner, { nombre: 'Arroz' })
  const ready = (...names: string[]) =>
    sql(`update comensales set listo = nombre = any ('{${names}}') where local_id = '${restaurant}'`)
  // the code alone sends nothing
  await expect(sendWith('casa')).rejects.toThrow('Antes dinos tu nombre.')
  await ready('Ana')
  // Ana is ready, but Eva and Luis have just joined and have dishes in the cart, so nothing goes
  // out and the answer names them.
  expect(await sendWith('Ana')).toBe('FALTA: Eva, Luis')
  const asleep = (...names: string[]) =>
    sql(
      `update comensales set ultima_conexion = now() - interval '1 minute' where nombre = any ('{${names}}')`,
    )
  await asleep('Luis', 'Eva')
  // After a minute of silence the others no longer hold Ana back. She is the only one ready, so
  // her dish goes and theirs stay in the cart.
  expect(await sendWith('Ana')).toBe('OK')
  expect(await ordered()).toEqual(['Ana: Arroz en_cocina'])
  // who is ready may put the phone away, and nobody waits for the others who have
  await ready('Ana', 'Luis')
  // Luis takes part although his phone sleeps, because he is ready. With two taking part the whole
  // cart goes, Eva's dish included, though she is neither ready nor awake.
  expect(await sendWith('Ana')).toBe('OK')
  expect(await ordered()).toEqual(['Ana', 'Eva', 'Luis'].map(name => `${name}: Arroz en_cocina`))
})

test('the later courses of a set menu wait for the waiter', async () => {
  const ana = await join('Ana')
  const course = (nombre: string, pase: number) => ({ nombre, pase, es_menu: true, parent_menu_id: 'menu' })
  await choose(ana, course('Sopa', 1), course('Lomo', 2), course('Flan', 3))
  // This drink is outside the menu and has the highest course, yet it is cooked at once, so the
  // course number alone makes nothing wait. Of the menu only course 1 goes to the kitchen.
  await choose(ana, { nombre: 'Caña', pase: 4 })
  expect(await sendAll()).toBe('OK')
  expect(await ordered()).toEqual([
    'Ana: Caña en_cocina',
    'Ana: Flan en_espera',
    'Ana: Lomo en_espera',
    'Ana: Sopa en_cocina',
  ])
})

test('a dessert goes with the desserts, and is cooked at once', async () => {
  const categories = await sql<{ id: string }>(`insert into categorias (local_id, nombre)
    values ('${restaurant}', 'Carnes'), ('${restaurant}', 'Postres caseros') returning id`)
  // Both dishes say course 1 and differ only in name and category. The one under Postres caseros
  // comes out as course 5, the other keeps 1, and neither waits.
  const dishes = ['Lomo', 'Flan'].map((nombre, place) => ({
    nombre,
    pase: 1,
    categoria_id: categories[place].id,
  }))
  await choose(await join('Ana'), ...dishes)
  expect(await sendAll()).toBe('OK')
  const [{ items }] = await sql<{ items: OrderLine[] }>(
    `select items from comandas where mesa_id = '${table}'`,
  )
  expect(items.map(({ nombre, pase, estado_item }) => [nombre, pase, estado_item])).toEqual([
    ['Lomo', 1, 'en_cocina'],
    ['Flan', 5, 'en_cocina'],
  ])
})

test('a sold-out dish holds the order back, unless the phone of its diner sleeps', async () => {
  const [ana, luis] = [await join('Ana'), await join('Luis')]
  const [{ id }] = await sql<{ id: string }>(
    `insert into productos (local_id, nombre, activo) values ('${restaurant}', 'Gambas', false) returning id`,
  )
  await choose(ana, { nombre: 'Arroz' })
  await choose(luis, { nombre: 'Gambas', producto_id: id })
  await sql('update comensales set listo = true')
  // The refusal is an answer and not an error, and it holds back Ana's rice as well as the dish
  // that is sold out.
  expect(await sendAll()).toBe('AGOTADO: Gambas')
  expect(await ordered()).toEqual([])
  // whoever has to choose again is not ready, the others are
  expect(await sql(`select nombre from comensales where listo and local_id = '${restaurant}'`)).toEqual([
    { nombre: 'Ana' },
  ])

  // With Luis asleep his dish stays in the cart and the rest goes. Sending his own dishes still
  // meets the sold-out one.
  await sql(`update comensales set ultima_conexion = now() - interval '1 minute' where id = '${luis}'`)
  expect(await sendAll()).toBe('OK')
  expect(await ordered()).toEqual(['Ana: Arroz en_cocina'])
  expect(await sendOwn('Luis', luis)).toBe('AGOTADO: Gambas')
  // as it is with one that the office has deleted meanwhile
  await sql(`delete from productos where id = '${id}'`)
  expect(await sendOwn('Luis', luis)).toBe('AGOTADO: Gambas')
})

test('a dish of a set menu holds the order back once its menu has another one in its place', async () => {
  const menu_id = randomUUID()
  // Saves the menu again under the same id, with a single course. A dish left out of the call is
  // no longer offered.
  const offer = (...menu_items: { id: string; nombre_libre: string }[]) =>
    sql(
      `select guardar_menu(${literal({
        id: menu_id,
        local_id: restaurant,
        nombre: 'Del día',
        menu_pases: [{ nombre: 'Primeros', menu_items }],
      })})`,
    )
  const [soup, salad, later] = ['Lentejas', 'Ensalada', 'Para más tarde'].map(nombre_libre => ({
    id: randomUUID(),
    nombre_libre,
  }))
  // producto_id is null, so the line points to its dish through its id, which holds the menu's id
  // and the dish's. A name given in more replaces the plain one.
  const order = ({ id, nombre_libre: nombre }: typeof soup, more: Partial<OrderLine> = {}) => ({
    ...{ id: `menu_${menu_id}_0-${id}-0`, nombre, menu_id, producto_id: null, es_menu: true },
    ...more,
  })
  await offer(soup, salad, later)
  // The same dish with the course written behind its name. It must go missing together with the
  // plain one, and not before.
  const fromOtherCourse = order(salad, { nombre: 'Ensalada (Primeros)' })
  const dishes = [order(soup), order(salad), fromOtherCourse, order(later)]
  const ana = await join('Ana')
  await choose(ana, ...dishes)

  /** What the server and the pages find missing. */
  const missing = async () => {
    // Both ways of checking must agree line by line, or a page would show a dish as available that
    // the order is then refused for. A deleted menu comes as null and is passed on as undefined.
    const [{ menu }] = await sql<{ menu: SetMenu }>(`select private.whole_menu('${menu_id}') as menu`)
    const found = await sql<{ gone: boolean }>(
      `select private.is_off_its_menu(line) as gone from jsonb_array_elements(${literal(dishes)}) line`,
    )
    expect(found.map(({ gone }) => gone)).toEqual(dishes.map(dish => isOffItsMenu(menu ?? undefined, dish)))
    return dishes.filter((_dish, place) => found[place].gone).map(({ nombre }) => nombre)
  }
  expect(await missing()).toEqual([])
  // The dish's id is still on the menu but under another name, and that is enough to make the old
  // one missing. 'Para más tarde' is left out from here on and is still not reported.
  await offer({ ...soup, nombre_libre: 'Judías' }, salad)
  expect(await missing()).toEqual(['Lentejas'])
  await offer(soup)
  expect(await missing()).toEqual(['Ensalada', 'Ensalada (Primeros)'])
  expect(await sendAll()).toBe('AGOTADO: Ensalada, Ensalada (Primeros)')
  // who has begun a menu that ends is served all of it
  await sql(`delete from menus where id = '${menu_id}'`)
  expect(await missing()).toEqual([])
  expect(await sendAll()).toBe('OK')
})

test('a phone orders only for itself, and not for the guests who came after it', async () => {
  const [ana, luis] = [await join('Ana'), await join('Luis')]
  await choose(ana, { nombre: 'Arroz' })
  await expect(sendOwn('Luis', ana)).rejects.toThrow('Solo puedes enviar tus platos.')
  // Kept because setting the table free ends this sitting, and Eva's joining begins another. Her
  // phone is refused with the old id, as that bill is closed; Luis's is refused with the new one,
  // as he has not joined it.
  const before = await seating()
  await sql(`update mesas set estado = 'libre' where id = '${table}'`)
  await choose(await join('Eva'), { nombre: 'Pulpo' })
  await expect(sendWith('Eva', before)).rejects.toThrow('La cuenta de esta mesa ya se ha cerrado.')
  await expect(sendOwn('Luis', luis)).rejects.toThrow('Antes dinos tu nombre.')
  expect(await ordered()).toEqual([])
})

test('while every till is closed nobody sits down with a phone or orders with it', async () => {
  const ana = await join('Ana')
  await choose(ana, { nombre: 'Arroz' })
  // Without any till opening guests can order, as the other tests do. What shuts the phones out is
  // having a closed opening and no active one.
  await sql(`insert into apertura_caja (local_id, fondo_caja, activa) values ('${restaurant}', 0, false)`)
  await expect(sendAll()).rejects.toThrow('no se puede pedir desde el móvil')
  await expect(join('Luis')).rejects.toThrow('no se puede pedir desde el móvil')
  await sql(`insert into apertura_caja (local_id, fondo_caja) values ('${restaurant}', 0)`)
  await join('Luis')
  expect(await sendAll()).toBe('OK')
})

test('what guests left in the cart who went long ago is not for the next ones, unless they had ordered', async () => {
  const leave = () => sql(`update comensales set ultima_conexion = now() - interval '4 hours'`)
  await choose(await join('Ana'), { nombre: 'Arroz' })
  await leave()
  // When Luis joins, the only guest has been silent for four hours and nothing was ordered, so
  // Ana's rice does not reach the kitchen. Eva joins right after him and must not clear what he
  // has chosen.
  await choose(await join('Luis'), { nombre: 'Pulpo' })
  await join('Eva')
  expect(await sendAll()).toBe('OK')
  expect(await ordered()).toEqual(['Luis: Pulpo en_cocina'])
  const before = await seating()
  // The same silence, but after an order: Pepe joins the sitting that is there, and the order
  // stays with it.
  await leave()
  await join('Pepe')
  expect(await seating()).toBe(before)
})

test('a table that was only scanned is free half an hour after its phones have gone, one with an order or guests of the waiter stays', async () => {
  const idle = (minutes: number) =>
    sql(`update comensales set ultima_conexion = now() - interval '${minutes} minutes'`)
  // The first function finds the restaurants that are due, the second frees their forgotten
  // tables. The state of the table then tells whether it was among them.
  const free = async () => {
    await sql(
      `select private.free_forgotten_tables(id) from private.restaurants_with_forgotten_tables() due (id)`,
    )
    return (await sql(`select estado from mesas where id = '${table}'`))[0].estado === 'libre'
  }
  await join('Ana')
  await idle(29)
  expect(await free()).toBe(false)
  await idle(31)
  expect(await free()).toBe(true)

  const ana = await join('Ana')
  // pax stands for guests the waiter has seated. It is cleared again below, so that in the last
  // check only the order can keep the table.
  await sql(`update mesas set pax = 2 where id = '${table}'`)
  await idle(31)
  expect(await free()).toBe(false)
  await sql(`update mesas set pax = null where id = '${table}'`)
  await choose(ana, { nombre: 'Arroz' })
  await sendAll()
  await idle(31)
  expect(await free()).toBe(false)
})

test('who has joined at two tables is one diner once they are joined, and keeps the cart of both', async () => {
  const waiter = await staff(db, restaurant, 'Camarero')
  const there = randomUUID()
  const [{ id: p_mesa_destino }] = await sql<{ id: string }>(
    `insert into mesas (local_id, numero_mesa, qr_code_data) values ('${restaurant}', '2', '${there}') returning id`,
  )
  await choose(await join('Ana'), { nombre: 'Arroz' })
  const left = await seating()
  const p_device_id = 'movil-de-Ana'
  const ana = await callFunction<string>(db, { ...nobody, tableToken: there }, 'rpc_unirse_mesa', {
    p_nombre: 'Ana',
    p_device_id,
  })
  await callFunction(db, waiter, 'rpc_cambiar_mesa', { p_mesa_origen: table, p_mesa_destino, p_juntar: true })
  // A single row is left, now under the diner of the second table, so the dish has moved with Ana
  // and is not doubled.
  expect(
    await sql(`select comensal_id, mesa_id from carrito_compartido where local_id = '${restaurant}'`),
  ).toEqual([{ comensal_id: ana, mesa_id: p_mesa_destino }])
  // Asks with the first table's token about the sitting that was joined into the other. While the
  // other goes on, the answer carries its token; once that table is freed with the order unpaid,
  // the answer is cancelada.
  const farewell = () => callFunction(db, guests, 'rpc_despedida', { p_sesion_id: left, p_device_id })
  expect(await farewell()).toEqual({ estado: 'movida', token: there })
  // the phone slept until all was over
  await sql(`insert into comandas (local_id, mesa_id, items)
    values ('${restaurant}', '${p_mesa_destino}', '[{"nombre": "Arroz"}]')`)
  await sql(`select private.free_table('${p_mesa_destino}')`)
  expect(await farewell()).toMatchObject({ estado: 'cancelada' })
})

test('a phone hears of all that happens at its table, and of nothing while it is as the phone has it', async () => {
  const diner = await join('Ana')
  const ask = (p_marca?: string) =>
    callFunction<{ marca: string } | null>(db, guests, 'rpc_mi_mesa', {
      p_device_id: 'movil-de-Ana',
      ...(p_marca && { p_marca }),
    })
  const change = (columns: string) => () => sql(`update mesas set ${columns} where id = '${table}'`)
  const pay = (columns: string, values: string) =>
    sql(`insert into pagos (local_id, mesa_id, mesa_sesion_id, metodo_pago, ${columns})
      select local_id, id, sesion_actual_id, 'Efectivo', ${values} from mesas where id = '${table}'`)
  // The sequence counts: the cart row must be there before it is changed and removed, the order
  // before the kitchen and the discount touch it, and Luis before his phone is put away.
  const happenings: [string, () => Promise<unknown>][] = [
    ['another sits down', () => join('Luis')],
    ['somebody is ready', () => sql(`update comensales set listo = true where id = '${diner}'`)],
    ['a dish is chosen', () => choose(diner, { nombre: 'Arroz', precio_unitario: 12 })],
    [
      'another one instead',
      () => sql(`update carrito_compartido set cantidad = 2 where mesa_id = '${table}'`),
    ],
    ['it is removed', () => sql(`delete from carrito_compartido where mesa_id = '${table}'`)],
    [
      'the waiter takes an order',
      () =>
        sql(`insert into comandas (local_id, mesa_id, items)
          values ('${restaurant}', '${table}', '[{"nombre": "Flan", "precio_unitario": 5}]')`),
    ],
    [
      'the kitchen cooks',
      () =>
        sql(
          `update comandas set items = '[{"nombre": "Flan", "precio_unitario": 5.55, "estado_item": "en_pase"}]' where mesa_id = '${table}'`,
        ),
    ],
    ['a discount', change(`descuento_aplicado = true, valor_descuento_actual = '-10%'`)],
    ['the waiter is called', change('llamada_camarero = true')],
    ['somebody pays a part', () => pay('tipo_pago, importe', `'parcial_por_partes', 1`)],
    ['a phone is put away', () => sql(`update comensales set ultima_conexion = null where id <> '${diner}'`)],
    [
      'the till closes',
      () =>
        sql(`insert into apertura_caja (local_id, fondo_caja, activa) values ('${restaurant}', 0, false)`),
    ],
    [
      'other decimals',
      () => sql(`update locales set config_fiscal = '{"moneda_decimales": 0}' where id = '${restaurant}'`),
    ],
  ]
  let seen = await ask()
  // With the known mark there is no news; after the event the old mark brings an answer, which
  // equals the one asked for without a mark and differs from the last in more than the mark. It is
  // then the starting point for the next event.
  for (const [what, happen] of happenings) {
    expect(await ask(seen?.marca), what).toBeNull()
    await happen()
    const news = await ask(seen?.marca)
    expect(news, what).toEqual(await ask())
    expect({ ...news, marca: '' }, what).not.toEqual({ ...seen, marca: '' })
    seen = news
  }
})

test('a phone that was left on after its visit learns nothing of the next guests, until it joins them', async () => {
  await choose(await join('Ana'), { nombre: 'Arroz', precio_unitario: 12 })
  await sendAll()
  const ofAna = await seating()
  await sql(`select private.free_table('${table}')`)
  await choose(await join('Luis'), { nombre: 'Pulpo', precio_unitario: 20 })
  await sendAll()
  // Luis joins again with the same phone and stays one diner. So ofLuis expects a single guest, 20
  // on the bill for the Pulpo he sent, and 25 with the Flan that is still in the cart.
  await choose(await join('Luis'), { nombre: 'Flan', precio_unitario: 5 })
  const seenBy = (name: string, p_sesion_id: string | null = null) =>
    callFunction(db, guests, 'rpc_mi_mesa', { p_device_id: `movil-de-${name}`, p_sesion_id })
  const ofLuis = {
    comensales: [{ nombre: 'Luis' }],
    carrito: [{}],
    cuenta: { total: 20 },
    con_carrito: { total: 25 },
  }

  const nothing = {
    estado: 'libre',
    sesion: null,
    comensales: [],
    carrito: [],
    cuenta: null,
    con_carrito: { total: 0 },
  }
  expect(await seenBy('Ana')).toMatchObject(nothing)
  // nor does one that had only looked at the bill
  expect(await seenBy('Eva', ofAna)).toMatchObject(nothing)
  // who has just scanned the code sees the bill and can pay it
  for (const phone of ['Luis', 'Eva']) expect(await seenBy(phone)).toMatchObject(ofLuis)
  // what changes is heard of, and read only so
  for (const one of ['comandas', 'comensales', 'carrito_compartido', 'mesas', 'mesa_sesiones'])
    await expect(
      db.as(guests, query => query(`select * from ${one}`)),
      one,
    ).rejects.toMatchObject({ code: '42501' })
  // Joining makes her a guest of the current sitting, so the phone that was told nothing a moment
  // ago now gets the bill of 20.
  await join('Ana')
  expect(await seenBy('Ana')).toMatchObject({ cuenta: ofLuis.cuenta })
})
