/** Guests who pay before the meal is over lose nothing of it, and keep their table no longer than they need it. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { chooseDessert } from '../../../domain/orders/line-changes.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import type { StillToCome, TableBill } from '../../../domain/orders/table-bill.ts'
import { aRestaurant, callFunction, literal, nobody, staff } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

/**
 * Set before every test. `table` is also the default argument of helpers below, which is evaluated
 * at each call and so gives the current test's table.
 */
let restaurant: string
let table: string
let guests: Caller
let waiter: Caller

beforeEach(async () => {
  restaurant = await aRestaurant(db)
  waiter = await staff(db, restaurant, 'Camarero')
  // Made here and not by the database, because the guests' phone must carry the same token as the
  // table. The semicolon before the next statement keeps its bracket from being read as an index
  // into this call's result.
  const token = randomUUID()
  ;[{ id: table }] = await sql<{ id: string }>(
    `insert into mesas (local_id, numero_mesa, qr_code_data) values ('${restaurant}', '1', '${token}') returning id`,
  )
  guests = { ...nobody, tableToken: token }
})

/**
 * Each line is a served soup for 5 € unless it says otherwise, so `order({})` is one plain soup
 * and `order()` an order without lines.
 */
const order = async (...lines: Partial<OrderLine>[]) => {
  const items = lines.map(line => ({ nombre: 'Sopa', precio_unitario: 5, estado_item: 'servido', ...line }))
  const [{ id }] = await sql<{ id: string }>(
    `insert into comandas (local_id, mesa_id, items) values ('${restaurant}', '${table}', ${literal(items)}) returning id`,
  )
  return id
}

/** All that the table owes, as its guests' phone pays it, or the waiter. */
const pay = (method: 'Tarjeta (QR)' | 'Efectivo') =>
  sql(`select private.charge_table(id, sesion_actual_id, (private.bill_of(m)).orders, (private.bill_of(m)).due,
    '${method}', '${randomUUID()}', null, null, 0, 0) from mesas m where id = '${table}'`)

const billOf = (id = table) => callFunction<TableBill>(db, waiter, 'rpc_cuenta_mesa', { p_mesa_id: id })
const state = async (id = table) =>
  (await sql<{ estado: string }>(`select estado from mesas where id = '${id}'`))[0].estado
/** What runs by itself. */
const later = () => sql(`select private.free_paid_table('${restaurant}')`)
/**
 * The merge overwrites `estado_item` and keeps all other fields of each line. It needs an order
 * with lines, since `jsonb_agg` over none gives null.
 */
const serve = (id: string) =>
  sql(`update comandas set items = (select jsonb_agg(line || '{"estado_item": "servido"}')
    from jsonb_array_elements(items) line) where id = '${id}'`)

/**
 * Gives back the diner's id, which `choose` needs. The device id follows from the name, so a later
 * call can be made from the same phone.
 */
const join = (name: string) =>
  callFunction<string>(db, guests, 'rpc_unirse_mesa', { p_nombre: name, p_device_id: `movil-de-${name}` })
/**
 * Puts a coffee into the shared cart without ordering it. Restaurant and seating are copied from
 * the diner's row, so the diner must have joined first.
 */
const choose = (diner: string) =>
  sql(`insert into carrito_compartido (local_id, mesa_id, sesion_id, comensal_id, item_data, lineas)
    select local_id, '${table}', sesion_id, id, '{"nombre": "Café"}', '[{"nombre": "Café"}]' from comensales where id = '${diner}'`)

// Every case has one served soup, so that there is something to pay and the meal has begun. The
// expected strings join `que` and the dish's name. «Para más tarde» stands for a dessert not yet
// chosen: it is reported as `postre`, although its state is the same as that of the held course.
test.each<[what: string, arrange: () => Promise<unknown>, stillToCome: string[]]>([
  ['a held course', () => order({}, { nombre: 'Lubina', estado_item: 'en_espera' }), ['en_espera Lubina']],
  [
    'a dessert to be chosen',
    () => order({}, { nombre: 'Para más tarde', estado_item: 'en_espera' }),
    ['postre Para más tarde'],
  ],
  ['what was sent lately', () => order({}, { nombre: 'Flan', estado_item: 'en_cocina' }), ['en_cocina Flan']],
  ['a dish at the pass', () => order({}, { nombre: 'Flan', estado_item: 'en_pase' }), ['en_pase Flan']],
  [
    'what another guest has not sent',
    async () => {
      // The soup gives the phone something to pay for. Eva's coffee stays in the cart, so it is
      // awaited but not owed.
      await order({})
      await choose(await join('Eva'))
    },
    ['sin_enviar Café'],
  ],
])(
  'who pays by phone stays for %s, owes nothing, and goes after an hour',
  async (_what, arrange, expected) => {
    // `later` runs right after the payment to show that the automatic clearing leaves the table
    // alone as long as something is to come.
    await arrange()
    await pay('Tarjeta (QR)')
    await later()
    const { pendiente, comandas, por_llegar } = await billOf()
    expect({ pendiente, comandas }).toEqual({ pendiente: 0, comandas: [] })
    expect(por_llegar.map(({ que, linea }) => `${que} ${linea.nombre}`)).toEqual(expected)
    expect(await state()).toBe('ocupada')

    // The time of payment is moved back instead of waiting. After that one run frees the table,
    // although the dish never came.
    await sql(`update mesa_sesiones set pagada_el = now() - interval '61 minutes'`)
    await later()
    expect(await state()).toBe('libre')
  },
)

