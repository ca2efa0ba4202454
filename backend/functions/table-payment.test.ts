/** Diners pay on the trial card page, whose guests are played here. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { billLines, linesToPay } from '../../domain/orders/bill-lines.ts'
import { priceOfLines } from '../../domain/orders/diner-bill.ts'
import type { TableBill } from '../../domain/orders/table-bill.ts'
import { account, aDemo, callFunction, nobody, staff } from '../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../tests/support/site.ts'
import type { Caller } from '../server/database/index.ts'
import confirmTablePayment from './confirm-table-payment.ts'
import createTablePayment from './create-table-payment.ts'

startService()

/**
 * Set anew by `beforeEach` and read by nearly all the helpers below, so the tests of this file
 * cannot run at the same time.
 */
let restaurant: string
let table: string
let atTable: Caller

beforeEach(async () => {
  restaurant = await aDemo(db)
  await sql(`update locales set nif_fiscal = 'B12345678' where id = '${restaurant}'`)
  const token = randomUUID()
  // A caller who is not signed in and has only the token of the table. It must be the one stored
  // in `qr_code_data` below.
  atTable = { ...nobody, tableToken: token }
  ;[{ id: table }] = await sql<{ id: string }>(
    `insert into mesas (local_id, numero_mesa, qr_code_data) values ('${restaurant}', '7', '${token}') returning id::text`,
  )
})

/** A phone whose diner has joined and ordered dishes at these prices. */
async function diner(name: string, ...prices: number[]) {
  // The device is what a test keeps of a diner: payments and farewells are asked for with it. The
  // id from joining only marks the dishes.
  const device = randomUUID()
  const id = await callFunction<string>(db, atTable, 'rpc_unirse_mesa', {
    p_nombre: name,
    p_device_id: device,
  })
  // Without prices the diner joins and orders nothing.
  if (prices.length) await order(prices, { comensal_id: id, comensal_nombre: name })
  return device
}

/**
 * Writes one order straight into the database, with one line for each price. `more` goes into
 * every line and comes last, so it can also replace a field. Lines without `comensal_id` or
 * `comensal_nombre` belong to no diner.
 */
const order = (prices: number[], more: object = {}) => {
  const lines = prices.map((price, n) => ({
    id: randomUUID(),
    nombre: `Plato ${n}`,
    precio_unitario: price,
    estado_item: 'servido',
    ...more,
  }))
  return sql(
    `insert into comandas (local_id, mesa_id, items) values ('${restaurant}', '${table}', '${JSON.stringify(lines)}')`,
  )
}

/**
 * With something to pay there is a `url` of the card page; a bill of 0 comes back as `paid` at
 * once.
 */
interface Opened {
  url?: string
  session_id: string
  paid?: boolean
}

/**
 * Each call has a new `id` and so begins a payment of its own. `more` is spread last: that is how
 * a test leaves out `amount` or adds the lines or the part to pay.
 */
const open = (device: string, mode: string, amount: number, more: object = {}, caller = atTable) =>
  createTablePayment(
    {
      id: randomUUID(),
      device_id: device,
      mode,
      amount,
      return_url: `${service.url}/customer-app/?token=x`,
      ...more,
    },
    caller,
    service.ground,
  ) as Promise<Opened>

/**
 * GET only looks at the payment on the trial card page, PUT plays the guest who pays there.
 */
const onCardPage = (session: string, method = 'GET') =>
  fetch(`${service.url}/tarjeta/pagos/${session}`, { method }).then(answer => answer.json())

/**
 * What the phone does on coming back from the card page. It goes by the session alone, whichever
 * phone opened it.
 */
const confirm = (session_id: string) => confirmTablePayment({ session_id }, atTable, service.ground)

