/** Meals for which nothing is owed: what a benefit has paid for is used up once it was eaten, however its guests are let go. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import type { TillSummary } from '../../../domain/till.ts'
import { aRestaurant, callFunction, literal, nobody, staff } from '../../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../../tests/support/site.ts'
import { takeOff } from '../../../tests/support/steps.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

/**
 * Filled anew before every test. The helpers below read these when they are called, so they work
 * only inside a test or the setup, never while the file is being loaded.
 */
let restaurant: string
let cashier: Caller
let table: string
let member: string
let till: string

/**
 * Column names go into the statement as they stand and only values pass through `literal`. Keys
 * and values of one object come in the same order, which keeps each value under its column.
 */
const add = async (to: string, row: Record<string, unknown>) => {
  const [{ id }] = await sql<{ id: string }>(
    `insert into ${to} (${Object.keys(row)}) values (${Object.values(row).map(literal)}) returning id::text`,
  )
  return id
}

// The order matters: each row carries the restaurant's id, and the table names the member. Her 30
// € and 100 points are more than any benefit below takes, so something is left over to compare.
beforeEach(async () => {
  restaurant = await aRestaurant(db)
  cashier = await staff(db, restaurant, 'Cajero')
  till = await add('apertura_caja', { local_id: restaurant, fondo_caja: 0 })
  member = await add('clientes', { local_id: restaurant, nombre: 'Eva', saldo_cashback: 30, puntos: 100 })
  table = await add('mesas', { local_id: restaurant, numero_mesa: '1', cliente_id: member })
})

const call = <Answer>(name: string, given: object) => callFunction<Answer>(db, cashier, name, given)

/** Paella for 20 €, and what else there is. */
const order = (estado_item: OrderLine['estado_item'], ...more: Partial<OrderLine>[]) =>
  add('comandas', {
    local_id: restaurant,
    mesa_id: table,
    items: [{ nombre: 'Paella', precio_unitario: 20, estado_item }, ...more],
  })

/**
 * The seating is looked up at each call and not kept from the setup, because it is whatever the
 * table has at that moment.
 */
const here = async () => ({
  p_mesa_id: table,
  p_sesion_id: (
    await sql<{ id: string }>(`select sesion_actual_id as id from mesas where id = '${table}'`)
  )[0].id,
})

/**
 * `more` is spread last, so each benefit adds its own fields. The key is new for each call, so
 * that no two redemptions share one.
 */
const spend = async (p_tipo: string, more: object) =>
  call('rpc_canjear_club', {
    ...(await here()),
    ...{ p_cliente_id: member, p_clave: randomUUID(), p_tipo, ...more },
  })

/**
 * The code has to exist before it can be redeemed. `worth` sets only its kind and value, and the
 * name stays fixed because each test has its own restaurant.
 */
async function useCode(worth: object) {
  await add('tarjetas_regalo', { local_id: restaurant, codigo: 'CODE', ...worth })
  await call('rpc_canjear_regalo', { ...(await here()), p_codigo: 'CODE', p_clave: randomUUID() })
}

/**
 * Each benefit covers exactly the 20 € of the paella. They are functions so that nothing is
 * created before a test asks for it, and their keys double as test names.
 */
const benefits: Record<string, () => Promise<unknown>> = {
  cashback: () => spend('cashback', { p_importe: 20 }),
  'a prize': async () => {
    // For a prize `p_importe` counts points, not euros: 80 is the prize's `puntos_coste`, while
    // its price of 20 matches the paella.
    const prize = { nombre: 'Paella', precio_base: 20, es_premio: true, puntos_coste: 80 }
    await spend('prize', {
      p_importe: 80,
      p_producto_id: await add('productos', { local_id: restaurant, ...prize }),
    })
  },
  'a full stamp card': async () => {
    // The menu comes first because the card refers to its id. Nine stamps are what the redemption
    // takes, and what must be back on the card when it is undone.
    const menu_id = await add('menus', { local_id: restaurant, nombre: 'del día', precio_base: 20 })
    const card = { restaurant_id: restaurant, customer_id: member, menu_id, current_stamps: 9 }
    await spend('free_menu', { p_tarjeta_id: await add('menu_loyalty_cards', card) })
  },
  'a discount code': () => useCode({ tipo_descuento: 'percent', valor_descuento: 100 }),
}