// Three reasons why nobody has to wait: the waiter took the money, even with a course still held;
// everything was served; or the dish is old enough to count as served.
test.each<[what: string, method: Parameters<typeof pay>[0], line: Partial<OrderLine>]>([
  ['whom the waiter has charged', 'Efectivo', { estado_item: 'en_espera' }],
  ['who have got everything', 'Tarjeta (QR)', {}],
  ['whose dishes nobody marks as served', 'Tarjeta (QR)', { estado_item: 'en_cocina' }],
])('guests %s leave a free table', async (_what, method, line) => {
  // The order is aged before the payment, because the payment itself frees the table here. `later`
  // is not called, so the age must already be right when the money comes in.
  const sent = await order(line)
  await sql(`update comandas set creado_el = now() - interval '40 minutes' where id = '${sent}'`)
  await pay(method)
  expect(await state()).toBe('libre')
})

test('guests who have paid get their last course and dessert, another round is charged, and then they go', async () => {
  // Only the fish costs anything, so the first payment is 5 €. The second line is a menu's open
  // dessert, priced 0, which is filled in after the payment.
  const meal = await order(
    { nombre: 'Lubina', estado_item: 'en_espera', pase: 2 },
    {
      nombre: 'Para más tarde',
      id: 'later',
      parent_menu_id: 'menu',
      precio_unitario: 0,
      estado_item: 'en_espera',
    },
  )
  await pay('Tarjeta (QR)')
  // Reads the lines as they are now and writes back whatever columns `steps` returns, its keys
  // being column names. An empty result makes an invalid statement, so a refused change fails the
  // test instead of passing unnoticed.
  const change = async (steps: (items: OrderLine[]) => object) => {
    const [{ items }] = await sql<{ items: OrderLine[] }>(`select items from comandas where id = '${meal}'`)
    const changes = Object.entries(steps(items)).map(([column, value]) => `${column} = ${literal(value)}`)
    await sql(`update comandas set ${changes} where id = '${meal}'`)
  }
  // Position 1 is the open dessert. On a paid order a dessert with a supplement of 2 is refused,
  // since that would leave something to pay; one without a supplement takes the placeholder's
  // place.
  await change(items => {
    const seen = { position: 1, line: items[1] }
    const paid = { items, estado: 'pagada', pagado: true }
    expect(chooseDessert(paid, seen, { nombre: 'Tarta', suplemento: 2 }, '')).toBeNull()
    return chooseDessert(paid, seen, { nombre: 'Flan', suplemento: 0 }, '') ?? {}
  })
  expect((await billOf()).por_llegar.map(({ linea }) => linea.nombre)).toEqual(['Lubina', 'Flan'])

  // A new order at the same seating, for another 5 €. Once both are served nothing is to come, but
  // the coffee is unpaid, so `later` must leave the table occupied.
  const coffee = await order({ nombre: 'Café', estado_item: 'en_cocina' })
  await Promise.all([meal, coffee].map(serve))
  await later()
  expect(await billOf()).toMatchObject({ pendiente: 5, por_llegar: [] })
  await pay('Tarjeta (QR)')
  expect(await state()).toBe('libre')
  // Two payments of 5: the paid meal was not charged a second time along with the coffee.
  expect(await sql(`select sum(importe)::int as paid from pagos where local_id = '${restaurant}'`)).toEqual([
    { paid: 10 },
  ])
})

