/** The bill of a table and every way of paying it, with several tills at once. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { billLines, linesToPay } from '../../../domain/orders/bill-lines.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { aRestaurant, callFunction, nobody, staff } from '../../../tests/support/callers.ts'
import { db, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

/**
 * The helpers take this table as their default, and a default is worked out at each call, so they
 * follow the table of the current test.
 */
let restaurant: string
let table: string
let cashier: Caller
let waiter: Caller

beforeEach(async () => {
  restaurant = await aRestaurant(db)
  cashier = await staff(db, restaurant, 'Cajero')
  waiter = await staff(db, restaurant, 'Camarero')
  // Has to come after the restaurant is set, because aTable inserts the table for it.
  table = await aTable()
})

/**
 * The restaurant is bound only when the statement mentions $1, so statements that carry an id in
 * their text work as well.
 */
const all = <Row = Record<string, unknown>>(sql: string) =>
  db.withAllRights(query => query<Row>(sql, sql.includes('$1') ? [restaurant] : []))

const aTable = async () =>
  (await all<{ id: string }>('insert into mesas (local_id) values ($1::text::uuid) returning id'))[0].id

const dish = (nombre: string, precio_unitario: number, more: Partial<OrderLine> = {}): OrderLine => ({
  nombre,
  precio_unitario,
  ...more,
})

/**
 * Puts in an order as the waiter and gives its id. Several orders at one table together make up
 * its bill.
 */
const order = async (lines: OrderLine[], at = table) =>
  (
    await db.as(waiter, query =>
      query<{ id: string }>(
        `insert into comandas (local_id, mesa_id, items)
         values ($1::text::uuid, $2::text::uuid, $3::text::jsonb) returning id`,
        [restaurant, at, JSON.stringify(lines)],
      ),
    )
  )[0].id

const call = <Answer>(name: string, given: object, caller = cashier) =>
  callFunction<Answer>(db, caller, name, given)

const read = (at = table) => call<TableBill>('rpc_cuenta_mesa', { p_mesa_id: at }, waiter)

/**
 * liberada tells whether the table is free after this payment, which happens when nothing is left
 * to pay.
 */
interface Partial_ {
  pago: { id: string; importe: number; items: OrderLine[]; comanda_id: string | null }
  liberada: boolean
}

/** What every checkout says. */
const checkout = (bill: TableBill, amount: number, key: string = randomUUID()) => ({
  p_mesa_id: bill.mesa_id,
  p_sesion_id: bill.sesion_id,
  p_importe: amount,
  p_metodo_pago: 'Efectivo',
  p_idempotency_key: key,
})

/**
 * Amount and orders come from the bill that is passed in and not from the database, so an old bill
 * acts like a till with an outdated screen. Entries in more replace the usual ones.
 */
const chargeAll = (bill: TableBill, more: Record<string, unknown> = {}, caller = cashier) =>
  call<{ id: string; importe: number; items: OrderLine[]; datos_cliente: { propina?: number } }>(
    'rpc_cobrar_mesa',
    { ...checkout(bill, bill.pendiente), p_comandas: `{${bill.comandas.map(({ id }) => id)}}`, ...more },
    caller,
  )

/** Charges the lines of the screen that have these names, as often as they are named. */
function chargeLines(bill: TableBill, names: string[], amount?: number) {
  const open = billLines(bill.comandas).filter(line => !line.paid)
  // Each line found is taken out of the list, so naming a dish twice picks two units of it. The
  // names have to be among the open lines of this bill.
  const picked = names.map(
    name =>
      open.splice(
        open.findIndex(line => line.name === name),
        1,
      )[0],
  )
  const sum = picked.reduce((total, line) => total + line.amount, 0)
  return call<Partial_>('rpc_cobrar_lineas', {
    ...checkout(bill, amount ?? sum),
    p_lineas: linesToPay(picked),
  })
}

/**
 * With null instead of a number the division ends and the bill is whole again.
 */
const divide = (bill: TableBill, parts: number | null) =>
  call<TableBill>('rpc_dividir_cuenta', {
    p_mesa_id: bill.mesa_id,
    p_sesion_id: bill.sesion_id,
    p_partes: parts,
  })