// Between the card and the last check nobody confirms: the table becomes free only because the
// service asks about the payment by itself, hence the poll of up to 8 seconds. A phone that comes
// back after that still hears that 12.5 + 3 = 15.5 were paid.
test('the whole bill is paid once, also when the phone never comes back', async () => {
  const ana = await diner('Ana', 12.5, 3)
  const { url, session_id } = await open(ana, 'all', 15.5)
  expect(url).toContain('/tarjeta/?pago=')
  expect(await confirm(session_id)).toMatchObject({ estado: 'pendiente' })
  await onCardPage(session_id, 'PUT')
  await expect
    .poll(() => sql(`select estado from mesas where id = '${table}'`), { timeout: 8000 })
    .toEqual([{ estado: 'libre' }])
  expect(await confirm(session_id)).toMatchObject({ estado: 'pagado', importe: 15.5 })
})

/** Keeps the service from asking by itself, so that things happen in the order of the test. */
const holdOff = () =>
  sql(
    `update pending_table_payments set preguntar_el = now() + interval '1 hour' where preguntar_el is not null`,
  )

/**
 * The card first, then the phone that comes back. Without the first step the answer would still be
 * 'pendiente'.
 */
const pay = async (session: string) => {
  await onCardPage(session, 'PUT')
  return confirm(session)
}

/**
 * Payments, fiscal tickets and paid orders are summed over the whole restaurant, while `due` and
 * the state belong to `table` alone. Once a bill is settled the three sums must agree.
 */
const standing = async () =>
  (
    await sql<{ paid: number; tickets: number; sold: number; due: number; table: string }>(
      `select (select coalesce(sum(importe), 0)::float from pagos where local_id = m.local_id) as paid,
         (select coalesce(sum(total), 0)::float from tickets_fiscales where local_id = m.local_id) as tickets,
         (select coalesce(sum(total), 0)::float from comandas where local_id = m.local_id and pagado) as sold,
         (private.bill_of(m)).due::float as due, estado as table
       from mesas m where id = '${table}'`,
    )
  )[0]

/**
 * Settles everything that is still due, in cash, with the orders and the amount the bill shows at
 * that moment.
 */
async function payInCash() {
  await sql(`select private.charge_table(id, sesion_actual_id, (private.bill_of(m)).orders, (private.bill_of(m)).due,
    'Efectivo', '${randomUUID()}', null, null, 0, 0) from mesas m where id = '${table}'`)
}

/**
 * The text carries the sign and the unit, as '-10%' or '-5€'.
 */
const discount = (text: string) =>
  sql(`update mesas set descuento_aplicado = true, valor_descuento_actual = '${text}' where id = '${table}'`)

const billOf = () => callFunction<TableBill>(db, atTable, 'rpc_cuenta_mesa', { p_mesa_id: table })

test.each([
  { text: '-10%', mine: 9, single: 4.5, rest: 13.5 },
  { text: '-5€', mine: 8.33, single: 4.17, rest: 12.5 },
  { text: '-50€', mine: 0, single: 0, rest: 0 },
])('a table’s discount $text goes with whatever is paid', async ({ text, mine, single, rest }) => {
  const [ana, luis] = [await diner('Ana', 7, 3), await diner('Luis', 5, 15)]
  await discount(text)
  const bill = await billOf()
  // Found by its price before the discount, which is what `amount` holds in a bill line.
  const [line] = billLines(bill.comandas).filter(({ amount }) => amount === 5)
  expect(priceOfLines(bill, [line]).amount).toBe(single)

  // The order matters: 'all' comes last and takes what the two before it have left, the cents of
  // rounding included.
  for (const [phone, mode, amount, more] of [
    [ana, 'mine', mine, {}],
    [luis, 'lines', single, { lines: linesToPay([line]) }],
    [luis, 'all', rest, {}],
  ] as const) {
    const { paid, session_id } = await open(phone, mode, amount, more)
    // There is no card page for 0, so nothing can be paid or confirmed there.
    if (amount) expect(await pay(session_id)).toMatchObject({ estado: 'pagado', importe: amount })
    else expect(paid).toBe(true)
  }
  const total = mine + single + rest
  expect(await standing()).toEqual({ paid: total, tickets: total, sold: total, due: 0, table: 'libre' })
})

