/** A till from its opening to its closing, with all that happens at the same moment. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import type { Rows } from '../../../domain/rows.ts'
import type { Share, TillSummary } from '../../../domain/till.ts'
import { aRestaurant, callFunction, callOf, staff } from '../../../tests/support/callers.ts'
import { db, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

// Opens, charges and closes tills through SQL and the database's own functions, then checks what
// summaries and closings say. The helpers share the restaurant and the staff that `beforeEach`
// sets. `run` and `call` act as a member of staff; `all` has full rights, to prepare data or to
// show that a rule holds even then. The usual path is `open`, `sell` or `sellAt`, `read`, `close`,
// and `close` needs the figures that `read` gave. Later tests let two callers overlap by means of
// sleeps, to check that no money falls between two closings.
startService()

let restaurant: string
let cashier: Caller
let waiter: Caller
/** At another till: one sign-in does one thing after the other. */
let colleague: Caller

// The helpers look these variables up when they are called, so `$here` means the restaurant of the
// running test. They must not be used while the file is still loading, as nothing is set then.
beforeEach(async () => {
  restaurant = await aRestaurant(db)
  cashier = await staff(db, restaurant, 'Cajero')
  waiter = await staff(db, restaurant, 'Camarero')
  colleague = await staff(db, restaurant, 'Cajero')
})

/**
 * `$here` becomes a quoted uuid with its cast, so it stands in the SQL without quotes. The
 * statement runs with the rights of the caller, which is what the tests of refusals depend on.
 */
const run = <Row = Record<string, unknown>>(sql: string, caller = cashier) =>
  db.as(caller, query => query<Row>(sql.replaceAll('$here', `'${restaurant}'::uuid`)))

/**
 * Goes round the rights of staff: it sets up what no till screen would do, such as moving times
 * into the past. It also tells a missing permission from a rule that binds everyone.
 */
const all = <Row = Record<string, unknown>>(sql: string) =>
  db.withAllRights(query => query<Row>(sql.replaceAll('$here', `'${restaurant}'::uuid`)))

const call = <Answer>(name: string, given: object) => callFunction<Answer>(db, cashier, name, given)

/**
 * Each till opened with this starts with 100 in its drawer; the expected cash in the tests begins
 * from there. It is kept as text so that a test can also run it as another caller or after a
 * sleep.
 */
const openingOf = (terminal: string) =>
  `insert into apertura_caja (local_id, terminal_id, fondo_caja) values ('${restaurant}', '${terminal}', 100) returning id`

async function open(terminal = 'Caja 1') {
  const [till] = await run<{ id: string }>(openingOf(terminal))
  return till.id
}

const read = (till: string) => call<TillSummary>('rpc_resumen_caja', { p_apertura_id: till })

/**
 * The two figures the person at the till had in view. They go back with the closing, which is how
 * the database can notice that money came in since.
 */
type Seen = Pick<TillSummary, 'total_ventas' | 'efectivo_teorico'>

/**
 * The count maps a coin or note to how many there are: 50 × 2 + 0.1 × 3 = 100.3 in the drawer.
 * Each call makes a new `p_id`, so two calls are two separate requests and not a repeated one.
 */
const closingOf = (till: string, seen: Seen) => ({
  p_id: randomUUID(),
  p_apertura_id: till,
  p_conteo: { 50: 2, 0.1: 3 },
  p_tarjeta: 0,
  p_otros: 0,
  p_ventas: seen.total_ventas,
  p_efectivo: seen.efectivo_teorico,
})
/**
 * `more` is spread last and so wins over the standard values; a test can replace one field and
 * keep the others.
 */
const close = (till: string, seen: Seen, more: object = {}) =>
  call<Rows['cierre_caja']>('rpc_cerrar_caja', { ...closingOf(till, seen), ...more })