/** Sent fifty minutes ago. */
const orderedLongAgo = async (line: Partial<OrderLine>) => {
  // The age is set after the insert. The line given overrides the defaults, so a case decides only
  // where the dish stands.
  const id = await order({ nombre: 'Cochinillo', ...line })
  await sql(`update comandas set creado_el = now() - interval '50 minutes' where id = '${id}'`)
  return id
}
/**
 * Changes only the first line of the order, which is enough because the orders it is used on have
 * one line.
 */
const standsAt = (id: string, place: string) =>
  sql(`update comandas set items = jsonb_set(items, '{0,estado_item}', '"${place}"') where id = '${id}'`)

// Each arrangement returns the order that is still cooking, so that the test can serve it at the
// end.
test.each<[what: string, arrange: () => Promise<string>]>([
  [
    'a kitchen is slow that says when dishes are done',
    async () => {
      // Another dish is moved from the kitchen to served first. That shows the kitchen does mark
      // its dishes, so one that has been unmarked for 50 minutes counts as still cooking, not as
      // eaten.
      await standsAt(await order({ nombre: 'Sopa', estado_item: 'en_cocina' }), 'servido')
      return orderedLongAgo({ estado_item: 'en_cocina' })
    },
  ],
  [
    'a course has only just started',
    async () => {
      // The order is 50 minutes old, but its course goes to the kitchen only now. The wait counts
      // from that start and not from when the order was placed.
      const held = await orderedLongAgo({ estado_item: 'en_espera' })
      await standsAt(held, 'en_cocina')
      return held
    },
  ],
])('guests who have paid keep their table while %s', async (_what, arrange) => {
  // With the dish cooking, neither the payment nor the automatic run frees the table. Marking it
  // as served is the only change before the second run, which does.
  const cooking = await arrange()
  await pay('Tarjeta (QR)')
  await later()
  expect((await billOf()).por_llegar).toMatchObject([{ que: 'en_cocina', linea: { nombre: 'Cochinillo' } }])
  await standsAt(cooking, 'servido')
  await later()
  expect(await state()).toBe('libre')
})

test('they keep no till open, and take what is to come along to another table', async () => {
  // Paid but not served, so the order belongs to no open bill and must still follow its guests.
  const meal = await order({ nombre: 'Lubina', estado_item: 'en_cocina' })
  await pay('Tarjeta (QR)')
  const [{ id: other }] = await sql<{ id: string }>(
    `insert into mesas (local_id, numero_mesa) values ('${restaurant}', '2') returning id`,
  )
  await callFunction(db, waiter, 'rpc_cambiar_mesa', {
    p_mesa_origen: table,
    p_mesa_destino: other,
    p_juntar: false,
  })
  expect(await sql(`select mesa_id from comandas where id = '${meal}'`)).toEqual([{ mesa_id: other }])
  // The till is inserted and passed on as a whole row within one statement. Its list of unpaid
  // tables must be empty: waiting for a dish is not owing money.
  const [{ unpaid }] = await sql<{ unpaid: { mesas: string[] } }>(
    `with till as (insert into apertura_caja (local_id, fondo_caja) values ('${restaurant}', 0) returning *)
     select private.still_unpaid(till) as unpaid from till`,
  )
  expect(unpaid.mesas).toEqual([])
  await serve(meal)
  await later()
  expect(await state(other)).toBe('libre')
})

test('an hour after paying the table is free; what was held is still to come, until others sit there', async () => {
  const meal = await order(
    { nombre: 'Arroz', estado_item: 'en_cocina' },
    { nombre: 'Lubina', estado_item: 'en_espera' },
    { nombre: 'Para más tarde', estado_item: 'en_cocina' },
  )
  // Kept from the start, because the table stops naming this seating once it is freed.
  const { sesion_id } = await billOf()
  // Asks by seating and not by table, so it still answers after the guests have left the table.
  const awaited = async () => {
    const [{ dishes }] = await sql<{ dishes: StillToCome[] }>(
      `select private.still_to_come('${sesion_id}') as dishes`,
    )
    return dishes.map(({ que, linea }) => `${que} ${linea.nombre}`)
  }
  await pay('Tarjeta (QR)')
  // The order's placing and payment move back together, and the seating's payment with them in the
  // next step. All three times then tell the same story of a meal paid over an hour ago.
  await sql(`update comandas set creado_el = creado_el - interval '61 minutes', pagado_el = pagado_el - interval '61 minutes'
    where id = '${meal}'`)
  await sql(`update mesa_sesiones set pagada_el = now() - interval '61 minutes' where id = '${sesion_id}'`)
  await later()
  expect(await state()).toBe('libre')
  // The rice counts as eaten after so long in the kitchen. The held fish was never started, and
  // the dessert was never chosen although its line says `en_cocina`, so both are still to come.
  expect(await awaited()).toEqual(['en_espera Lubina', 'postre Para más tarde'])

  // An order without lines is enough to seat others at the table, and it ends the wait for the
  // earlier seating.
  await order()
  expect(await awaited()).toEqual([])
})