test('of four beers in one line a guest pays two', async () => {
  const ana = await diner('Ana')
  await order([2.5], { cantidad: 4 })
  // `billLines` gives each beer of the line an entry of its own; two of them are 5 of the 10, and
  // the table stays occupied with 5 due.
  const beers = billLines((await billOf()).comandas).slice(0, 2)
  const { session_id } = await open(ana, 'lines', 5, { lines: linesToPay(beers) })
  await pay(session_id)
  expect(await standing()).toMatchObject({ paid: 5, due: 5, table: 'ocupada' })
})

// Runs twice on the same table, since each kind of discount must come back to the cent. Ana's 10
// of 30 are 9 with -10% and 8.33 with -5€. After the till has taken the ticket back, `due` is what
// it was before she paid.
test('a payment that the till takes back returns to its card, and its dishes are owed as before', async () => {
  const ana = await diner('Ana', 7, 3)
  await diner('Luis', 20)
  const cashier = await staff(db, restaurant, 'Cajero')
  for (const text of ['-10%', '-5€']) {
    await discount(text)
    const { due } = await standing()
    const mine = text === '-10%' ? 9 : 8.33
    const { session_id } = await open(ana, 'mine', mine)
    await pay(session_id)
    const [{ ticket }] = await sql<{ ticket: string }>(
      `select ticket_fiscal_id::text as ticket from pagos where mesa_id = '${table}' and estado = 'confirmado'`,
    )
    await callFunction(db, cashier, 'rpc_emitir_rectificativa', {
      p_ticket_original_id: ticket,
      p_motivo: 'Prueba',
    })
    expect((await standing()).due).toBe(due)
    // The card gets its money a while after the till's call has ended, so the page is asked until
    // it shows the whole amount as returned.
    await expect.poll(() => onCardPage(session_id), { timeout: 8000 }).toMatchObject({ returned: mine })
  }
})

test('a phone that begins to pay again and again keeps nobody else at the table from paying', async () => {
  const [ana, luis] = [await diner('Ana', 10), await diner('Luis', 5)]
  // Some of the 110 attempts may be refused already, and `allSettled` lets them. What counts is
  // that the next one is refused, while Luis at the same table still gets a card page: the limit
  // is not one for the table.
  await Promise.allSettled(Array.from({ length: 110 }, () => open(ana, 'mine', 10)))
  await expect(open(ana, 'mine', 10)).rejects.toThrow('Demasiados intentos')
  expect((await open(luis, 'mine', 5)).url).toBeDefined()
})

// Both cards pay 30 for a bill of 30, and each phone confirms twice at the same time. Both
// confirmations of a session must say the same, and only one payment may stand.
test('of two phones that pay the whole bill one gets its money back', async () => {
  const phones = [await diner('Ana', 10), await diner('Luis', 20)]
  const opened = await Promise.all(phones.map(phone => open(phone, 'all', 30)))
  // Only payments that are open already are put off, so this has to follow the calls of `open`.
  await holdOff()
  await Promise.all(opened.map(({ session_id }) => onCardPage(session_id, 'PUT')))
  const answers = await Promise.all(
    opened.flatMap(({ session_id }) => [confirm(session_id), confirm(session_id)]),
  )
  // Sorted, because it is not settled which phone wins.
  expect(answers.map(answer => (answer as { estado: string }).estado).sort()).toEqual([
    'devuelto',
    'devuelto',
    'pagado',
    'pagado',
  ])
  const cards = await Promise.all(opened.map(({ session_id }) => onCardPage(session_id)))
  expect(cards.filter(({ returned }) => returned)).toHaveLength(1)
  expect(await standing()).toMatchObject({ paid: 30, table: 'libre' })
})