/** It needs no table: nothing that waits to be paid keeps the till open. */
const sale = (amount: number, method = 'Efectivo') => ({
  p_local_id: restaurant,
  p_tipo_pago: 'otro',
  p_importe: amount,
  p_metodo_pago: method,
  p_items: [{ nombre: 'Regalo', precio_unitario: amount }],
  p_idempotency_key: randomUUID(),
})
/**
 * Names no terminal, unlike `sellAt`. Each call gets a new idempotency key, so two sales of the
 * same amount count as two.
 */
const sell = (amount: number, method?: string) =>
  call<Rows['pagos']>('rpc_registrar_pago', sale(amount, method))

/** A pizza that is picked up and paid at one of several tills. */
async function sellAt(p_terminal: string | null, amount: number, p_metodo_pago = 'Efectivo') {
  // The order is inserted as ready and for the same amount as the payment, so it is paid in full
  // and leaves nothing owed. The id is returned so that a test can cancel the order later.
  const [{ id }] = await all<{ id: string }>(`insert into comandas (local_id, tipo, estado, items)
    values ($here, 'Para Llevar', 'listo', '[{"nombre": "Pizza", "precio_unitario": ${amount}}]') returning id`)
  const paid = { p_comanda_id: id, p_importe: amount, p_metodo_pago, p_clave: randomUUID(), p_terminal }
  await call('rpc_cobrar_pedido', paid)
  return id
}

/**
 * Runs as the cashier, so the database's checks on withdrawals apply. The amount is put into the
 * SQL as a number.
 */
const withdraw = (till: string, amount: number) =>
  run(`insert into retiradas_caja (local_id, apertura_id, importe, motivo)
    values ($here, '${till}', ${amount}, 'Hielo')`)

// ---------------------------------------------------------------- opening

test('a terminal has one open till, a restaurant one main till, and only a closing ends them', async () => {
  // Code 23505 is PostgreSQL's unique violation: the second opening of the same terminal is
  // stopped by a constraint. The waiter can see that a till is open but cannot open one, and not
  // even the cashier may end one with a plain update.
  const till = await open()
  await expect(open()).rejects.toMatchObject({ code: '23505' })
  await expect(
    run('insert into apertura_caja (local_id, fondo_caja) values ($here, 1)', waiter),
  ).rejects.toThrow('row-level security')
  expect(await run('select activa from apertura_caja', waiter)).toEqual([{ activa: true }])
  await expect(run('update apertura_caja set activa = false')).rejects.toThrow('permission denied')

  // Both ask to be the main till. The second insert is not refused but takes the role over, so
  // only `Caja 3` has it afterwards.
  for (const name of ['Caja 2', 'Caja 3'])
    await run(`insert into apertura_caja (local_id, terminal_id, fondo_caja, es_principal)
      values ($here, '${name}', 0, true)`)
  expect(await run('select terminal_id from apertura_caja where es_principal')).toEqual([
    { terminal_id: 'Caja 3' },
  ])
  // Once `Caja 1` has its closing, the opening that failed above succeeds: the limit is on open
  // tills, not on the terminal's name.
  await close(till, await read(till))
  await open()
})

// ---------------------------------------------------------------- closing

