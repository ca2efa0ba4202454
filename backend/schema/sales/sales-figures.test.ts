/** What the owner reads of the sales, beside what the tills have counted. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { billLines, linesToPay } from '../../../domain/orders/bill-lines.ts'
import type { Functions } from '../../../domain/rows.ts'
import { account, aRestaurant, callFunction, staff } from '../../../tests/support/callers.ts'
import { db, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

let restaurant: string
let cashier: Caller
let manager: Caller

// Each test gets a restaurant of its own, so the figures of today hold just what that test has
// sold.
beforeEach(async () => {
  restaurant = await aRestaurant(db)
  cashier = await staff(db, restaurant, 'Cajero')
  manager = await staff(db, restaurant, 'Manager')
})

/**
 * Runs with all rights, for preparing states that the functions would not produce. $here is
 * replaced when the call is made, so it means the restaurant of the current test.
 */
const sql = <Row = Record<string, unknown>>(text: string) =>
  db.withAllRights(query => query<Row>(text.replaceAll('$here', `'${restaurant}'::uuid`)))

/**
 * The cashier is the default caller because most steps are sales at the till; figures are read by
 * passing the manager.
 */
const call = <Name extends keyof Functions>(name: Name, given: Functions[Name]['args'], caller = cashier) =>
  callFunction<Functions[Name]['answer']>(db, caller, name, given)

type Row<Name extends keyof Functions> = Functions[Name]['answer'] extends (infer One)[] ? One : never

/** Of functions that answer with rows each call brings one. */
const read = <Name extends 'cifras_ventas' | 'cifras_reparto'>(name: Name, p_rango = 'today') =>
  call(name, { p_locales: `{${restaurant}}` as never, p_rango }, manager) as unknown as Promise<Row<Name>>

const dish = (nombre: string, precio_unitario: number, cantidad = 1) => ({
  nombre,
  precio_unitario,
  cantidad,
})

/** A new table with an order for each list of dishes. */
async function aTable(...orders: ReturnType<typeof dish>[][]) {
  // Each order says three guests. A table with two orders still has three and not six, which the
  // figures below rely on.
  const [{ id }] = await sql<{ id: string }>('insert into mesas (local_id) values ($here) returning id')
  for (const items of orders)
    await sql(`insert into comandas (local_id, mesa_id, items, datos_cliente)
      values ($here, '${id}', '${JSON.stringify(items)}', '{"comensales": 3}')`)
  return id
}

const billOf = (p_mesa_id: string) => call('rpc_cuenta_mesa', { p_mesa_id })

/**
 * Reads the bill anew before each payment, so session and amounts fit what is left to pay. The
 * fresh key makes each call a payment of its own and not a repetition of the last.
 */
async function checkout(table: string, p_metodo_pago: string) {
  const bill = await billOf(table)
  const { mesa_id: p_mesa_id, sesion_id } = bill
  return { bill, who: { p_mesa_id, p_sesion_id: sesion_id, p_metodo_pago, p_idempotency_key: randomUUID() } }
}

async function payAll(table: string, method: string, more: { p_propina?: number } = {}) {
  const { bill, who } = await checkout(table, method)
  // Inside the template the list of ids becomes text joined by commas, which with the braces is a
  // Postgres array. The cast only satisfies the generated types.
  const p_comandas = `{${bill.comandas.map(({ id }) => id)}}` as never
  await call('rpc_cobrar_mesa', { ...who, p_comandas, p_importe: bill.pendiente, ...more })
}

async function payPart(table: string, part: number, method: string) {
  const { bill, who } = await checkout(table, method)
  // Parts are numbered from 1 while the list starts at 0. Without a division both its id and the
  // amount are sent as null.
  await call('rpc_cobrar_parte', {
    ...who,
    p_division: bill.division?.id ?? null,
    p_parte: part,
    p_importe: bill.division?.partes[part - 1].importe ?? null,
  })
}