// The bill of 30 is divided in two parts of 15. Ana and Luis both open part 1, and Eva, who has
// ordered nothing, opens part 2. Ana's payment stands and Luis's goes back. Eva's counts although
// the division has gone by then: 30 + 40 - 15 - 15 leaves 40 due.
test('a part that two phones pay is paid once; one of a division that was taken back comes off the bill', async () => {
  const phones = [await diner('Ana', 10), await diner('Luis', 20)]
  const cashier = await staff(db, restaurant, 'Cajero')
  // Reads the session anew for each call. Null takes the division away.
  const divide = async (p_partes: number | null) =>
    callFunction<TableBill>(db, cashier, 'rpc_dividir_cuenta', {
      p_mesa_id: table,
      p_sesion_id: (await billOf()).sesion_id,
      p_partes,
    })
  const division = (await divide(2)).division?.id
  const part = (phone: string, part: number) => open(phone, 'part', 15, { division, part })
  const twice = [await part(phones[0], 1), await part(phones[1], 1)]
  await holdOff()
  const eva = await part(await diner('Eva'), 2)
  // Needed a second time, as Eva's payment did not exist at the first.
  await holdOff()
  expect(await pay(twice[0].session_id)).toMatchObject({ estado: 'pagado' })
  await order([40])
  await divide(null)
  expect(await pay(twice[1].session_id)).toMatchObject({ estado: 'devuelto' })
  expect(await pay(eva.session_id)).toMatchObject({ estado: 'pagado' })
  expect(await standing()).toMatchObject({ paid: 30, due: 40 })
  // who is about to pay one of two parts when there are three pays one of these
  const half = await open(phones[0], 'part', 20, { division: (await divide(2)).division?.id, part: 1 })
  await holdOff()
  await divide(3)
  expect(await pay(half.session_id)).toMatchObject({ estado: 'devuelto' })
})

// Here the service is not held off, since it is the one that has to notice the cash and close the
// page. The phone then hears 'cancelado', for its card has paid nothing.
test('a card page is closed as soon as nobody owes its amount any more', async () => {
  const ana = await diner('Ana', 10)
  const { session_id } = await open(ana, 'all', 10)
  await payInCash()
  await expect.poll(() => onCardPage(session_id), { timeout: 8000 }).toMatchObject({ state: 'over' })
  await expect.poll(() => confirm(session_id)).toMatchObject({ estado: 'cancelado' })
})

test('who has not paid is not thanked for it when the restaurant cancels the rest of the bill', async () => {
  const [ana, eva, luis] = [await diner('Ana', 10), await diner('Eva', 20), await diner('Luis')]
  // Taken while the guests still sit there: the farewells below ask about this session after the
  // table has been freed.
  const { sesion_id } = await billOf()
  await pay((await open(ana, 'mine', 10)).session_id)
  // Ends the visit with Eva's 20 still unpaid.
  await sql(`select private.free_table('${table}')`)
  const ends = [ana, eva, luis].map(p_device_id =>
    callFunction(db, atTable, 'rpc_despedida', { p_sesion_id: sesion_id, p_device_id }),
  )
  expect(await Promise.all(ends)).toMatchObject([
    { estado: 'pagada' },
    { estado: 'cancelada' },
    // somebody else ordered for him
    { estado: 'pagada' },
  ])

  // her only dish was sold out, and all the others are paid
  const marta = await diner('Marta', 10)
  // The table was freed above, so Marta begins a new session, and the farewell needs its id.
  const next = await billOf()
  // Has to run before Pepe orders, because it cancels the first dish in every order of the
  // session.
  await sql(
    `update comandas set items = jsonb_set(items, '{0,estado_item}', '"cancelado"') where sesion_id = '${next.sesion_id}'`,
  )
  await diner('Pepe', 12)
  await payInCash()
  const asked = { p_sesion_id: next.sesion_id, p_device_id: marta }
  expect(await callFunction(db, atTable, 'rpc_despedida', asked)).toMatchObject({ estado: 'pagada' })
})