test('a closing adds up, ends its opening, clears the kitchen, and stays as it is', async () => {
  await all(`update locales set nif_fiscal = 'B12345678' where id = $here`)
  const till = await open()
  await sell(30)
  await sell(20, 'efectivo')
  await sell(44, 'Tarjeta')
  // This payment is voided, so its 1000 must show up neither in the count nor in the totals.
  const wrong = await sell(1000)
  await all(`update pagos set estado = 'anulado', anulado_el = now() where id = '${wrong.id}'`)
  await withdraw(till, 20)
  // An order without items owes nothing: it does not appear among the pending ones, but it is
  // there for the closing to archive from the kitchen screen.
  await all(`insert into comandas (local_id, tipo) values ($here, 'Para Llevar')`)
  const seen = await read(till)
  // Sales are 30 + 20 + 44 = 94. `efectivo` and `Efectivo` are one method, which gives 50 in cash.
  // The drawer should hold 100 + 50 − 20 = 130. The tax is contained in the price: 94 / 1.10 =
  // 85.45, and 8.55 is left as tax.
  expect(seen).toMatchObject({
    pagos_count: 3,
    total_ventas: 94,
    ventas_efectivo: 50,
    total_retiradas: 20,
    efectivo_teorico: 130,
    por_metodo: [
      { nombre: 'Efectivo', importe: 50 },
      { nombre: 'Tarjeta', importe: 44 },
    ],
    iva_desglose: [{ tipo: 10, base: 85.45, cuota: 8.55 }],
    pendientes: { mesas: [], pedidos: [], total: 0 },
  })

  // Five more in cash make `seen` out of date: it says 94 and 130, while the till is now at 99 and
  // 135. The closing is refused until the figures have been read again.
  await sell(5)
  await expect(close(till, seen)).rejects.toThrow('ha cambiado mientras la cerrabas')
  // The apostrophe in the note checks that text gets through the quoting of the call unharmed. The
  // difference is counted minus expected, 100.3 − 135 = −34.7, so a shortage is negative. The tax
  // base is 99 / 1.10 = 90.
  const closing = await close(till, await read(till), { p_notas: "L'última" })
  expect(closing).toMatchObject({
    total_ventas: 99,
    total_efectivo: 135,
    efectivo_contado: 100.3,
    diferencia: -34.7,
    total_retiradas: 20,
    retiradas: [{ motivo: 'Hielo' }],
    base_imponible_total: 90,
    notas: "L'última",
  })
  expect(await run('select activa, cerrado_el from apertura_caja')).toEqual([
    { activa: false, cerrado_el: expect.anything() },
  ])
  expect(await run('select kds_archivada from comandas')).toEqual([{ kds_archivada: true }])

  await expect(withdraw(till, 5)).rejects.toThrow('ya está cerrada')
  // Staff already fail for want of permission. With full rights the same statements meet a second
  // barrier with its own message, so a closing stays as it is whoever asks.
  for (const change of ['update cierre_caja set total_ventas = 0', 'delete from cierre_caja']) {
    await expect(run(change)).rejects.toThrow('permission denied')
    await expect(all(change)).rejects.toThrow('no se puede modificar ni borrar')
  }
  await expect(run(`insert into cierre_caja (local_id, fecha) values ($here, now())`)).rejects.toThrow(
    'permission denied',
  )
})

test('each till expects the cash of its own drawer, and all of them the sales of the restaurant', async () => {
  // Cancels a paid order, which gives the money back.
  const takeBack = (order: string) => call('rpc_cancelar_pedido', { p_comanda_id: order, p_pagado: true })
  const first = await open()
  await sellAt('Caja 1', 10)
  // opened later, it is the one to which handsets bring their cash
  const [{ id: second }] = await run<{
    id: string
  }>(`insert into apertura_caja (local_id, terminal_id, fondo_caja, es_principal)
    values ($here, 'Caja 2', 50, true) returning id`)
  await sellAt('Caja 1', 20)
  await sellAt('Caja 2', 40)
  await sellAt(null, 80)
  await sellAt('Caja 2', 5, 'Datáfono')
  // 1000 in and 1000 out again leave both figures of the first till as they were.
  await takeBack(await sellAt('Caja 1', 1000))
  const ofYesterday = await sellAt('Caja 1', 7)

  // The sales are those of the whole restaurant since the opening: 10 + 20 + 40 + 80 + 5 + 7 =
  // 162. The cash is that of the own drawer: 100 + 10 + 20 + 7 = 137.
  const seen = await read(first)
  expect(seen).toMatchObject({ total_ventas: 162, efectivo_teorico: 137 })
  // Opened after the first sale, it sees 162 − 10 = 152. Its drawer holds 50 + 40 + 80 = 170: the
  // sale without a terminal counts here because this is the main till, and the 5 by card are not
  // cash.
  expect(await read(second)).toMatchObject({ total_ventas: 152, efectivo_teorico: 170 })
  // the other one goes on selling meanwhile
  await sellAt('Caja 2', 3)
  // `seen` says 162 while sales are at 165 by now, and still the closing goes through: the cash of
  // this drawer is 137 as before. If sales elsewhere could block it, a busy restaurant would
  // hardly get a till closed.
  expect(await close(first, seen)).toMatchObject({ total_ventas: 165, total_efectivo: 137 })
  // its terminal is closed now: the money goes out of the other drawer, or out of the next one of the same terminal
  await takeBack(ofYesterday)
  // The 7 were taken at `Caja 1` but leave the drawer that is open: 152 + 3 − 7 = 148 in sales and
  // 170 + 3 − 7 = 166 in cash.
  expect(await read(second)).toMatchObject({ total_ventas: 148, efectivo_teorico: 166 })
})