async function payLine(table: string, name: string, method: string) {
  const { bill, who } = await checkout(table, method)
  // The amount is taken from the first line with that name, so the dish must stand on the bill as
  // a single line. If it is missing, the call fails here.
  const lines = billLines(bill.comandas).filter(line => line.name === name)
  await call('rpc_cobrar_lineas', { ...who, p_lineas: linesToPay(lines), p_importe: lines[0].amount })
}

async function divide(table: string, p_partes: number) {
  const { sesion_id } = await billOf(table)
  await call('rpc_dividir_cuenta', { p_mesa_id: table, p_sesion_id: sesion_id, p_partes })
}

/**
 * The order is saved the way the till does it. The bag is then merged straight into datos_cliente,
 * which is how a delivery fee or a rider gets there.
 */
async function orderOutside(tipo: string, nombre: string, price: number, bag: object = {}) {
  const { comanda } = await call('rpc_guardar_pedido', {
    p_clave: randomUUID(),
    p_pedido: {
      local_id: restaurant,
      tipo,
      items: [dish(nombre, price)],
      datos_cliente: { nombre: 'Marta' },
    },
  })
  await sql(
    `update comandas set datos_cliente = datos_cliente || '${JSON.stringify(bag)}' where id = '${comanda.id}'`,
  )
  return comanda.id
}

const payOutside = (id: string, amount: number, method: string, more: object = {}) =>
  call('rpc_cobrar_pedido', {
    p_comanda_id: id,
    p_importe: amount,
    p_metodo_pago: method,
    p_clave: randomUUID(),
    ...more,
  })