/**
 * Parts are counted from 1, the array from 0. The amount is the one on the bill passed in, so a
 * part that has changed since is sent with its old amount. Pass a key only to repeat a payment.
 */
const chargePart = (bill: TableBill, part: number, key?: string) =>
  call<Partial_>('rpc_cobrar_parte', {
    ...checkout(bill, bill.division?.partes[part - 1].importe ?? 0, key),
    p_division: bill.division?.id,
    p_parte: part,
  })

const amounts = (bill: TableBill) => bill.division?.partes.map(part => part.importe)

/** What was taken, and what the sales say: the totals of paid orders, of which none may be below zero. */
async function money() {
  // Both sums are compared in nearly every test below. Orders with a negative total are left out,
  // so a sale below zero would make the two differ.
  const [sums] = await all(
    `select (select coalesce(sum(importe), 0)::float from pagos where local_id = $1::text::uuid) as taken,
       (select coalesce(sum(total), 0)::float from comandas
        where local_id = $1::text::uuid and estado = 'pagada' and total > 0) as sold`,
  )
  return sums
}

const state = async (at = table) => (await all(`select estado from mesas where id = '${at}'`))[0].estado

/**
 * The discount is kept on the table as the text that was typed, such as -10% or -5€, and the bill
 * works out its amount.
 */
const discount = (text: string) =>
  all(`update mesas set descuento_aplicado = true, valor_descuento_actual = '${text}'`)

// ---------------------------------------------------------------- the whole bill

test('a bill says what is due now; the empty order of a table just opened is none', async () => {
  // This order has no lines, so it must not appear among the orders of the bill.
  await order([])
  expect(await read()).toMatchObject({
    comandas: [],
    total: 0,
    pendiente: 0,
    descuento: null,
    division: null,
  })
  await order([dish('Paella', 40), dish('Flan', 4, { estado_item: 'cancelado' })])
  await order([dish('Vino', 10)])
  await discount('-10%')
  const bill = await read()
  // 40 + 10 = 50 without the cancelled Flan; 10 percent of it is 5, which leaves 45.
  expect(bill).toMatchObject({
    total: 50,
    descuento: { texto: '-10%', importe: 5 },
    pendiente: 45,
    pagado: 0,
  })
  expect(bill.comandas).toHaveLength(2)
  const divided = await divide(bill, 3)
  expect(amounts(divided)).toEqual([15, 15, 15])
  // Parts can be paid in any order, so the second goes first.
  await chargePart(divided, 2)
  expect(await read()).toMatchObject({ pagado: 15, pagado_en_partes: 15, pendiente: 30 })
  // the map of the tables says the same, and forgets it with the guests
  const onTheMap = () =>
    all<{ parts: number }>(`select pagado_en_partes::float as parts from mesas where id = '${table}'`)
  expect(await onTheMap()).toEqual([{ parts: 15 }])
  // One after the other, because the last of them settles the bill. The sum of paid parts on the
  // table then goes back to 0.
  for (const part of [1, 3]) await chargePart(divided, part)
  expect(await onTheMap()).toEqual([{ parts: 0 }])
})

// A percentage may have a decimal comma and a space: 7,5 % of 50 is 3.75 and leaves 46.25. A
// discount above the bill stops at 0, and a text that names no amount takes nothing off.
test.each([
  ['-15%', 42.5],
  ['-7,5 %', 46.25],
  ['-5€', 45],
  ['-5.50€', 44.5],
  ['-80€', 0],
  ['2x1 en postres', 50],
])('a discount of %s leaves %d of 50 to pay', async (text, due) => {
  await order([dish('Paella', 50)])
  await discount(text)
  expect((await read()).pendiente).toBe(due)
})