test('a report adds up to its total by kind of sale and by way of paying; gift cards sold and tips stand apart', async () => {
  await all(`update locales set nif_fiscal = 'B12345678' where id = $here`)
  const till = await open()
  const [{ id: table }] = await all<{ id: string }>(
    `insert into mesas (local_id) values ($here) returning id`,
  )
  const sum = (shares: unknown) => (shares as Share[]).reduce((sum, { importe }) => sum + importe, 0)
  // Sells a card of 50 for cash and answers its code. The money goes into the drawer at once, but
  // it is no sale of the restaurant yet.
  const code = async () => {
    const { tarjeta } = await call<{ tarjeta: Rows['tarjetas_regalo'] }>('rpc_vender_tarjeta_regalo', {
      p_local_id: restaurant,
      p_id: randomUUID(),
      p_importe: 50,
      p_metodo_pago: 'Efectivo',
    })
    return tarjeta.codigo
  }
  // Puts a new order of 11 on the table and takes session, orders and amount from the bill as it
  // stands. Each bill has to be paid before the next call, or the amount owed would grow.
  const charge = async (method: string, more: object = {}) => {
    await run(
      `insert into comandas (local_id, mesa_id, items) values ($here, '${table}', '[{"nombre": "Paella", "precio_unitario": 11}]')`,
    )
    const bill = await call<TableBill>('rpc_cuenta_mesa', { p_mesa_id: table })
    // An array inside a template string is joined by commas, so within the braces it becomes an
    // array literal of PostgreSQL.
    return {
      p_mesa_id: table,
      p_sesion_id: bill.sesion_id,
      p_comandas: `{${bill.comandas.map(({ id }) => id)}}`,
      p_importe: bill.pendiente,
      p_metodo_pago: method,
      p_idempotency_key: randomUUID(),
      ...more,
    }
  }
  for (const method of ['Efectivo', 'Datáfono Banco', 'Cheque restaurante'])
    await call('rpc_cobrar_mesa', await charge(method, { p_propina: 2 }))
  await call('rpc_cobrar_con_tarjeta_regalo', {
    p_mesa_id: table,
    p_codigo: await code(),
    p_cobro: await charge(''),
  })
  await sell(5, 'Transferencia')

  const seen = await read(till)
  // Four bills of 11 and the sale of 5 make 49. The bill paid with the card counts as a sale, the
  // 50 for the card itself do not, though they are in the drawer. The tips stand in their own list
  // and are left out of the expected cash. The tax base is 49 / 1.10 = 44.55.
  expect(seen).toMatchObject({
    total_ventas: 49,
    por_tipo_venta: [
      { nombre: 'Mesa', importe: 44 },
      { nombre: 'Otros', importe: 5 },
    ],
    tarjetas_regalo: [{ nombre: 'Efectivo', importe: 50 }],
    propinas: [
      { nombre: 'Efectivo', importe: 2 },
      { nombre: 'Datáfono Banco', importe: 2 },
      { nombre: 'Cheque restaurante', importe: 2 },
    ],
    efectivo_teorico: 100 + 11 + 50,
    // the tax of what the card has paid, and none for the card
    base_imponible_total: 44.55,
    cuota_iva_total: 4.45,
  })
  expect(sum(seen.por_metodo)).toBe(49)
  // The closing has to repeat what the summary showed. Its five orders are the four of the table
  // and the sale without one.
  const closing = await close(till, seen)
  expect(closing).toMatchObject({
    num_comandas: 5,
    propinas: seen.propinas,
    tarjetas_regalo: seen.tarjetas_regalo,
  })
  expect(sum(closing.por_metodo)).toBe(49)
  // Selling the card makes a fiscal ticket without tax; the tax came with the meal that the card
  // paid for.
  expect(
    await all(`select total::float, cuota_iva::float from tickets_fiscales where tipo_venta = 'giftcard'`),
  ).toEqual([{ total: 50, cuota_iva: 0 }])
})