// A payment follows its guests and not the table. Ana's 10 count at table 8, where 14 - 10 = 4
// stay due. Eva's 10 go back, although the bill at her old table is again exactly 10: by then it
// is Luis's.
test('what was paid late is for the same guests only, wherever they sit', async () => {
  const ana = await diner('Ana', 10)
  const first = await open(ana, 'all', 10)
  await holdOff()
  // Ordered after the card page was opened for 10, so the payment no longer covers the whole bill.
  await order([4])
  // another table, and one more dish
  const [{ id: other }] = await sql<{ id: string }>(
    `insert into mesas (local_id, numero_mesa) values ('${restaurant}', '8') returning id::text`,
  )
  const waiter = await staff(db, restaurant, 'Camarero')
  await callFunction(db, waiter, 'rpc_cambiar_mesa', {
    p_mesa_origen: table,
    p_mesa_destino: other,
    p_juntar: false,
  })
  expect(await pay(first.session_id)).toMatchObject({ estado: 'pagado' })
  const [{ due }] = await sql(`select (private.bill_of(m)).due::float from mesas m where id = '${other}'`)
  expect(due).toBe(4)

  // Table 7 is empty after the move, and Eva starts a new visit there. The cash ends that visit
  // before her card pays, and Luis then begins the next one.
  const late = await open(await diner('Eva', 10), 'all', 10)
  await holdOff()
  await payInCash()
  await diner('Luis', 10)
  expect(await pay(late.session_id)).toMatchObject({ estado: 'devuelto' })
  expect(await standing()).toMatchObject({ due: 10, table: 'ocupada' })
})

// The page was opened for 10 less 10%, which is 9. Without the discount the whole bill is 30
// again; the payment is still taken, and 30 - 9 = 21 stay due.
test('dishes whose discount has gone while their card page was open are paid with what the card paid', async () => {
  const ana = await diner('Ana', 7, 3)
  await order([20])
  await discount('-10%')
  const { session_id } = await open(ana, 'mine', 9)
  await holdOff()
  await callFunction(db, atTable, 'rpc_quitar_beneficio', { p_device_id: ana })
  expect(await pay(session_id)).toMatchObject({ estado: 'pagado', importe: 9 })
  expect(await standing()).toMatchObject({ paid: 9, due: 21 })
})

// Both pages are open when the division comes. Ana's card still pays and gets its 10 back; Eva has
// not paid, so hers is only closed. As neither payment counts, the parts are 36 / 3 = 12 each.
test('a division closes the card pages for own dishes, and gives a card back that has paid in that very moment', async () => {
  const [ana, luis, eva] = [await diner('Ana', 10), await diner('Luis', 20), await diner('Eva', 6)]
  const late = await open(ana, 'mine', 10)
  const inTime = await open(eva, 'mine', 6)
  // Otherwise the service could close Ana's page before her card pays, and the case of that very
  // moment would not be played.
  await holdOff()
  await callFunction(db, atTable, 'rpc_dividir_entre_comensales', { p_device_id: luis, p_partes: 3 })
  expect(await pay(late.session_id)).toMatchObject({ estado: 'devuelto', importe: 10 })
  expect(await confirm(inTime.session_id)).toMatchObject({ estado: 'cancelado' })
  expect(await onCardPage(inTime.session_id)).toMatchObject({ state: 'over' })
  expect((await billOf()).division?.partes.map(({ importe }) => importe)).toEqual([12, 12, 12])
})