test('a ticket that is taken back while a dish is on its way sends nobody from the table, and moves with them', async () => {
  // Set before the payment, whose fiscal ticket is the one taken back below.
  await sql(`update locales set nif_fiscal = 'B12345678' where id = '${restaurant}'`)
  const meal = await order({ nombre: 'Lubina', estado_item: 'en_cocina' })
  await pay('Tarjeta (QR)')
  const [{ ticket }] = await sql<{ ticket: string }>(
    `select ticket_fiscal_id as ticket from pagos where local_id = '${restaurant}'`,
  )
  const cashier = await staff(db, restaurant, 'Cajero')
  await callFunction(db, cashier, 'rpc_emitir_rectificativa', { p_ticket_original_id: ticket })
  // Taking back the ticket neither makes the guests owe the meal again nor ends their wait: the
  // amount stays 0 and the fish is still listed.
  await later()
  expect(await billOf()).toMatchObject({ pendiente: 0, por_llegar: [{ linea: { nombre: 'Lubina' } }] })

  const [{ id: other }] = await sql<{ id: string }>(
    `insert into mesas (local_id, numero_mesa) values ('${restaurant}', '2') returning id`,
  )
  await callFunction(db, waiter, 'rpc_cambiar_mesa', {
    p_mesa_origen: table,
    p_mesa_destino: other,
    p_juntar: false,
  })
  // The order is cancelled on paper but moves with the guests, because its dish is still on the
  // way. Were it left behind, the new table would have nothing to wait for.
  expect(await sql(`select mesa_id, estado from comandas where id = '${meal}'`)).toEqual([
    { mesa_id: other, estado: 'cancelada' },
  ])
  await serve(meal)
  await later()
  expect(await state(other)).toBe('libre')
})

test('what was never marked leaves the kitchen with its guests when they go after the last closing', async () => {
  const meal = await order(
    { nombre: 'Café', estado_item: 'en_cocina' },
    { nombre: 'Para más tarde', estado_item: 'en_cocina' },
  )
  await sql(`insert into apertura_caja (local_id, fondo_caja) values ('${restaurant}', 0)`)
  await pay('Tarjeta (QR)')
  // `select from` returns rows without columns, so only their number counts. An order is in the
  // kitchen while it has something to serve and is not archived.
  const isInKitchen = async () =>
    (await sql(`select from comandas where id = '${meal}' and por_servir and not kds_archivada`)).length > 0
  // Closing the till alone does not clear the kitchen, since the guests are still seated. The
  // order leaves it only with the run that frees the table an hour after payment.
  await sql(`update apertura_caja set activa = false where local_id = '${restaurant}'`)
  await later()
  expect(await isInKitchen()).toBe(true)

  await sql(
    `update mesa_sesiones set pagada_el = now() - interval '61 minutes' where local_id = '${restaurant}'`,
  )
  await later()
  expect(await isInKitchen()).toBe(false)
})

test('guests who have their money back, and a dish on its way, do not read that their order was cancelled', async () => {
  await sql(`update locales set nif_fiscal = 'B12345678' where id = '${restaurant}'`)
  await join('Eva')
  await order({ nombre: 'Lubina', estado_item: 'en_cocina' })
  // Must be read before paying: a payment taken by the waiter frees the table at once, and the
  // phone then has to ask for the seating by its id.
  const { sesion_id } = await billOf()
  await pay('Efectivo')
  const [{ ticket }] = await sql<{ ticket: string }>(
    `select ticket_fiscal_id as ticket from pagos where local_id = '${restaurant}'`,
  )
  const cashier = await staff(db, restaurant, 'Cajero')
  await callFunction(db, cashier, 'rpc_emitir_rectificativa', { p_ticket_original_id: ticket })
  // Taking back the ticket cancels the order, yet the farewell says `pagada` and still lists the
  // fish.
  expect(
    await callFunction(db, guests, 'rpc_despedida', { p_sesion_id: sesion_id, p_device_id: 'movil-de-Eva' }),
  ).toMatchObject({ estado: 'pagada', por_llegar: [{ linea: { nombre: 'Lubina' } }] })
})