/** All that the member has, and whether the code is good. */
const wealth = async () =>
  (
    await sql(`select saldo_cashback::float as cashback, puntos,
      (select sum(current_stamps)::int from menu_loyalty_cards where customer_id = c.id) as stamps,
      (select estado = 'activa' from tarjetas_regalo where local_id = c.local_id) as code
    from clientes c where id = '${member}'`)
  )[0]

const register = () => call<TillSummary>('rpc_resumen_caja', { p_apertura_id: till })

/**
 * Both ways look up the seating or the pending list at the moment they run. The till has to hand
 * back what it has seen as pending, so the summary is fetched inside the same call.
 */
const ways: Record<string, () => Promise<unknown>> = {
  'the waiter frees the table': async () =>
    call('rpc_liberar_mesa', { ...(await here()), p_modo: 'cancelar' }),
  'the last till cancels «fantasmas»': async () =>
    call('rpc_cancelar_pendientes', { p_apertura_id: till, p_visto: (await register()).pendientes }),
}

const bill = () => call<TableBill>('rpc_cuenta_mesa', { p_mesa_id: table })

// Four benefits times two ways of leaving give eight cases. A benefit or way added to the records
// above is tested in all combinations.
test.each(Object.keys(benefits).flatMap(benefit => Object.keys(ways).map(way => [benefit, way])))(
  '%s is used up once the meal was eaten, also when %s; before that it comes back',
  async (benefit, way) => {
    // The flan costs nothing and is still in the kitchen. One served dish is thus enough for the
    // meal to count as eaten.
    const placed = await order('servido', { nombre: 'Flan', precio_unitario: 0, estado_item: 'en_cocina' })
    await benefits[benefit]()
    // Taken after the benefit was spent and before the guests go. With cashback it holds 30 - 20 =
    // 10, and any refund would show as a difference.
    const spent = await wealth()
    expect(await bill()).toMatchObject({ pendiente: 0, saldada: true })
    // A table that owes 0 is still listed as pending, which is how the last till gets to it.
    expect((await register()).pendientes.mesas).toMatchObject([{ importe: 0 }])
    await ways[way]()
    expect(await wealth()).toEqual(spent)
    // The path filter leaves out lines with a negative price, so only dishes are compared. The
    // flan keeps `en_cocina`: closing the order does not mark it as served.
    expect(
      await sql(`select estado, total::int, jsonb_path_query_array(items, '$[*] ? (@.precio_unitario >= 0).estado_item') as dishes
      from comandas where id = '${placed}'`),
    ).toEqual([{ estado: 'pagada', total: 0, dishes: ['servido', 'en_cocina'] }])
    expect(await register()).toMatchObject({ total_ventas: 0, pendientes: { mesas: [] } })
  },
)

test.each(Object.keys(benefits))('%s comes back when nothing was served yet', async benefit => {
  // Read before the benefit exists. The stamp card and the code are created later, so here
  // `stamps` and `code` are null and the expected values have to be added below.
  const owned = await wealth()
  await order('en_cocina')
  await benefits[benefit]()
  // Nothing is owed, yet the bill is not settled, because no dish has been served. Freeing the
  // table therefore gives the benefit back.
  expect(await bill()).toMatchObject({ pendiente: 0, saldada: false })
  await ways['the waiter frees the table']()
  // Spreading `false` adds nothing, so each of these changes the expectation only for its own
  // benefit.
  const full = benefit === 'a full stamp card' && { stamps: 9 }
  const good = benefit === 'a discount code' && { code: true }
  expect(await wealth()).toEqual({ ...owned, ...full, ...good })
})