// A percentage also applies to a dish that comes later: 4.9 less 10% is 4.41. The 5€ have been
// taken off once, in the parts of (30 - 5) / 2 = 12.5, so the flan costs its full 4.9.
test.each([
  { text: '-10%', flan: 4.41 },
  // that is in the parts already
  { text: '-5€', flan: 4.9 },
])('who orders only after the division pays that alone, with $text off the table', async ({ text, flan }) => {
  const [ana, luis] = [await diner('Ana', 10), await diner('Luis', 20)]
  await discount(text)
  await callFunction(db, atTable, 'rpc_dividir_entre_comensales', { p_device_id: ana, p_partes: 2 })
  const eva = await diner('Eva', 4.9)
  const bill = await billOf()
  const parts = bill.division?.partes.map(({ importe }) => importe)
  // Parts count from 1 and the list from 0. The amount is read from the bill, since it differs
  // with the discount.
  const payPart = async (phone: string, part: number) =>
    pay((await open(phone, 'part', parts?.[part - 1] ?? 0, { division: bill.division?.id, part })).session_id)
  await payPart(luis, 2)
  expect(await pay((await open(eva, 'mine', flan)).session_id)).toMatchObject({ estado: 'pagado' })
  // Neither Eva's dish nor her payment may change what the two others were asked to pay.
  expect((await billOf()).division?.partes.map(({ importe }) => importe)).toEqual(parts)
  // Luis belongs to the division, so he cannot pay for his own dishes instead, even with his part
  // already paid.
  await expect(open(luis, 'mine', 20)).rejects.toThrow('Paga tu parte')
  await payPart(ana, 1)
  expect(await standing()).toMatchObject({ due: 0, table: 'libre' })
})

// Ana pays 12 of 36 in the first division. The second is in two parts, and `split_config` must
// name only Luis and Eva.
test('a bill that is divided anew is for those who have paid no part of it yet', async () => {
  const [ana, ...others] = [await diner('Ana', 10), await diner('Luis', 20), await diner('Eva', 6)]
  const divide = async (parts: number | null) =>
    sql(`select private.divide_bill(m, ${parts}) from mesas m where id = '${table}'`)
  await divide(3)
  const { division } = await billOf()
  await pay((await open(ana, 'part', 12, { division: division?.id, part: 1 })).session_id)
  // The old division is taken away before the new one is made, and Ana's payment has to be
  // remembered across both steps.
  await divide(null)
  await divide(2)
  const asked = await sql<{ device_id: string }>(
    `select device_id from comensales where id::text = any (select jsonb_array_elements_text(split_config -> 'comensales')
      from mesas where id = '${table}')`,
  )
  // Compared in sorted order, as the query promises none.
  expect(asked.map(({ device_id }) => device_id).toSorted()).toEqual(others.toSorted())
})

// Three parts of 12. Ana has eaten for 20 and owes 8 more. Eva had only 6 and has paid 6 too much,
// which goes towards Luis's 10 and leaves him 4. In all 12 + 12 + 8 + 4 = 36.
test('who has paid a part owes only the rest of the own dishes when the bill is not divided any more', async () => {
  const [ana, luis, eva] = [await diner('Ana', 20), await diner('Luis', 10), await diner('Eva', 6)]
  const divide = async (parts: number | null) =>
    sql(`select private.divide_bill(m, ${parts}) from mesas m where id = '${table}'`)
  await divide(3)
  for (const [phone, part] of [
    [ana, 1],
    [eva, 3],
  ] as const)
    await pay((await open(phone, 'part', 12, { division: (await billOf()).division?.id, part })).session_id)
  await divide(null)
  // Her dishes cost 20, but 12 of these are paid, so the full price is no longer the right amount.
  await expect(open(ana, 'mine', 20)).rejects.toThrow('La cuenta ha cambiado')
  // Eva owes nothing, and even a payment of 0 for her dishes is refused.
  await expect(open(eva, 'mine', 0)).rejects.toThrow('La cuenta ha cambiado')
  expect(await pay((await open(ana, 'mine', 8)).session_id)).toMatchObject({ estado: 'pagado' })
  expect(await standing()).toMatchObject({ paid: 32, due: 4 })
  // his beer is paid in part by what Eva has paid for more than she had
  await pay((await open(luis, 'all', 4)).session_id)
  expect(await standing()).toMatchObject({ paid: 36, tickets: 36, sold: 36, table: 'libre' })
})