test('the figures of a day with everything in it say what the till has counted', async () => {
  // of yesterday, and its money is given back today
  const returned = await orderOutside('Para Llevar', 'Fideuá', 8)
  await payOutside(returned, 8, 'Efectivo')
  // Moves all payments of the restaurant to yesterday, so it has to run before the other sales are
  // made.
  await sql(`update pagos set creado_el = now() - interval '1 day' where local_id = $here`)
  await sql(`update comandas set pagado_el = now() - interval '1 day' where local_id = $here`)
  // The till opens after the old payment and before its refund, so of that order it sees only the
  // 8 that go out. The 100 put in as float are no sales.
  const [{ id: p_apertura_id }] = await sql<{ id: string }>(
    `insert into apertura_caja (local_id, fondo_caja) values ($here, 100) returning id`,
  )
  await call('rpc_cancelar_pedido', { p_comanda_id: returned, p_pagado: true })

  // two orders, 10 % off, three guests who pay 9 each
  const shared = await aTable([dish('Caña', 2, 5)], [dish('Paella', 20)])
  // Five at 2 and one at 20 make 30; less 10 % that is 27, or 9 for each of the three parts.
  await sql(
    `update mesas set descuento_aplicado = true, valor_descuento_actual = '-10%' where id = '${shared}'`,
  )
  await divide(shared, 3)
  await payPart(shared, 1, 'Efectivo')
  await payPart(shared, 2, 'Tarjeta (Datáfono Banco)')
  await payPart(shared, 3, 'Bizum')
  // one dish first, then the rest with a tip
  const apart = await aTable([dish('Solomillo', 25), dish('Flan', 5)])
  await payLine(apart, 'Flan', 'Efectivo')
  // After the 5 for one dish, 25 are left to pay by card. The tip of 2 comes on top and is in
  // neither the sales nor the card total below.
  await payAll(apart, 'Tarjeta (Datáfono Banco)', { p_propina: 2 })
  // one of two has paid
  const open = await aTable([dish('Pulpo', 50)])
  await divide(open, 2)
  // Half of 50 is 25. It counts as sales and cash at once, but the table's order and guests are
  // not counted while the other half is open.
  await payPart(open, 1, 'Efectivo')

  // 20 less 10 % is 18, and with the tip of 1 it makes 19. The figures below count the 19 in full.
  await payOutside(await orderOutside('Para Llevar', 'Paella', 20), 19, 'Bizum', {
    p_descuento_pct: 10,
    p_propina: 1,
  })
  const regretted = await orderOutside('Para Llevar', 'Paella', 12)
  await payOutside(regretted, 12, 'Efectivo')
  // Paid and given back on the same day, the 12 cancel out and the order is in no count.
  await call('rpc_cancelar_pedido', { p_comanda_id: regretted, p_pagado: true })
  await payOutside(
    await orderOutside('Domicilio', 'Caña', 30, { coste_envio: 2.5 }),
    32.5,
    'Tarjeta (Datáfono Banco)',
  )

  const till = await call('rpc_resumen_caja', { p_apertura_id })
  const sales = await read('cifras_ventas')
  // The sum is 125.5, and cash 31, card 66.5 and Bizum 28 add up to it. The five orders are two at
  // the shared table, one at the next, one taken away and one delivered. The refund of 8 lowers
  // the takeaway amount but not its count. The six Caña are five at the table and one delivered.
  expect(sales).toMatchObject({
    ventas: 27 + 30 + 25 + 19 + 32.5 - 8,
    comandas: 5,
    comensales: 6,
    ticket_medio: 125.5 / 5,
    llevar: 1,
    llevar_importe: 19 - 8,
    domicilio: 1,
    domicilio_importe: 32.5,
    efectivo: 9 + 5 + 25 - 8,
    tarjeta: 9 + 25 + 32.5,
    bizum: 9 + 19,
    productos: [
      { nombre: 'Caña', cantidad: 6 },
      { nombre: 'Paella', cantidad: 2 },
      { nombre: 'Solomillo' },
      { nombre: 'Flan' },
    ],
  })
  expect(till.total_ventas).toBe(sales.ventas)

  // an order that an older version has stored as paid is in no till; trials and orders gone into others never count
  await sql(`insert into comandas (local_id, estado, pagado, items, modo_prueba, datos_cliente)
    select $here, 'pagada', true, '[{"nombre": "Caldo", "precio_unitario": 4}]', trial, bag::jsonb
    from (values (false, '{"metodo_pago": "Bizum"}'), (true, '{}'),
      (false, '{"consolidada_en_master": "${randomUUID()}"}')) orders (trial, bag)`)
  // Only the first of the three inserted orders counts, with 4. It has no payment, so its method
  // is taken from metodo_pago in datos_cliente.
  expect(await read('cifras_ventas')).toMatchObject({
    ventas: sales.ventas + 4,
    comandas: 6,
    bizum: 9 + 19 + 4,
  })

  // nobody has collected yet what this one costs more since it was paid
  const dearer = await orderOutside('Para Llevar', 'Caldo', 10)
  await payOutside(dearer, 10, 'Efectivo')
  // Saving under the same id raises the price of a paid order from 10 to 14.
  await call('rpc_guardar_pedido', {
    p_pedido: { id: dearer, tipo: 'Para Llevar', items: [dish('Caldo', 14)] },
    p_clave: randomUUID(),
  })
  // The 14 more are the 4 of the old order and the 10 that were collected. The 4 by which this one
  // grew are missing until somebody pays them.
  expect(await read('cifras_ventas')).toMatchObject({
    ventas: sales.ventas + 14,
    llevar: 2,
    llevar_importe: 19 - 8 + 10,
  })
})