test.each([0.01, -0.01, 5])('a till that takes %d off a dish without a discount is refused', async off => {
  await order([dish('Paella', 40), dish('Flan', 10)])
  const bill = await read()
  // Without the first line the Flan of 10 is left. Amount and p_descuento agree with each other,
  // as in 9.99 and 0.01, so the refusal comes from the table having no such discount.
  const lines = linesToPay(billLines(bill.comandas).slice(1))
  await expect(
    call('rpc_cobrar_lineas', { ...checkout(bill, 10 - off), p_lineas: lines, p_descuento: off }),
  ).rejects.toThrow('ha cambiado')
  expect((await read()).pendiente).toBe(50)
})

test('discounts stand on the payment and on the orders, so that these cost what was taken; a tip is kept apart', async () => {
  await order([dish('Café', 2)])
  await order([dish('Paella', 48)])
  await discount('-10%')
  const bill = await read()
  // The two discounts follow each other: 50 less 10 percent is 45, and 10 percent of that is 4.50,
  // which leaves 40.50.
  const typed = { p_descuento_pct: 10, p_propina: 3 }
  // chargeAll sends the 45 still due on the bill, which is not what remains after the typed
  // discount.
  await expect(chargeAll(bill, typed)).rejects.toThrow('La cuenta de la mesa ha cambiado.')
  const payment = await chargeAll(bill, { ...typed, p_importe: 40.5 })
  // Both discounts share one line, 5 + 4.50 = 9.50. The tip of 3 is stored beside the payment and
  // is not in its amount.
  expect(payment.items.at(-1)).toMatchObject({ nombre: 'Descuento: -10% y -10%', precio_unitario: -9.5 })
  expect(payment).toMatchObject({ importe: 40.5, datos_cliente: { propina: 3 } })
  expect(await money()).toEqual({ taken: 40.5, sold: 40.5 })
  expect(await state()).toBe('libre')
})

test('a bill with cents is paid also when the office has set a currency without them, half paid or not', async () => {
  await order([dish('Paella', 40)])
  // A third of 40 is 13.34 for the first part, so 26.66 stays open. The other table owes 12.50.
  // Both have cents before the currency loses them.
  await chargePart(await divide(await read(), 3), 1)
  const other = await aTable()
  await order([dish('Vino', 12.5)], other)
  await all(
    `update locales set config_fiscal = '{"moneda": "COP", "moneda_decimales": 0}' where id = $1::text::uuid`,
  )
  // The division has to end first, as the rest is charged as one whole bill.
  await divide(await read(), null)
  for (const at of [table, other]) {
    await chargeAll(await read(at))
    expect(await state(at)).toBe('libre')
  }
})

test('two tills and a waiter who charge one table at the same moment take its money once', async () => {
  await order([dish('Paella', 12, { cantidad: 2 }), dish('Vino', 8)])
  const bill = await read()
  // All four use the same bill of 2 x 12 + 8 = 32. Who comes first is open, so the test asks for
  // at least one success and not for a certain winner.
  const tries = await Promise.allSettled([
    chargeAll(bill),
    chargeAll(bill, { p_metodo_pago: 'Tarjeta' }, waiter),
    chargeLines(bill, ['Paella']),
    chargeLines(bill, ['Paella', 'Vino']),
  ])
  expect(tries.some(attempt => attempt.status === 'fulfilled')).toBe(true)
  const { pendiente } = await read()
  // Holds for every outcome: if one Paella alone gets through, 12 is taken and 20 is still due.
  expect((await money()).taken).toBe(32 - pendiente)
})

test('the till cannot register the bill of a table past these functions', async () => {
  // These kinds of payment belong to the functions for tables. The general one refuses them
  // whatever the amount, here 0.
  for (const kind of ['completo', 'parcial_por_partes', 'parcial_por_items'])
    await expect(
      db.as(cashier, query =>
        query(`select rpc_registrar_pago($1::text::uuid, $2, 0, 'Efectivo')`, [restaurant, kind]),
      ),
    ).rejects.toThrow('se cobra en la propia mesa')
})

// ---------------------------------------------------------------- picked lines