// Ana's two orders cost 51, and 10% of that is 5.1, more than her first order of 1. That one bears
// 1 and ends at 0, the second bears the other 4.1 and ends at 45.9. Luis's 20 become 18.
test('a discount on dishes of several orders leaves none of these below zero', async () => {
  const ana = await diner('Ana', 1)
  // These 50 are Ana's by her name alone, without the id she got on joining.
  await order([50], { comensal_nombre: 'Ana' })
  await diner('Luis', 20)
  await discount('-10%')
  await pay((await open(ana, 'mine', 45.9)).session_id)
  await payInCash()
  expect(
    await sql(`select total::float from comandas where mesa_id = '${table}' order by creado_el`),
  ).toEqual([{ total: 0 }, { total: 45.9 }, { total: 18 }])
})

// One device joins at both tables. After these are put together, the farewell of the first session
// says 'movida' and gives the token of the other table, and from there she pays 10 + 4 = 14.
test('a phone that has joined at two tables pays the dishes of both once these are put together', async () => {
  const ana = await diner('Ana', 10)
  const { sesion_id } = await billOf()
  const token = randomUUID()
  const atOther = { ...nobody, tableToken: token }
  const [{ id: other }] = await sql<{ id: string }>(
    `insert into mesas (local_id, numero_mesa, qr_code_data) values ('${restaurant}', '8', '${token}') returning id::text`,
  )
  await callFunction(db, atOther, 'rpc_unirse_mesa', { p_nombre: 'Ana', p_device_id: ana })
  // The flan carries only the name Ana, so it must be found as hers without a `comensal_id`.
  await sql(`insert into comandas (local_id, mesa_id, items)
    values ('${restaurant}', '${other}', '[{"nombre": "Flan", "precio_unitario": 4, "comensal_nombre": "Ana"}]')`)
  await callFunction(db, await staff(db, restaurant, 'Camarero'), 'rpc_cambiar_mesa', {
    p_mesa_origen: table,
    p_mesa_destino: other,
    p_juntar: true,
  })
  expect(
    await callFunction(db, atTable, 'rpc_despedida', { p_sesion_id: sesion_id, p_device_id: ana }),
  ).toEqual({ estado: 'movida', token })
  expect(await pay((await open(ana, 'mine', 14, {}, atOther)).session_id)).toMatchObject({ estado: 'pagado' })
})

// Ana pays 10 from a phone signed in as the member and gets 100 points and a visit. Luis's
// membership is set on the table itself, and still neither her payment nor his own brings it
// anything, as his phone is signed in to another account.
test('a member earns with what the own phone has paid, and nothing with what others pay', async () => {
  const members = await sql<{ id: string }>(
    `insert into clientes (local_id, nombre, email) select '${restaurant}', name, name || '@paca.test'
     from unnest(array['ana', 'luis']) name returning id::text`,
  )
  const ana = await diner('Ana', 10)
  const luis = await diner('Luis', 20)
  await sql(`update mesas set cliente_id = '${members[1].id}' where id = '${table}'`)
  const { claims } = await account(db, 'ana@paca.test')
  // Ties the member Ana to the account she has just signed in with; without it her payment could
  // not be told to be hers.
  await sql(`update clientes set auth_user_id = (select account_id from private.sign_ins where id = '${claims.session}')
    where id = '${members[0].id}'`)
  const { session_id } = await open(ana, 'mine', 10, {}, { ...atTable, claims })
  await pay(session_id)
  // signed in to another restaurant's club: nobody joins by paying
  const elsewhere = { ...atTable, claims: (await account(db, 'luis@casa.test')).claims }
  await pay((await open(luis, 'mine', 20, {}, elsewhere)).session_id)
  // Two rows also show that the payment with the foreign account has made no third member.
  expect(
    await sql(
      `select nombre, puntos, visitas from clientes where local_id = '${restaurant}' order by nombre`,
    ),
  ).toEqual([
    { nombre: 'ana', puntos: 100, visitas: 1 },
    { nombre: 'luis', puntos: 0, visitas: 0 },
  ])
})