test('kitchen, tables and riders are measured by what they did', async () => {
  const table = await aTable([dish('Paella', 20), dish('Flan', 5)])
  const forgotten = await aTable([dish('Caña', 2)])
  const carried = await orderOutside('Domicilio', 'Paella', 20, { repartidor_nombre: 'Iván' })
  await orderOutside('Domicilio', 'Paella', 10, { repartidor_nombre: 'Iván' })
  await orderOutside('Domicilio', 'Paella', 5)
  // The order matters: first all orders become 30 minutes old, then those of one table are set
  // back to 8 hours.
  await sql(`update comandas set creado_el = now() - interval '30 minutes' where local_id = $here`)
  await sql(`update comandas set creado_el = now() - interval '8 hours' where mesa_id = '${forgotten}'`)
  // Marks the dish at one position of the order as done, counting from 0.
  const cook = (place: number) =>
    sql(
      `update comandas set items = jsonb_set(items, '{${place},estado_item}', '"en_pase"') where mesa_id = '${table}'`,
    )
  await cook(0)
  // One of two dishes is ready, so the order as a whole has no time yet.
  expect(await sql(`select listo_el from comandas where mesa_id = '${table}'`)).toEqual([{ listo_el: null }])
  await cook(1)
  // the wait at the pass is not the kitchen's
  await sql(`update comandas set listo_el = now() - interval '10 minutes' where mesa_id = '${table}'`)
  // The change of state must not set listo_el anew. With the present moment in it the kitchen
  // would be given 30 minutes instead of 20.
  await sql(`update comandas set estado = 'listo' where mesa_id = '${table}'`)
  for (const served of [table, forgotten]) await payAll(served, 'Efectivo')
  await payOutside(carried, 20, 'Efectivo')
  await sql(`update comandas set estado = 'entregado', entregado_el = now() where id = '${carried}'`)
  // Ordered 30 minutes ago and ready 10 minutes ago gives the kitchen 20. The table left open for
  // 8 hours is not measured; with it the average would be 255 minutes instead of 30.
  expect(await read('cifras_ventas')).toMatchObject({
    minutos_cocina: 20,
    minutos_mesa: 30,
    mesas_medidas: 1,
  })
  // Only the delivered order counts for entregas and minutes. The riders' list also has the orders
  // still under way: 20 and 10 for the named rider, and 5 under a general name for the order
  // without one.
  expect(await read('cifras_reparto')).toEqual({
    entregas: 1,
    minutos: 30,
    repartidores: [
      { nombre: 'Iván', entregas: 2, importe: 30 },
      { nombre: 'Repartidor', entregas: 1, importe: 5 },
    ],
  })
})

test('the service as it is now: who sits, what is unpaid, cancelled or sold for less', async () => {
  const reduced = await aTable([dish('Paella', 20)], [dish('Flan', 5)])
  await sql(
    `update mesas set descuento_aplicado = true, valor_descuento_actual = '-10%' where id = '${reduced}'`,
  )
  await payAll(reduced, 'Efectivo')
  await payAll(await aTable([dish('Caña', 2)]), 'Efectivo')
  // Two unpaid orders at one table: one table in use, but two entries among the unpaid.
  await aTable([dish('Pulpo', 15)], [dish('Caña', 2)])
  await call('rpc_cancelar_pedido', {
    p_comanda_id: await orderOutside('Domicilio', 'Paella', 12),
    p_pagado: false,
  })
  await orderOutside('Para Llevar', 'Tarta', 6)
  const given = { p_local_id: restaurant, p_rango: 'today' }
  // The unpaid orders come newest first: 6, then 2, then 15. The last two were inserted directly
  // and have no cashier. The discount counts once for its table, although that had two orders.
  expect(await call('cifras_en_vivo', given, manager)).toMatchObject({
    mesas: 1,
    cancelaciones: 1,
    descuentos: 1,
    pendientes: [
      // who has entered it is asked about it
      { importe: 6, cajero: 'Cajero' },
      { clase: 'pendiente', importe: 2, cajero: null },
      { importe: 15, simbolo: '€' },
    ],
  })
  // The same question from the cashier, who is the default caller, is refused.
  await expect(call('cifras_en_vivo', given)).rejects.toThrow('No tienes permiso en este restaurante.')
})