test('some units of an entry are paid, also when it has moved since; the last ones free the table', async () => {
  const id = await order([dish('Agua', 2), dish('Caña', 3, { cantidad: 3 }), dish('Pan', 0)])
  const bill = await read()
  // Takes out the first entry, Agua, which moves Caña from place 1 to 0. The bill read before must
  // still find it.
  await all(`update comandas set items = items - 0 where id = '${id}'`)
  const { pago, liberada } = await chargeLines(bill, ['Caña', 'Caña'])
  expect(liberada).toBe(false)
  expect(pago).toMatchObject({ importe: 6, items: [{ nombre: 'Caña', cantidad: 2 }] })
  const rest = await read()
  expect(rest).toMatchObject({ total: 3, pagado: 6, pendiente: 3 })
  // The entry of three is split into two paid units and one open one. The total of 3 on the bill
  // counts what is open only.
  expect(rest.comandas[0].items).toMatchObject([
    { nombre: 'Caña', cantidad: 2, metodo_pago_item: 'Efectivo', pagado_el: expect.anything() },
    { nombre: 'Caña', cantidad: 1 },
    { nombre: 'Pan' },
  ])
  // a till that still shows all three
  await expect(chargeLines(bill, ['Caña', 'Caña'])).rejects.toThrow('ha cambiado')
  // Pan costs nothing, so it doesn't keep the table occupied once the last Caña is paid.
  expect(await chargeLines(rest, ['Caña'])).toMatchObject({ liberada: true })
  expect(await money()).toEqual({ taken: 9, sold: 9 })
  expect(await state()).toBe('libre')
})

test('a set menu is paid whole, with its dishes in all orders', async () => {
  // Dishes with the same parent_menu_id are one menu. Each has a price of 0 and carries the price
  // of the whole menu.
  const ofMenu = (nombre: string, more: Partial<OrderLine> = {}) =>
    dish(nombre, 0, {
      es_menu: true,
      menu_nombre: 'Menú',
      parent_menu_id: 'm1',
      menu_pase_id: nombre,
      precio_menu: 14,
      ...more,
    })
  await order([ofMenu('Sopa'), dish('Vino', 5)])
  await order([ofMenu('Merluza', { suplemento: 2 })])
  // Sopa and Merluza are in different orders but make one line, named after the menu. The 14 count
  // once, plus the supplement of 2: 16.
  const { pago } = await chargeLines(await read(), ['Menú'])
  expect(pago).toMatchObject({ importe: 16, items: [{ nombre: 'Sopa' }, { nombre: 'Merluza' }] })
  expect(await read()).toMatchObject({ total: 5, pagado: 16 })
})

test('picked lines cost their price, but never more than the table still owes after its discount', async () => {
  await order([dish('Paella', 40), dish('Vino', 10)])
  await discount('-10%')
  const bill = await read()
  // At full price the two lines cost 50, while the table owes 45 after its discount.
  await expect(chargeLines(bill, ['Paella', 'Vino'])).rejects.toThrow('La mesa solo debe ya 45.00')
  await chargeLines(bill, ['Paella'])
  const rest = await read()
  // The discount is worked out again on what is left: 10 less 10 percent is 9. The table therefore
  // pays 40 + 9 = 49 this way.
  expect(rest).toMatchObject({ pendiente: 9, pagado: 40 })
  await chargeAll(rest)
  expect(await money()).toEqual({ taken: 49, sold: 49 })
})

// ---------------------------------------------------------------- parts

test('parts add up to the cent; one is charged once, by whichever till and however often it is asked', async () => {
  await order([dish('Paella', 10)])
  const bill = await divide(await read(), 3)
  // The odd cent goes to the first part, so that the three make exactly 10.
  expect(amounts(bill)).toEqual([3.34, 3.33, 3.33])
  const first = await chargePart(bill, 1, 'lost answer')
  // The same key means that the till never got its answer: it receives the first one again.
  // Without a key chargePart sends a new one, which is a second attempt at a paid part.
  expect(await chargePart(bill, 1, 'lost answer')).toEqual(first)
  await expect(chargePart(bill, 1)).rejects.toThrow('La parte 1 ya está cobrada.')
  // Two tills want part 3 and one wants part 2, so exactly one has to lose.
  const tills = await Promise.allSettled([chargePart(bill, 3), chargePart(bill, 3), chargePart(bill, 2)])
  expect(tills.map(till => till.status).sort()).toEqual(['fulfilled', 'fulfilled', 'rejected'])
  expect(await money()).toEqual({ taken: 10, sold: 10 })
  expect(await state()).toBe('libre')
  // The repeat still works after the table was freed. It names the same payment, and liberada
  // gives the state of now.
  expect(await chargePart(bill, 1, 'lost answer')).toMatchObject({
    pago: { id: first.pago.id },
    liberada: true,
  })
})