test('a till holds no amount that is none: it could never be closed', async () => {
  const till = await open()
  // The amount is SQL text, because NaN has to reach PostgreSQL as a quoted literal. There NaN
  // sorts above every number, so a check for more than zero alone would let it in.
  const take = (amount: string) =>
    run(
      `insert into retiradas_caja (local_id, apertura_id, importe, motivo) values ($here, '${till}', ${amount}, 'Pan')`,
    )
  await expect(take(`'NaN'`)).rejects.toThrow('no es válido')
  await expect(take('1e300')).rejects.toThrow('no es válido')
})

test('a till that is closed by several at once has one closing, which goes only with its restaurant', async () => {
  const till = await open()
  const seen = await read(till)
  // Four requests, each with its own `p_id`, carry the same figures. All of them succeed and
  // answer the same closing, so whoever comes late gets the one that is there and not an error.
  const closings = await Promise.all([1, 2, 3, 4].map(() => close(till, seen)))
  expect(new Set(closings.map(({ id }) => id)).size).toBe(1)
  // A closing cannot be deleted by itself, but it does go when its restaurant is deleted.
  await all('delete from locales where id = $here')
  expect(await all('select from cierre_caja where local_id = $here')).toEqual([])
})

/**
 * Asks one function for the restaurants that are due and closes the tills of each with the other.
 * `due (id)` names the column of the answer.
 */
const closeAllForgotten =
  'select private.close_forgotten_tills(id) from private.restaurants_with_forgotten_tills() due (id)'

/**
 * Gives an SQL expression, not a moment: the database works it out with its own clock when the
 * statement runs.
 */
const ago = (time: string) => `now() - interval '${time}'`

/** Somewhere it is always five. */
const letItBeFive = () =>
  all(`update locales set zona_horaria = (select name from pg_timezone_names
    where name like 'Etc/GMT%' and extract(hour from now() at time zone name) = 5 limit 1) where id = $here`)