test('a day begins at midnight where the restaurant is, and only who manages it reads its figures', async () => {
  await sql(`update locales set zona_horaria = 'Pacific/Auckland' where id = $here`)
  // each paid ten minutes after it was ordered
  const sold = (moment: string, price: number) =>
    sql(`insert into comandas (local_id, estado, pagado, total, items, creado_el, pagado_el)
      select $here, 'pagada', true, ${price}, '[{"nombre": "Caldo", "precio_unitario": ${price}}]',
        moment - interval '10 minutes', moment
      from (select (date_trunc('day', now() at time zone 'Pacific/Auckland') + interval '${moment}')
        at time zone 'Pacific/Auckland' as moment) at`)
  // Each sale is another power of ten, so the digits of a sum tell which ones are in it. This one
  // was ordered before midnight and paid after it, and counts for today: the payment decides.
  await sold('1 second', 1)
  await sold('-1 second', 10)
  await sold('-7 days', 100)
  await sold('-7 days -1 second', 1000)
  await sold('-30 days', 10_000)
  await sold('-30 days -1 second', 100_000)
  const sales = async (range: string) => (await read('cifras_ventas', range)).ventas
  // A week is today and the seven days before, so 1, 10 and 100 are in it and 1000, one second
  // earlier, is not. The month reaches back 30 days in the same way and leaves out the 100,000.
  expect([await sales('today'), await sales('week'), await sales('month')]).toEqual([1, 111, 11_111])
  const hours = { p_locales: `{${restaurant}}` as never, p_rango: 'month' }
  // Hours go by when the order was made. All five were ordered about ten minutes before midnight,
  // so hour 23 has the whole sum.
  expect(await call('ventas_por_hora', hours, manager)).toEqual({ hora: 23, importe: 11_111 })

  const others = await staff(db, await aRestaurant(db), 'Manager')
  // Neither the role of cashier in this restaurant nor that of manager in another one is enough.
  for (const caller of [cashier, others])
    for (const name of ['cifras_ventas', 'ventas_por_hora', 'cifras_reparto', 'cifras_club'] as const)
      await expect(call(name, hours, caller)).rejects.toThrow('No tienes permiso en este restaurante.')
})

test('an owner sees the month of each restaurant that is the own', async () => {
  const email = `${randomUUID()}@casa.es`
  const owner = await account(db, email)
  // The third restaurant is only opened to this account by a grant, it is not owned by it.
  const [first, second, granted] = [await aRestaurant(db, email), await aRestaurant(db, email), restaurant]
  await sql(`insert into locales_accesos (local_id, email_usuario) values ($here, '${email}')`)
  await sql(
    `update locales set config_fiscal = '{"moneda_simbolo": "$", "moneda_decimales": 0}' where id = '${second}'`,
  )
  // For the first restaurant the paid order and the one in the kitchen count, 5 each. The
  // cancelled one, the one from last month and the one gone into another do not.
  await sql(`insert into comandas (local_id, estado, pagado, items, creado_el, datos_cliente)
    select id::uuid, estado, estado = 'pagada', '[{"nombre": "Caldo", "precio_unitario": 5}]', at, bag::jsonb
    from (values
      ('${first}', 'pagada', now(), '{}'), ('${first}', 'en_cocina', now(), '{}'), ('${first}', 'cancelada', now(), '{}'),
      ('${first}', 'pagada', date_trunc('month', now()) - interval '2 days', '{}'),
      ('${first}', 'pagada', now(), '{"consolidada_en_master": "${randomUUID()}"}'),
      ('${granted}', 'pagada', now(), '{}')) orders (id, estado, at, bag)`)
  // The restaurant that was only granted is asked for as well. It is left out of the answer
  // without an error.
  const branches = await db.as(owner, query =>
    query(`select local_id, simbolo, decimales, ventas::float, pedidos
      from cifras_por_sede('{${[granted, second, first]}}')`),
  )
  // The second restaurant has sold nothing and still gets a row with zeros, in its own currency
  // and decimals. The rows do not follow the order in which the ids were given.
  expect(branches).toEqual([
    { local_id: first, simbolo: '€', decimales: 2, ventas: 10, pedidos: 2 },
    { local_id: second, simbolo: '$', decimales: 0, ventas: 0, pedidos: 0 },
  ])
})