test('what is ordered between two parts changes none of them and stays open after the last', async () => {
  await order([dish('Paella', 30)])
  await discount('-5€')
  const bill = await divide(await read(), 2)
  await chargePart(bill, 1)
  await order([dish('Café', 2)])
  const later = await read()
  // The parts were fixed at (30 - 5) / 2 = 12.50. The coffee adds its 2 to what is due, 14.50, but
  // not to the open part.
  expect(later).toMatchObject({
    pendiente: 14.5,
    division: { partes: [{ estado: 'pagada' }, { importe: 12.5 }] },
  })
  await expect(chargeLines(later, ['Paella'])).rejects.toThrow('dividida por personas')
  // The last part settles the division but not the coffee, so the table stays occupied.
  expect(await chargePart(later, 2)).toMatchObject({
    liberada: false,
    pago: { comanda_id: expect.anything() },
  })
  const rest = await read()
  // Division and discount have ended with the last part, so the coffee is due at its full price.
  expect(rest).toMatchObject({
    pendiente: 2,
    pagado: 25,
    pagado_en_partes: 0,
    division: null,
    descuento: null,
  })
  await chargeAll(rest)
  expect(await money()).toEqual({ taken: 27, sold: 27 })
})

test('parts that are still to be paid become smaller when something is taken off in a later order', async () => {
  await order([dish('Paella', 30)])
  await chargePart(await divide(await read(), 3), 1)
  await all(`insert into comandas (local_id, mesa_id, items) values ($1::text::uuid, '${table}',
    '[{"nombre": "Cashback", "precio_unitario": -4, "es_descuento": true}]')`)
  const less = await read()
  // 30 - 4 = 26, of which 10 are paid; the other 16 are shared by the two open parts.
  expect(amounts(less)).toEqual([10, 8, 8])
  await chargePart(less, 2)
  await chargePart(less, 3)
  // The order of -4 can't be a sale below zero, so its 4 have to come off the other order for sold
  // to reach 26.
  expect(await money()).toEqual({ taken: 26, sold: 26 })
})

test('a part stays sold when all that the table had ordered is deleted', async () => {
  const id = await order([dish('Paella', 30)])
  await chargePart(await divide(await read(), 3), 1)
  await all(`update comandas set estado = 'cancelada' where id = '${id}'`)
  // No dishes are left, so even the strict mode frees the table. The 10 already taken must still
  // be matched by a paid order.
  await call('rpc_liberar_mesa', { p_mesa_id: table, p_modo: 'estricto' })
  expect(await state()).toBe('libre')
  expect(await money()).toEqual({ taken: 10, sold: 10 })
})

test('a part stays sold when the table is freed while its last order is just being deleted', async () => {
  const id = await order([dish('Paella', 30)])
  await chargePart(await divide(await read(), 3), 1)
  // Not awaited here: the pause keeps the deletion unfinished for 0.3 seconds.
  const deleted = db.withAllRights(async query => {
    await query(`update comandas set estado = 'cancelada' where id = '${id}'`)
    await query('select pg_sleep(0.3)')
  })
  // Gives the deletion time to begin, so that freeing the table runs into the middle of it.
  await new Promise(resolve => setTimeout(resolve, 100))
  await Promise.all([deleted, call('rpc_liberar_mesa', { p_mesa_id: table, p_modo: 'cancelar' })])
  expect(await money()).toEqual({ taken: 10, sold: 10 })
})