test('a till that nobody has closed is closed at five in the morning, after an hour without a sale, once nothing is owed', async () => {
  const till = await open()
  await sell(30)
  await sell(20, 'Tarjeta')
  await sell(5, 'Bizum')
  const closeForgotten = async () => {
    await all(closeAllForgotten)
    return all(`select apertura_id, cerrado_automaticamente, conteo_caja, total_ventas::float, total_tarjeta::float,
      efectivo_contado::float, diferencia::float from cierre_caja where local_id = $here`)
  }
  // The opening is moved back first, so that it still lies before the payments once these are
  // moved back too.
  await all(`update apertura_caja set abierto_el = ${ago('9 hours')} where id = '${till}'`)
  await letItBeFive()
  // The hour is right and the till is old, but its sales are from just now.
  expect(await closeForgotten()).toEqual([])

  await all(`update pagos set creado_el = ${ago('50 minutes')} where local_id = $here`)
  expect(await closeForgotten()).toEqual([])
  await all(`update pagos set creado_el = ${ago('70 minutes')} where local_id = $here`)
  // The last sale is old enough now. What holds the closing back is this unpaid order of 10.
  const [{ id }] = await all<{ id: string }>(`insert into comandas (local_id, tipo, items, creado_el)
    values ($here, 'Para Llevar', '[{"nombre": "Pizza", "precio_unitario": 10}]', ${ago('4 hours')}) returning id`)
  expect(await closeForgotten()).toEqual([])

  // it was paid, and nobody has said that it was picked up
  await all(`update comandas set pagado = true where id = '${id}'`)
  // Nobody has counted, so the count is empty and the expected cash is taken as counted: 100 + 30
  // = 130, with a difference of 0. The 5 by Bizum are in the total but not among the cards. The
  // order adds nothing, since it was marked as paid without a payment.
  expect(await closeForgotten()).toEqual([
    {
      apertura_id: till,
      cerrado_automaticamente: true,
      conteo_caja: {},
      total_ventas: 55,
      total_tarjeta: 20,
      efectivo_contado: 130,
      diferencia: 0,
    },
  ])
  expect(await run('select activa from apertura_caja')).toEqual([{ activa: false }])
  expect(await run('select estado, por_servir from comandas')).toEqual([
    { estado: 'listo', por_servir: false },
  ])
})

test('of several forgotten tills each has its own cards, and one that was just opened for breakfast stays open', async () => {
  // The three differ in age. `Desayunos` is 80 minutes old, just enough for its sale of 70 minutes
  // ago to fall after its opening.
  const tills = { 'Caja 1': '9 hours', Barra: '8 hours', Desayunos: '80 minutes' }
  for (const [name, opened] of Object.entries(tills)) {
    const till = await open(name)
    await all(`update apertura_caja set abierto_el = ${ago(opened)} where id = '${till}'`)
    await sellAt(name, name === 'Barra' ? 20 : 30, 'Tarjeta')
  }
  for (const table of ['pagos', 'comandas'])
    await all(`update ${table} set creado_el = ${ago('70 minutes')} where local_id = $here`)
  await letItBeFive()
  await all(closeAllForgotten)
  // Both closings have the sales of the whole restaurant, 30 + 20 + 30 = 80, but only the cards of
  // their own terminal. `Desayunos` is missing here, though its last sale is as old as the
  // others'.
  expect(
    await all(`select terminal_id, total_ventas::float, total_tarjeta::float from cierre_caja
      where local_id = $here order by terminal_id`),
  ).toEqual([
    { terminal_id: 'Barra', total_ventas: 80, total_tarjeta: 20 },
    { terminal_id: 'Caja 1', total_ventas: 80, total_tarjeta: 30 },
  ])
})

// ---------------------------------------------------------------- at the same moment

test.each([
  { when: 'is being stored while', steps: (pay: string) => [pay, 'select pg_sleep(0.3)'] },
  { when: 'began before', steps: (pay: string) => ['select pg_sleep(0.3)', pay] },
])('a payment that $when the till is closed is in that closing or is refused', async ({ steps }) => {
  const till = await open()
  // In the first case the payment is made and then held for 0.3 seconds; in the second the work
  // has begun, but the payment comes after the sleep. A refusal is fine too, as long as it is the
  // one for a till that closed meanwhile.
  const paying = db
    .as(colleague, async query => {
      for (const step of steps(callOf('rpc_registrar_pago', sale(10)))) await query(step)
    })
    .catch(error => expect(error.message).toContain('La caja se ha cerrado mientras se cobraba'))
  // 100 ms lie well within the sleep of 300 ms, so the closing starts while the colleague is still
  // at work.
  await new Promise(resolve => setTimeout(resolve, 100))
  const closing = await close(till, await read(till)).catch(async error => {
    // as at the till: what came in is looked at, and it is closed again
    expect(error.message).toContain('ha cambiado mientras la cerrabas')
    return close(till, await read(till))
  })
  // The sum below is right only once the payment has been stored or refused.
  await paying
  const [{ paid }] = await all(
    'select coalesce(sum(importe), 0)::float as paid from pagos where local_id = $here',
  )
  // Holds for both outcomes: 10 in the closing and 10 stored, or 0 and 0.
  expect(closing.total_ventas).toBe(paid)
})