// Two menus of 12 bring the card from 8 stamps to 10, and the 24 paid give 240 points and 1.2 of
// cashback.
test('who pays with the phone has a stamp for each menu, also beyond a full card', async () => {
  const [{ menu }] = await sql<{ menu: string }>(
    `insert into menus (local_id, nombre, precio_base) values ('${restaurant}', 'Menú del día', 12) returning id::text as menu`,
  )
  const ana = await diner('Ana')
  const caller = { ...atTable, claims: (await account(db, `${randomUUID()}@paca.test`)).claims }
  // Joins the club first, because the card below is made from the restaurant's customers, and
  // without one there would be no card to stamp.
  await callFunction(db, caller, 'rpc_entrar_club', { p_device_id: ana })
  await sql(`insert into menu_loyalty_cards (customer_id, restaurant_id, menu_id, current_stamps)
    select id, local_id, '${menu}', 8 from clientes where local_id = '${restaurant}'`)
  await order([12, 12], { es_menu: true, menu_id: menu })
  const { session_id } = await open(ana, 'all', 24, {}, caller)
  await pay(session_id)
  // The second time must add nothing: stamps, points and cashback count once for a payment.
  await pay(session_id)
  expect(
    await sql(`select current_stamps, puntos, saldo_cashback::float as cashback
      from menu_loyalty_cards join clientes c on c.id = customer_id where restaurant_id = '${restaurant}'`),
  ).toEqual([{ current_stamps: 10, puntos: 240, cashback: 1.2 }])
})

// Each refusal has its own reason, and the state builds up from step to step, so the order of the
// lines matters.
test('no card is charged for another bill, while the till is closed, or without a way to pay', async () => {
  const ana = await diner('Ana', 10)
  await expect(open(ana, 'all', 9)).rejects.toThrow('La cuenta ha cambiado')
  await expect(open(ana, 'lines', 0, { lines: [] })).rejects.toThrow('La cuenta ha cambiado')
  // `amount: undefined` overrides the 0 before it, and the error names the missing field.
  await expect(open(ana, 'lines', 0, { lines: [], amount: undefined })).rejects.toMatchObject({
    details: 'amount',
  })
  // A device that has never joined at the table.
  await expect(open(randomUUID(), 'all', 10)).rejects.toThrow('Antes dinos tu nombre')
  await diner('Luis', 20)
  await callFunction(db, atTable, 'rpc_dividir_entre_comensales', { p_device_id: ana, p_partes: 2 })
  await expect(open(ana, 'mine', 10)).rejects.toThrow('Paga tu parte')
  // The till is closed from here to the end of the test. The later refusals give other reasons all
  // the same, so those are looked at before the till.
  await sql(
    `insert into apertura_caja (local_id, fondo_caja, activa, cerrado_el) values ('${restaurant}', 0, false, now())`,
  )
  await expect(open(ana, 'all', 30)).rejects.toThrow('Ahora no se puede pagar desde el móvil')
  // nobody pays a real restaurant with trial cards
  await sql(`update locales set es_demo = false where id = '${restaurant}'`)
  await expect(open(ana, 'all', 30)).rejects.toMatchObject({ code: 'STRIPE_NOT_CONFIGURED' })
  // A key alone is not enough: with `stripe_enabled` false the restaurant counts as having no way
  // to pay.
  await sql(`update locales set config_impresoras = '{"integraciones": {"stripe_key": "sk_1", "stripe_enabled": false}}'
    where id = '${restaurant}'`)
  await expect(open(ana, 'all', 30)).rejects.toMatchObject({ code: 'STRIPE_NOT_CONFIGURED' })
  // 100,000 pieces at 1 bring the bill to 100,030. The amount asked for is the right one, so the
  // refusal comes from the size of the bill and not from a changed one.
  await order([1], { cantidad: 100_000 })
  await expect(open(ana, 'all', 100_030)).rejects.toThrow('muy larga para el móvil')
})