test('a part stays sold when guests who were moved and whose dishes were deleted leave without a word', async () => {
  const id = await order([dish('Paella', 30)])
  await chargePart(await divide(await read(), 3), 1)
  await all(`update comandas set estado = 'cancelada' where id = '${id}'`)
  const [{ id: other, token }] = await all<{ id: string; token: string }>(
    `insert into mesas (local_id, qr_code_data) values ($1::text::uuid, gen_random_uuid()) returning id, qr_code_data as token`,
  )
  // The guests move with their paid part, so the sale now depends on what happens at the other
  // table.
  await call('rpc_cambiar_mesa', { p_mesa_origen: table, p_mesa_destino: other, p_juntar: false })
  const join = (name: string) =>
    call(
      'rpc_unirse_mesa',
      { p_nombre: name, p_device_id: `phone of ${name}` },
      { ...nobody, tableToken: token },
    )
  await join('Ana')
  // Makes Ana look long gone. When Eva joins after this, the old guests are taken to have left
  // without anybody freeing the table.
  await all(
    `update comensales set ultima_conexion = now() - interval '4 hours' where local_id = $1::text::uuid`,
  )
  await join('Eva')
  // Eva is the one guest of a new seating and sees nothing of the part paid before her.
  expect(await read(other)).toMatchObject({ pagado: 0, comensales: 1 })
  expect(await money()).toEqual({ taken: 10, sold: 10 })
})

test('parts that are still to be paid become smaller alike when a dish is deleted', async () => {
  const id = await order([dish('Paella', 30), dish('Tarta', 6)])
  const bill = await divide(await read(), 3)
  await chargePart(bill, 1)
  // Takes out the second entry, the Tarta of 6, after a part of 36 / 3 = 12 has been paid.
  await all(`update comandas set items = items - 1 where id = '${id}'`)
  // The old bill still says 12 for this part, but 30 - 12 = 18 are left for two, which is 9 each.
  await expect(chargePart(bill, 2)).rejects.toThrow('ha cambiado')
  const less = await read()
  expect(amounts(less)).toEqual([12, 9, 9])
  await chargePart(less, 2)
  await chargePart(less, 3)
  expect(await money()).toEqual({ taken: 30, sold: 30 })
})

test('a division goes with its guests to another table; joined ones owe what they have not paid', async () => {
  const [second, third] = [await aTable(), await aTable()]
  await order([dish('Paella', 30)])
  const bill = await divide(await read(), 3)
  await chargePart(bill, 1)
  const move = (from: string, to: string, join: boolean) =>
    call('rpc_cambiar_mesa', { p_mesa_origen: from, p_mesa_destino: to, p_juntar: join })
  await move(table, second, false)
  const moved = await read(second)
  // The division keeps its id on the move, so its open parts can be paid at the new table.
  expect(moved).toMatchObject({ pendiente: 20, division: { id: bill.division?.id } })
  await chargePart(moved, 2)

  await order([dish('Vino', 12)], third)
  const other = await divide(await read(third), 2)
  await move(second, third, true)
  // Joining ends the division of the table that receives the guests too, so a till with the old
  // bill is refused.
  await expect(chargePart(other, 1)).rejects.toThrow('ya no está dividida')
  const joined = await read(third)
  // 30 + 12 = 42 in all, less the two parts of 10 that came along, leaves 22.
  expect(joined).toMatchObject({ total: 42, pagado_en_partes: 20, pendiente: 22, division: null })
  await chargeAll(joined)
  expect(await money()).toEqual({ taken: 42, sold: 42 })
})

test('paid parts stay paid when the division ends, and come off the next one', async () => {
  await order([dish('Paella', 30)])
  await chargePart(await divide(await read(), 3), 1)
  const whole = await divide(await read(), null)
  expect(whole).toMatchObject({ pendiente: 20, division: null })
  // The part of 10 stays paid, so the new division shares 20 and not 30.
  expect(amounts(await divide(whole, 2))).toEqual([10, 10])
  await expect(divide(whole, 1)).rejects.toThrow('entre 2 y 99')
})

// ---------------------------------------------------------------- without a payment