test('money given back while the till is closed is missing in that closing or in the next', async () => {
  const till = await open()
  const [{ id }] = await all<{ id: string }>(`insert into comandas (local_id, tipo, items)
    values ($here, 'Para Llevar', '[{"nombre": "Pizza", "precio_unitario": 10}]') returning id`)
  const paid = { p_comanda_id: id, p_importe: 10, p_metodo_pago: 'Efectivo', p_clave: randomUUID() }
  await call('rpc_cobrar_pedido', paid)
  const seen = await read(till)
  // The cancellation is made and then held, so the closing meets it half done.
  const givingBack = db.as(colleague, async query => {
    await query(callOf('rpc_cancelar_pedido', { p_comanda_id: id, p_pagado: true }))
    await query('select pg_sleep(0.3)')
  })
  await new Promise(resolve => setTimeout(resolve, 100))
  const closing = await close(till, seen).catch(async () => close(till, await read(till)))
  await givingBack
  const next = await read(await open())
  // Either the closing still has the 10 and the next till starts at −10, or it has 0 and so has
  // the next. Any other sum would mean that the money was lost or counted twice.
  expect(Number(closing.total_ventas) + next.total_ventas).toBe(0)
})

test('while every till is closed nobody takes money or gives it back: it would be in no closing', async () => {
  const till = await open()
  const [{ id }] = await all<{ id: string }>(`insert into comandas (local_id, tipo, items)
    values ($here, 'Para Llevar', '[{"nombre": "Pizza", "precio_unitario": 10}]') returning id`)
  const paid = { p_comanda_id: id, p_importe: 10, p_metodo_pago: 'Efectivo', p_clave: randomUUID() }
  await call('rpc_cobrar_pedido', paid)
  await close(till, await read(till))
  // A function, because the same cancellation is tried twice: refused while all is closed, and
  // accepted once a till is open.
  const cancel = () => call('rpc_cancelar_pedido', { p_comanda_id: id, p_pagado: true })
  await expect(sell(10)).rejects.toThrow('La caja está cerrada')
  await expect(cancel()).rejects.toThrow('La caja está cerrada')
  const next = await open()
  await sell(3)
  await cancel()
  // The sale of 3 less the 10 given back is −7, and the drawer goes from 100 to 93. The payment
  // itself is in the closing before.
  expect(await read(next)).toMatchObject({ total_ventas: -7, efectivo_teorico: 93 })
})

test('a till whose opening began before the last closing counts only what comes after', async () => {
  const till = await open()
  // The colleague's work starts before the sale and the closing, but its insert comes after the
  // sleep. If the opening counted from when that work began, the sale of 10 would be in two
  // closings.
  const opening = db
    .as(colleague, async query => {
      await query('select pg_sleep(0.3)')
      return query<{ id: string }>(openingOf('Caja 1'))
    })
    // the embedded database does one thing after the other: there it comes first, and is too early
    .catch(error => void expect(error.code).toBe('23505'))
  await new Promise(resolve => setTimeout(resolve, 50))
  await sell(10)
  await close(till, await read(till))
  // Where the early opening was refused, the `catch` has left undefined, and the till is opened
  // now instead.
  const next = (await opening)?.[0].id ?? (await open())
  expect(await read(next)).toMatchObject({ total_ventas: 0 })
})