test('guests who owed nothing are thanked on their phones, and do not read that their order was cancelled', async () => {
  const [{ token }] = await sql<{ token: string }>(
    `select qr_code_data as token from mesas where id = '${table}'`,
  )
  const phone = { ...nobody, tableToken: token }
  await callFunction(db, phone, 'rpc_unirse_mesa', { p_nombre: 'Eva', p_device_id: 'movil-de-Eva' })
  await order('servido')
  await benefits.cashback()
  // Has to be read before the table is freed, since the farewell asks for the seating by id and
  // the table no longer names it afterwards.
  const { p_sesion_id } = await here()
  await ways['the waiter frees the table']()
  expect(
    await callFunction(db, phone, 'rpc_despedida', { p_sesion_id, p_device_id: 'movil-de-Eva' }),
  ).toMatchObject({
    estado: 'pagada',
    pagado: 0,
    tickets: [],
  })
})

// Unlike freeing the table, this refunds although the paella was served: the cashback goes from 30
// to 10 and back to 30.
test('«CANCELAR COMANDA» takes back also what was served, with what has paid for it', async () => {
  const placed = await order('servido')
  await benefits.cashback()
  await call('rpc_cancelar_mesa', { ...(await here()), p_comandas: `{${placed}}` })
  expect(await wealth()).toMatchObject({ cashback: 30 })
})

// The paella stays `en_cocina` throughout. Only the age of the order, moved back 31 minutes, turns
// the bill from open to settled.
test('where nobody marks dishes, they were eaten after a while', async () => {
  const placed = await order('en_cocina')
  await benefits.cashback()
  expect(await bill()).toMatchObject({ saldada: false })
  await sql(`update comandas set creado_el = now() - interval '31 minutes' where id = '${placed}'`)
  expect(await bill()).toMatchObject({ saldada: true })

  // also when the kitchen has only just got the dessert
  await sql(
    `update comandas set items = items || '[{"nombre": "Flan", "precio_unitario": 0, "anadido": 1}]' where id = '${placed}'`,
  )
  expect(await bill()).toMatchObject({ saldada: true })
})

// Paella and flan make 25, so 30 - 25 = 5 is left. Without the flan the bill needs only 20, so 5
// comes back and the balance is 10. The other 20 stay spent, because the paella was served.
test('a member has the cashback again that a bill does not need, because a dish of it was taken off', async () => {
  const placed = await order('servido', { nombre: 'Flan', precio_unitario: 5 })
  await spend('cashback', { p_importe: 25 })
  await takeOff(service, cashier, placed, { nombre: 'Flan', precio_unitario: 5 })
  await ways['the waiter frees the table']()
  expect(await wealth()).toMatchObject({ cashback: 10 })
})

// The bill is 40, split into two parts of 20, of which one is paid. Taking off the flan leaves 20,
// which that part covers. The order must end as paid and not cancelled, or the kitchen would drop
// a paella that has been paid for.
test('what guests have paid for in parts is cooked on when they are let go', async () => {
  const placed = await order('en_cocina', { nombre: 'Flan', precio_unitario: 20 })
  const { division } = await call<TableBill>('rpc_dividir_cuenta', { ...(await here()), p_partes: 2 })
  await call('rpc_cobrar_parte', {
    ...{ ...(await here()), p_division: division?.id, p_parte: 1, p_importe: 20 },
    ...{ p_metodo_pago: 'Efectivo', p_idempotency_key: randomUUID() },
  })
  await takeOff(service, cashier, placed, { nombre: 'Flan', precio_unitario: 20 })
  await ways['the waiter frees the table']()
  expect(
    await sql(
      `select estado, total::int, items -> 0 -> 'estado_item' as paella from comandas where id = '${placed}'`,
    ),
  ).toEqual([{ estado: 'pagada', total: 20, paella: 'en_cocina' }])
})