test('a table that is cancelled leaves one order with all lines, for the kitchen', async () => {
  const orders = [await order([dish('Paella', 12)]), await order([dish('Vino', 8.5)])]
  const bill = await read()
  // known is the list of orders that the till has seen. If one is missing, the kitchen may be
  // cooking something that nobody meant to cancel, and the call is refused.
  const cancel = (known: string[]) =>
    call('rpc_cancelar_mesa', {
      p_mesa_id: table,
      p_sesion_id: bill.sesion_id,
      p_comandas: `{${known}}`,
    })
  await expect(cancel(orders.slice(1))).rejects.toThrow('Ha entrado una comanda nueva')
  const cancelled = { estado_item: 'cancelado' }
  // The first order takes over all lines, each marked as cancelled, and the joint total of 20.50.
  // The second keeps its own 8.50 and names the first in consolidada_en_master.
  expect(await cancel(orders)).toMatchObject({
    id: orders[0],
    estado: 'cancelada',
    total: 20.5,
    items: [
      { nombre: 'Paella', ...cancelled },
      { nombre: 'Vino', ...cancelled },
    ],
  })
  expect(
    await all(`select estado, total::float, items, datos_cliente from comandas where id = '${orders[1]}'`),
  ).toMatchObject([{ estado: 'cancelada', total: 8.5, datos_cliente: { consolidada_en_master: orders[0] } }])
  expect(await state()).toBe('libre')
})

test('a table without orders is cancelled as well, and one whose lines are all paid counts as paid', async () => {
  await order([])
  const { sesion_id } = await read()
  const cancel = { p_mesa_id: table, p_sesion_id: sesion_id, p_comandas: '{}' }
  // There is no order with lines to give back, so the answer is null, but the table is freed all
  // the same.
  expect(await call('rpc_cancelar_mesa', cancel)).toBeNull()
  expect(await state()).toBe('libre')

  const id = await order([dish('Paella', 20), dish('Vino', 10)])
  await chargeLines(await read(), ['Vino'])
  // Takes out the unpaid Paella, which leaves an order whose only line is the paid Vino. Freeing
  // the table then makes it a sale of 10.
  await all(`update comandas set items = items - 0 where id = '${id}'`)
  await call('rpc_liberar_mesa', { p_mesa_id: table, p_modo: 'estricto' })
  expect(await state()).toBe('libre')
  expect(await money()).toEqual({ taken: 10, sold: 10 })

  await order([dish('Caña', 3, { cantidad: 2 }), dish('Pan', 1)])
  // Marks the two Cañas as paid without storing a payment. The condition on pagado spares the
  // order that this table has already settled.
  await all(
    `update comandas set items = jsonb_set(items, '{0,pagado_el}', '"2026-05-04"') where mesa_id = '${table}' and not pagado`,
  )
  await call('rpc_liberar_mesa', { p_mesa_id: table, p_modo: 'cancelar' })
  // The sale grows by the 6 of the marked Cañas, while the open Pan is cancelled and nothing more
  // is taken.
  expect(await money()).toEqual({ taken: 10, sold: 16 })
})

test('what guests have paid stays sold when the rest of their table is cancelled', async () => {
  await order([dish('Paella', 20), dish('Vino', 10)])
  await order([dish('Café', 2)])
  await chargeLines(await read(), ['Vino'])
  // 32 less the paid Vino is 22, so each of the two parts is 11.
  const bill = await divide(await read(), 2)
  await chargePart(bill, 1)
  const known = `{${bill.comandas.map(({ id }) => id)}}`
  await expect(
    call('rpc_cancelar_mesa', { p_mesa_id: table, p_sesion_id: bill.sesion_id, p_comandas: known }),
  ).rejects.toThrow('ya ha pagado una parte')
  // Cancelling the table is refused once a part is paid, but freeing it in this mode is possible.
  // The Vino of 10 and the part of 11 must stay as sales: 21.
  await call('rpc_liberar_mesa', { p_mesa_id: table, p_modo: 'cancelar' })
  expect(await money()).toEqual({ taken: 21, sold: 21 })
})
