/** The club and gift cards at a table: what is spent there is spent once, and what is earned is earned once. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { aRestaurant, callFunction, literal, staff } from '../../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../../tests/support/site.ts'
import { take, takeOff } from '../../../tests/support/steps.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

let restaurant: string
let cashier: Caller
let table: string
let member: string

// The restaurant has to come first, because `add` and `staff` need its id. Later figures are
// counted from the 100 points and 12 of cashback that the member gets here.
beforeEach(async () => {
  restaurant = await aRestaurant(db)
  cashier = await staff(db, restaurant, 'Cajero')
  member = await add('clientes', { nombre: 'Eva', puntos: 100, saldo_cashback: 12 })
  table = await aTable()
})

/**
 * Puts the current restaurant in front of each row as `local_id`, so callers leave it out and
 * cannot write into another one.
 */
async function add(to: string, row: Record<string, unknown>) {
  const [{ id }] = await sql<{ id: string }>(
    `insert into ${to} (${['local_id', ...Object.keys(row)]})
     values (${[restaurant, ...Object.values(row)].map(literal)}) returning id`,
  )
  return id
}

const call = <Answer = unknown>(name: string, given: object) => callFunction<Answer>(db, cashier, name, given)

/**
 * Seats the same member at each table it makes, which lets a test spend one balance at two tables.
 */
const aTable = () => add('mesas', { cliente_id: member })

/**
 * Goes straight into the table, without an rpc, so a test decides exactly which lines the order
 * holds.
 */
const order = (lines: OrderLine[], at = table) => add('comandas', { mesa_id: at, items: lines })

const dish = (nombre: string, precio_unitario: number, more: Partial<OrderLine> = {}): OrderLine => ({
  nombre,
  precio_unitario,
  ...more,
})

const read = (at = table) => call<TableBill>('rpc_cuenta_mesa', { p_mesa_id: at })

/** The till shows the table's member. */
const checkout = (bill: TableBill, key: string = randomUUID()) => ({
  p_socio_id: member,
  p_mesa_id: bill.mesa_id,
  p_sesion_id: bill.sesion_id,
  p_importe: bill.pendiente,
  p_metodo_pago: 'Efectivo',
  p_idempotency_key: key,
})

const ordersOf = (bill: TableBill) => bill.comandas.map(({ id }) => id)

/**
 * The orders are passed as the text of a Postgres array, `{id,id}`. Without a key the payment gets
 * a random one and counts as new; the same key twice is a repeated request.
 */
const charge = (bill: TableBill, key?: string) =>
  call<{ id: string }>('rpc_cobrar_mesa', { ...checkout(bill, key), p_comandas: `{${ordersOf(bill)}}` })

/**
 * `more` is spread last, so a key given there replaces the random one. That is how a test asks
 * twice for the same redemption.
 */
const redeem = (bill: TableBill, more: Record<string, unknown>) =>
  call<number>('rpc_canjear_club', {
    p_mesa_id: bill.mesa_id,
    p_sesion_id: bill.sesion_id,
    p_cliente_id: member,
    p_clave: randomUUID(),
    ...more,
  })

const cashback = (amount: number, key: string = randomUUID()) => ({
  p_tipo: 'cashback',
  p_importe: amount,
  p_clave: key,
})

const balance = async () =>
  (
    await sql(
      `select puntos, saldo_cashback::float as cashback, visitas from clientes where id = '${member}'`,
    )
  )[0]

/**
 * Waits until all attempts have ended and counts those that succeeded. With `Promise.all` the
 * refusal of the loser, which these tests expect, would fail the test.
 */
const fulfilled = async (tries: Promise<unknown>[]) =>
  (await Promise.allSettled(tries)).filter(({ status }) => status === 'fulfilled').length

// ---------------------------------------------------------------- benefits

test('cashback comes off the bill and the balance, once for its key, and never more than there is of either', async () => {
  await order([dish('Paella', 30)])
  await order([dish('Café', 2)])
  const bill = await read()
  // The same key twice takes 5 once: the bill goes from 32 to 27 and the balance from 12 to 7.
  await redeem(bill, cashback(5, '5eb1cbf0-0000-4000-8000-000000000001'))
  await redeem(bill, cashback(5, '5eb1cbf0-0000-4000-8000-000000000001'))
  expect(await read()).toMatchObject({ pendiente: 27 })
  expect(await balance()).toMatchObject({ cashback: 7 })
  // One cent more than the balance of 7 is refused. The balance is then raised to 100, so that the
  // next limit to be met is the bill's 27 and not the balance.
  await expect(redeem(bill, cashback(7.01))).rejects.toThrow('mayor que el saldo')
  await sql(`update clientes set saldo_cashback = 100 where id = '${member}'`)
  await expect(redeem(bill, cashback(27.01))).rejects.toThrow('La mesa debe menos')
  await redeem(bill, cashback(27))
  // Nothing is left to pay in money, so this payment earns neither points nor a visit. The balance
  // is 100 − 27 = 73.
  await charge(await read())
  expect(await balance()).toEqual({ puntos: 100, cashback: 73, visitas: 0 })
  // the sales say what was taken, and no order is less than nothing
  expect(await sql(`select total::float from comandas where local_id = '${restaurant}'`)).toEqual([
    { total: 0 },
    { total: 0 },
  ])
})

test('the line of a benefit is neither copied nor revived: the member would have its worth twice', async () => {
  const id = await order([dish('Paella', 30)])
  await redeem(await read(), cashback(5))
  // Runs as the cashier and not through `sql`, because the refusal expected next, 42501, is about
  // what this caller may write.
  const write = (text: string) => db.as(cashier, query => query(text))
  const copy = `insert into comandas (local_id, mesa_id, items) select local_id, mesa_id, items from comandas where id = '${id}'`
  await expect(write(copy)).rejects.toMatchObject({ code: '42501' })
  // The redemption has put its own line behind the paella, so the benefit is the second item.
  const [, benefit] = (await read()).comandas[0].items
  await takeOff(service, cashier, id, benefit)
  expect(await balance()).toMatchObject({ cashback: 12 })
  // Moving the removed line from the kitchen to served would make it count again after its 5 have
  // gone back to the member. The step answers that it was not done instead of throwing.
  const gone = { comanda_id: id, position: 1, line: benefit }
  const platos = [{ ...gone, de: 'en_cocina', a: 'servido' } as const]
  expect((await take(service, cashier, [id], { que: 'mover', platos })).hecho).toBe(false)
})

test('where money has no cents, cashback has none either', async () => {
  await sql(`update locales set config_fiscal = '{"moneda_decimales": 0}' where id = '${restaurant}'`)
  await order([dish('Paella', 30)])
  // The 4.5 is rounded to 5 before it is used, and both sides get the same figure: 30 − 5 = 25 on
  // the bill, 12 − 5 = 7 on the balance.
  await redeem(await read(), cashback(4.5))
  expect(await read()).toMatchObject({ pendiente: 25 })
  expect(await balance()).toMatchObject({ cashback: 7 })
})

test('what is deleted after the cashback was spent does not cost the member', async () => {
  const id = await order([dish('Paella', 30), dish('Café', 2)])
  await redeem(await read(), cashback(12))
  // Removes the item at index 0, the paella. A coffee of 2 is left against 12 of cashback, and the
  // payment is refused, since going through with it would use up 10 of the member's money for
  // nothing.
  await sql(`update comandas set items = items - 0 where id = '${id}'`)
  await expect(charge(await read())).rejects.toThrow('El cashback es mayor que la cuenta')
})

test('two tills that spend one balance at two tables at the same moment spend it once', async () => {
  const other = await aTable()
  await order([dish('Paella', 30)])
  await order([dish('Paella', 30)], other)
  // Both bills are read before either till redeems, so both believe that the 12 are still there.
  // Each redemption has its own key, which means that only the balance itself can stop the second.
  const bills = [await read(), await read(other)]
  expect(await fulfilled(bills.map(bill => redeem(bill, cashback(12))))).toBe(1)
  expect(await balance()).toMatchObject({ cashback: 0 })
})

test('a table’s discount is reckoned before the cashback, which pays like money', async () => {
  await order([dish('Paella', 50)])
  await sql(
    `update mesas set descuento_aplicado = true, valor_descuento_actual = '-10%' where id = '${table}'`,
  )
  // 10 % of 50 is 5, and 45 − 10 leaves 35. Taking the cashback off first would make the discount
  // 4 and leave 36.
  await redeem(await read(), cashback(10))
  expect(await read()).toMatchObject({ descuento: { importe: 5 }, pendiente: 35 })
})

// Each case gives either a statement to run or the name of an rpc with its own arguments. The
// deleted line is the one at index 1, where the prize lies behind the paella.
test.each([
  [
    'the line is deleted',
    (id: string) =>
      `update comandas set items = jsonb_set(items, '{1,estado_item}', '"cancelado"') where id = '${id}'`,
  ],
  ['the order is cancelled', (id: string) => `update comandas set estado = 'cancelada' where id = '${id}'`],
  ['the table is freed', () => ['rpc_liberar_mesa', { p_modo: 'cancelar' }] as const],
  ['the table is cancelled', (id: string) => ['rpc_cancelar_mesa', { p_comandas: `{${id}}` }] as const],
])('a benefit goes back when %s, once', async (_, undo) => {
  const id = await order([dish('Paella', 30)])
  const bill = await read()
  const prize = await add('productos', { nombre: 'Tarta', precio_base: 6, es_premio: true, puntos_coste: 80 })
  const given = { p_tipo: 'prize', p_producto_id: prize }
  // The prize costs 80 of the 100 points and takes its price of 6 off the bill. With 20 points
  // left, a second one is refused.
  await redeem(bill, given)
  expect(await read()).toMatchObject({ pendiente: 24 })
  await expect(redeem(bill, given)).rejects.toThrow('Puntos insuficientes')
  const step = undo(id)
  if (typeof step === 'string') await sql(step)
  else await call(step[0], { p_mesa_id: table, p_sesion_id: bill.sesion_id, ...step[1] })
  expect(await balance()).toEqual({ puntos: 100, cashback: 12, visitas: 0 })
  // Freeing the table is one more occasion on which a benefit could go back. The points have to
  // stay at 100; a second return would make them 180.
  await sql(`update mesas set estado = 'libre' where id = '${table}'`)
  expect(await balance()).toMatchObject({ puntos: 100 })
})

test('a full stamp card pays for its menu, and is full again when the menu is not paid', async () => {
  const menu = await add('menus', { nombre: 'Menú del día', precio_base: 14 })
  await sql(`insert into menu_loyalty_cards (customer_id, restaurant_id, menu_id, menu_nombre, current_stamps)
    values ('${member}', '${restaurant}', '${menu}', 'Menú del día', 9)`)
  const card = async () =>
    (await sql<{ id: string }>(`select id, current_stamps, total_redeemed_menus from menu_loyalty_cards`)).at(
      -1,
    )
  const id = (await card())?.id
  const placed = await order([dish('MENÚ: Menú del día', 14), dish('Vino', 5)])
  // Nine stamps make the card full. Redeeming takes all nine, counts one free menu, and removes
  // the menu's 14 from the bill, so that the wine's 5 remain.
  await redeem(await read(), { p_tipo: 'free_menu', p_tarjeta_id: id })
  expect(await read()).toMatchObject({ pendiente: 5 })
  expect(await card()).toMatchObject({ current_stamps: 0, total_redeemed_menus: 1 })
  // The free menu's line is the third one, at index 2. Deleting it has to restore both the stamps
  // and the count, and the card can then be redeemed again.
  await sql(`update comandas set items = items - 2 where id = '${placed}'`)
  expect(await card()).toMatchObject({ current_stamps: 9, total_redeemed_menus: 0 })
  await redeem(await read(), { p_tipo: 'free_menu', p_tarjeta_id: id })
  await charge(await read())
  // the free menu gets no stamp
  expect(await card()).toMatchObject({ current_stamps: 0, total_redeemed_menus: 1 })
})

test('a free menu leaves with its menu and a prize with its dish; one whose dish is still to be ordered waits', async () => {
  const menu = await add('menus', { nombre: 'Menú del día', precio_base: 21 })
  const flan = await add('productos', { nombre: 'Flan', precio_base: 5, es_premio: true, puntos_coste: 60 })
  await sql(`insert into menu_loyalty_cards (customer_id, restaurant_id, menu_id, menu_nombre, current_stamps)
    values ('${member}', '${restaurant}', '${menu}', 'Menú del día', 9)`)
  const has = async () =>
    (
      await sql<{ id: string; stamps: number; points: number }>(
        `select c.id, current_stamps as stamps, puntos as points from menu_loyalty_cards c
        join clientes on clientes.id = customer_id where customer_id = '${member}'`,
      )
    )[0]
  const { id: p_tarjeta_id } = await has()
  // A course costs nothing itself: the price of the menu travels in `precio_menu`, and courses
  // with the same `parent_menu_id` make up one menu. The two below are therefore one menu of 21,
  // not two.
  const course = (nombre: string, pase: number) =>
    dish(nombre, 0, {
      es_menu: true,
      menu_id: menu,
      menu_nombre: 'Menú del día',
      parent_menu_id: 'uno',
      pase,
      precio_menu: 21,
    })
  const eaten = [course('Sopa', 1), course('Merluza', 2)]
  // Together the orders come to 61: the menu's 21, two flans of 5 and the wine's 30. The menu and
  // one flan become free, which leaves 35.
  const first = await order([...eaten, dish('Flan', 5, { producto_id: flan })])
  const second = await order([dish('Vino', 30), dish('Flan', 5, { producto_id: flan })])
  const due = async () => (await read()).pendiente
  const off = (place: string, line: OrderLine) => takeOff(service, cashier, place, line)
  const free = async () => redeem(await read(), { p_tipo: 'free_menu', p_tarjeta_id })
  const prize = async () => redeem(await read(), { p_tipo: 'prize', p_producto_id: flan })

  // they lie on the newest order
  await free()
  await prize()
  expect([await due(), await has()]).toMatchObject([35, { stamps: 0, points: 40 }])
  // One flan goes, and the prize now stands for the other: 56 − 21 − 5 = 30. The points stay
  // spent.
  await off(first, dish('Flan', 5, { producto_id: flan }))
  // there is another one for which it is
  expect([await due(), await has()]).toMatchObject([30, { points: 40 }])
  // With the last flan the prize has nothing left to stand for and leaves as well, and its 60
  // points return. The free menu is not touched.
  await off(second, dish('Flan', 5, { producto_id: flan }))
  expect([await due(), await has()]).toMatchObject([30, { stamps: 0, points: 100 }])
  // The house gives away one course, and with it the whole menu is no longer owed. The free menu
  // therefore leaves the bill and the nine stamps return, while the wine's 30 stay due.
  await take(service, cashier, [first], {
    que: 'invitar',
    plato: { comanda_id: first, position: 0, line: eaten[0] },
  })
  expect([await due(), await has()]).toMatchObject([30, { stamps: 9 }])

  // given before anybody has ordered what they are for
  await free()
  await prize()
  // The same courses under another `parent_menu_id` count as a new menu, and the waiting free menu
  // is for that one.
  await order([dish('Agua', 2), ...eaten.map(line => ({ ...line, parent_menu_id: 'dos' }))])
  // Without the wine, 23 are ordered against benefits of 26. The bill reads 0 and not −3, and
  // neither benefit goes back.
  await off(second, dish('Vino', 30))
  expect([await due(), await has()]).toMatchObject([0, { stamps: 0, points: 40 }])
})

// ---------------------------------------------------------------- earning

test('a payment earns once, however often it is asked for, and only for whom the till showed', async () => {
  // Without a marketing configuration, 20 earn 200 points and 1 of cashback, that is ten points
  // for each euro and 5 %.
  await order([dish('Paella', 20)])
  const bill = await read()
  const first = await charge(bill, 'lost answer')
  // The till asks again with the same key because it never saw the answer. It gets the first
  // payment back, and nothing is earned a second time.
  expect(await charge(bill, 'lost answer')).toEqual(first)
  expect(await balance()).toEqual({ puntos: 300, cashback: 13, visitas: 1 })
  expect(await sql(`select cliente_id from comandas where local_id = '${restaurant}'`)).toEqual([
    { cliente_id: member },
  ])
  // the next guests pay while somebody joins the club from home
  await order([dish('Café', 2)])
  // This bill is read before the member is put at the table. The payment then says that the till
  // showed nobody, and that counts, not what the table holds by now: the points stay at 300 and do
  // not become 320.
  const next = await read()
  await sql(`update mesas set cliente_id = '${member}' where id = '${table}'`)
  await call('rpc_cobrar_mesa', { ...checkout(next), p_comandas: `{${ordersOf(next)}}`, p_socio_id: null })
  expect(await balance()).toMatchObject({ puntos: 300 })
})

test('a divided bill is one visit for all of it; lines paid apart are one each; 0 % give no cashback', async () => {
  await sql(`insert into config_marketing (local_id, puntos_por_euro, porcentaje_cashback)
    values ('${restaurant}', 1, 0)`)
  await order([dish('Paella', 30), dish('Vino', 10)])
  const bill = await read()
  const [{ id, items }] = bill.comandas
  // The amount comes after the spread, so it replaces the whole bill's 40 with the wine's 10. At
  // one point per euro that makes 110.
  await call('rpc_cobrar_lineas', {
    ...checkout(bill),
    p_importe: 10,
    p_lineas: [{ comanda_id: id, position: 1, line: items[1], unidades: 1 }],
  })
  expect(await balance()).toEqual({ puntos: 110, cashback: 12, visitas: 1 })
  const { division } = await call<TableBill>('rpc_dividir_cuenta', {
    p_mesa_id: table,
    p_sesion_id: bill.sesion_id,
    p_partes: 2,
  })
  // Both parts of 15 belong to one division. They earn 30 points together but add a single visit,
  // so there are two visits in the end and not three.
  for (const p_parte of [1, 2])
    await call('rpc_cobrar_parte', { ...checkout(bill), p_importe: 15, p_division: division?.id, p_parte })
  expect(await balance()).toEqual({ puntos: 140, cashback: 12, visitas: 2 })
})

// Each case has its name, the stamps expected and what is special about its lines. Names are
// compared without regard to case or extra spaces. Courses with a batch count by distinct batches:
// b1, b1, b2 are two menus. Without one the most frequent course decides: three of course 1 and
// two of course 2 are three menus.
test.each<[string, number, Partial<OrderLine>[]]>([
  ['two of a whole one', 2, [{ nombre: 'MENÚ: Menú del día', cantidad: 2 }]],
  ['half a one', 1, [{ nombre: 'Medio  menu: menú DEL DÍA' }]],
  ['one with its dishes', 1, [{ nombre: 'Del día', isMenuHeader: true, menu_id: 'it', subItems: [] }]],
  [
    'two batches, dish by dish',
    2,
    [1, 1, 2].map(batch => ({ es_menu: true, menu_id: 'it', parent_menu_id: `b${batch}` })),
  ],
  [
    'three starters and two mains without a batch',
    3,
    [1, 1, 1, 2, 2].map(pase => ({ es_menu: true, menu_id: 'it', pase })),
  ],
  ['one that nobody knows', 0, [{ nombre: 'MENÚ: De otro sitio' }]],
  ['other dishes', 0, [{ nombre: 'Menudo' }]],
])('stamps for %s: %d', async (_, stamps, lines) => {
  const menu = await add('menus', { nombre: 'Menú del día', precio_base: 14 })
  // The id `it` only marks the lines that belong to the menu, whose real id is not known before it
  // has been inserted.
  await order(lines.map(line => ({ ...dish('Sopa', 5), ...line, ...(line.menu_id && { menu_id: menu }) })))
  await charge(await read())
  const cards = await sql(`select current_stamps from menu_loyalty_cards where menu_id = '${menu}'`)
  // Where no stamp is due there is no card at all, not one with zero stamps.
  expect(cards).toEqual(stamps ? [{ current_stamps: stamps }] : [])
})

test('a couple pays for nine menus for each that is free, also when the cashier overlooks that their card is full', async () => {
  const menu = await add('menus', { nombre: 'Menú del día', precio_base: 14 })
  const card = async () =>
    (
      await sql<{ id: string; stamps: number; free: number }>(
        `select id, current_stamps as stamps, total_redeemed_menus as free from menu_loyalty_cards where menu_id = '${menu}'`,
      )
    )[0]
  /** Answers the payment. */
  const eat = async (takesFree = false) => {
    await order([dish('MENÚ: Menú del día', 14, { cantidad: 2 })])
    // The member is put at the table again for each visit, so that the stamps go on to the same
    // card.
    await sql(`update mesas set cliente_id = '${member}' where id = '${table}'`)
    if (takesFree) await redeem(await read(), { p_tipo: 'free_menu', p_tarjeta_id: (await card()).id })
    return charge(await read())
  }
  // Five visits of two menus give ten stamps. A full card goes on collecting, so nothing is lost
  // when nobody redeems it.
  for (let visit = 1; visit <= 5; visit++) await eat()
  expect(await card()).toMatchObject({ stamps: 10, free: 0 })
  await eat()
  expect(await card()).toMatchObject({ stamps: 12, free: 0 })
  // Twelve stamps less nine are three, and only the menu that was paid for adds one, which makes
  // four. Taking the payment's earnings back removes that one stamp and leaves the free menu as it
  // is.
  const { id } = await eat(true)
  expect(await card()).toMatchObject({ stamps: 4, free: 1 })
  // the money for the other menu goes back
  await sql(`select private.take_earnings_back(p) from pagos p where id = '${id}'`)
  expect(await card()).toMatchObject({ stamps: 3, free: 1 })
})

test('two tills that see a full card at the same moment make one menu free, not the wine as well', async () => {
  const menu = await add('menus', { nombre: 'Menú del día', precio_base: 14 })
  // 27 stamps are enough for three free menus, so the card cannot be what stops the second till.
  // The limit is the one menu on the bill.
  await sql(`insert into menu_loyalty_cards (customer_id, restaurant_id, menu_id, menu_nombre, current_stamps)
    values ('${member}', '${restaurant}', '${menu}', 'Menú del día', 27)`)
  const [{ id }] = await sql<{ id: string }>(
    `select id from menu_loyalty_cards where customer_id = '${member}'`,
  )
  await order([dish('MENÚ: Menú del día', 14), dish('Vino', 20)])
  const bill = await read()
  const free = () => redeem(bill, { p_tipo: 'free_menu', p_tarjeta_id: id })
  expect(await fulfilled([free(), free()])).toBe(1)
  expect(await read()).toMatchObject({ pendiente: 20 })
  // A second menu makes room for a second free one. The third try fails although nine stamps are
  // left, because both menus are free by then and the wine's 20 must stay due.
  await order([dish('MENÚ: Menú del día', 14)])
  await free()
  await expect(free()).rejects.toThrow('ya es gratis')
  expect(await read()).toMatchObject({ pendiente: 20 })
})

// ---------------------------------------------------------------- gift cards

interface Sold {
  tarjeta: { id: string; codigo: string; saldo_actual: number }
  pago: { id: string; importe: number }
}

/**
 * The caller chooses the card's id, and that id also tells a repeated sale from a new one: asking
 * again with it answers the same card and payment.
 */
const sell = (amount: number, id: string = randomUUID()) =>
  call<Sold>('rpc_vender_tarjeta_regalo', {
    p_local_id: restaurant,
    p_id: id,
    p_importe: amount,
    p_metodo_pago: 'Efectivo',
  })

/**
 * The orders are a plain array here, because they travel inside the JSON of `p_cobro`, whereas
 * `charge` needs the text of a Postgres array. `more` comes last and can replace the amount.
 */
const payWith = (codigo: string, bill: TableBill, key?: string, more: Record<string, unknown> = {}) =>
  call<{ pago: { id: string }; liberada: boolean }>('rpc_cobrar_con_tarjeta_regalo', {
    p_mesa_id: bill.mesa_id,
    p_codigo: codigo,
    p_cobro: { ...checkout(bill, key), p_comandas: ordersOf(bill), ...more },
  })

/**
 * Looks within this test's restaurant only, since codes such as FLAN and TEN are used by more than
 * one test.
 */
const card = async (codigo: string) =>
  (
    await sql(
      `select estado, saldo_actual::float as saldo from tarjetas_regalo
       where codigo = '${codigo}' and local_id = '${restaurant}'`,
    )
  )[0]

test('a card is sold once, and pays as long as it lasts', async () => {
  await expect(sell(4.99)).rejects.toThrow('El importe mínimo es de 5€')
  const id = randomUUID()
  const sold = await sell(50, id)
  expect(await sell(50, id)).toEqual(sold)
  // The pattern leaves out 0, 1, 2 and 5 as well as B, I, L, O, S and Z, characters that are
  // easily taken for one another.
  const { codigo } = sold.tarjeta
  // it is read from paper
  expect(codigo).toMatch(/^RG-[346789AC-HJKMNP-RT-Y]{4}-[346789AC-HJKMNP-RT-Y]{4}$/)
  await order([dish('Paella', 30)])
  const bill = await read()
  const paid = await payWith(codigo, bill, 'lost answer')
  expect(await payWith(codigo, bill, 'lost answer')).toEqual(paid)
  expect(paid).toMatchObject({ liberada: true, pago: { importe: 30, metodo_pago: 'Tarjeta Regalo' } })
  expect(await card(codigo)).toEqual({ estado: 'activa', saldo: 20 })

  // The card has 20 left and the bill is 20.5. Without being told to pay a part, the card refuses
  // and the table still owes everything.
  await order([dish('Paella', 20.5)])
  await expect(payWith(codigo, await read())).rejects.toThrow('ya no tiene saldo')
  expect(await read()).toMatchObject({ pendiente: 20.5 })
  await sql(`update comandas set items = '[{"nombre": "Paella", "precio_unitario": 20}]' where not pagado`)
  // the screen still shows another amount: the card stays as it was
  await expect(payWith(codigo, { ...(await read()), pendiente: 10 })).rejects.toThrow('ha cambiado')
  expect(await card(codigo)).toEqual({ estado: 'activa', saldo: 20 })
  await payWith(codigo, await read())
  expect(await card(codigo)).toEqual({ estado: 'agotada', saldo: 0 })
})

test('a card is good until the end of the day that is printed on it, wherever the restaurant is', async () => {
  await sql(`update locales set zona_horaria = 'America/Santiago' where id = '${restaurant}'`)
  const { codigo } = (await sell(50)).tarjeta
  // Both times are converted to the restaurant's zone before they are compared. An end reckoned in
  // the server's zone would fall at another hour in Santiago.
  expect(
    await sql(`select ends::time::text as time, ends::date = (here + interval '1 year')::date as is_last_day
      from tarjetas_regalo, lateral (select fecha_caducidad at time zone 'America/Santiago' as ends,
        now() at time zone 'America/Santiago' as here) there
      where codigo = '${codigo}' and local_id = '${restaurant}'`),
  ).toEqual([{ time: '23:59:59', is_last_day: true }])
})

test('a card that has less than the table owes pays what it has, and the rest stays owed', async () => {
  const { codigo } = (await sell(20)).tarjeta
  await order([dish('Paella', 30)])
  const bill = await read()
  // a tip goes with a whole bill only; the card gives what is registered
  const part = { p_importe: 20, p_a_cuenta: true, p_propina: -5 }
  // The card pays its full 20 and the negative tip changes nothing: 30 − 20 leaves 10. The repeat
  // with the same key gives the same result, although the card is empty by then.
  await payWith(codigo, bill, 'lost answer', part)
  expect(await payWith(codigo, bill, 'lost answer', part)).toMatchObject({ liberada: false })
  expect(await card(codigo)).toEqual({ estado: 'agotada', saldo: 0 })
  const rest = await read()
  expect(rest).toMatchObject({ pendiente: 10, pagado_en_partes: 20 })
  // Another card and a new key, but still the old bill of 30. Since only 10 are owed now, the
  // payment is refused and the new card is not used.
  await expect(payWith((await sell(50)).tarjeta.codigo, bill, undefined, part)).rejects.toThrow('ha cambiado')
  await charge(rest)
  expect(await sql(`select total::float, pagado from comandas where mesa_id = '${table}'`)).toEqual([
    { total: 30, pagado: true },
  ])
})

test('money that comes back to a card after its last day can be spent', async () => {
  await sql(`update locales set nif_fiscal = 'B12345678' where id = '${restaurant}'`)
  const { codigo } = (await sell(30)).tarjeta
  await order([dish('Paella', 30)])
  const { pago } = await payWith(codigo, await read())
  // The card expires between the payment and its refund. An expired card is normally refused, as
  // OLD is in a later test, but the 30 that came back can still be spent.
  await sql(
    `update tarjetas_regalo set fecha_caducidad = now() - interval '1 day' where codigo = '${codigo}'`,
  )
  const [{ ticket }] = await sql(`select ticket_fiscal_id as ticket from pagos where id = '${pago.id}'`)
  const manager = await staff(db, restaurant, 'Manager')
  await callFunction(db, manager, 'rpc_emitir_rectificativa', { p_ticket_original_id: ticket })
  await order([dish('Paella', 30)])
  await payWith(codigo, await read())
  expect(await card(codigo)).toEqual({ estado: 'agotada', saldo: 0 })
})

test('two tills that pay with one card at the same moment take its money once', async () => {
  const { codigo } = (await sell(30)).tarjeta
  const other = await aTable()
  await order([dish('Paella', 30)])
  await order([dish('Paella', 30)], other)
  const bills = [await read(), await read(other)]
  expect(await fulfilled(bills.map(bill => payWith(codigo, bill)))).toBe(1)
  expect(await card(codigo)).toEqual({ estado: 'agotada', saldo: 0 })
  // Either table may win, so the amounts are sorted before they are compared.
  expect([await read(), await read(other)].map(({ pendiente }) => pendiente).sort()).toEqual([0, 30])
})

test('codes for a dish and for a discount are used once, and not at all when they do nothing', async () => {
  const product = await add('productos', { nombre: 'Flan', precio_base: 4 })
  await add('tarjetas_regalo', {
    codigo: 'FLAN',
    tipo_regalo: 'plato_gratis',
    producto_nombre: 'Flan',
    producto_id: product,
  })
  // This card names a dish but no product. Its redemption fails, and the code must stay unused.
  await add('tarjetas_regalo', {
    codigo: 'GONE',
    tipo_regalo: 'plato_gratis',
    producto_nombre: 'Natillas',
  })
  await add('tarjetas_regalo', { codigo: 'TEN', tipo_descuento: 'percent', valor_descuento: '10.0' })
  await add('tarjetas_regalo', { codigo: 'SEVEN', tipo_descuento: 'fixed', valor_descuento: '7.50' })
  await add('tarjetas_regalo', { codigo: 'OLD', saldo_actual: 50, fecha_caducidad: '2020-01-01' })
  await order([dish('Paella', 45)])
  const { sesion_id } = await read()
  const use = (p_codigo: string, p_clave: string = randomUUID()) =>
    call('rpc_canjear_regalo', { p_mesa_id: table, p_sesion_id: sesion_id, p_codigo, p_clave })
  const key = randomUUID()
  // The same key again is a repeat and passes silently; a new key is a second use and is refused.
  await use('FLAN', key)
  await use('FLAN', key)
  await expect(use('FLAN')).rejects.toThrow('ya fue canjeado')
  await expect(use('GONE')).rejects.toThrow('ya no está en la carta')
  expect(await card('GONE')).toMatchObject({ estado: 'activa' })
  await expect(use('OLD')).rejects.toThrow('ha caducado')
  // A table holds one discount at a time, so SEVEN is refused while TEN applies. The refusal does
  // not use it up: the next guests redeem it, and 45 − 7.5 leaves 37.5.
  await use('TEN')
  await expect(use('SEVEN')).rejects.toThrow('ya tiene un descuento: -10%')
  const bill = await read()
  expect(bill).toMatchObject({ descuento: { texto: '-10%' }, pendiente: 40.5 })
  expect(bill.comandas[0].items).toMatchObject([{ nombre: 'Paella' }, { nombre: 'Flan (🎁 REGALO)' }])
  await charge(bill)
  await order([dish('Paella', 45)])
  const next = await read()
  await call('rpc_canjear_regalo', {
    p_mesa_id: table,
    p_sesion_id: next.sesion_id,
    p_codigo: 'SEVEN',
    p_clave: randomUUID(),
  })
  expect(await read()).toMatchObject({ descuento: { texto: '-7.5€' }, pendiente: 37.5 })
})

test('a code is good again when its table is cancelled, its dish deleted or its discount lost, also with others at the table; until somebody has paid', async () => {
  const product = await add('productos', { nombre: 'Flan', precio_base: 4 })
  await add('tarjetas_regalo', {
    codigo: 'FLAN',
    tipo_regalo: 'plato_gratis',
    producto_nombre: 'Flan',
    producto_id: product,
  })
  await add('tarjetas_regalo', { codigo: 'TEN', tipo_descuento: 'percent', valor_descuento: 10 })
  const use = async (at: string, ...codes: string[]) => {
    const { sesion_id } = await read(at)
    for (const p_codigo of codes)
      await call('rpc_canjear_regalo', {
        p_mesa_id: at,
        p_sesion_id: sesion_id,
        p_codigo,
        p_clave: randomUUID(),
      })
  }
  const states = async () => [(await card('FLAN')).estado, (await card('TEN')).estado]
  const move = async (from: string, to: string, join: boolean) =>
    call('rpc_cambiar_mesa', { p_mesa_origen: from, p_mesa_destino: to, p_juntar: join })

  await order([dish('Paella', 30)])
  await use(table, 'FLAN', 'TEN')
  const other = await aTable()
  // Moving to an empty table is no cancellation. Both codes stay used and the discount goes along:
  // 30 − 3 = 27, with the flan free.
  await move(table, other, false)
  expect(await states()).toEqual(['agotada', 'agotada'])
  const moved = await read(other)
  expect(moved).toMatchObject({ pendiente: 27 })
  await call('rpc_cancelar_mesa', {
    p_mesa_id: other,
    p_sesion_id: moved.sesion_id,
    p_comandas: `{${ordersOf(moved)}}`,
  })
  expect(await states()).toEqual(['activa', 'activa'])

  const id = await order([dish('Paella', 30)])
  await use(table, 'FLAN', 'TEN')
  // Only the flan's line, at index 1, is deleted. Its code is good again, while the discount still
  // applies and keeps its own.
  await sql(`update comandas set items = items - 1 where id = '${id}'`)
  expect(await states()).toEqual(['activa', 'agotada'])
  // it stays with the paella: those whom they join pay the whole coffee
  await order([dish('Café', 2)], other)
  // When tables are joined, the discount no longer belongs to the table but to the orders that had
  // it: 27 for the paella and 2 for the coffee. A discount on everything would give 28.8.
  await move(table, other, true)
  expect(await read(other)).toMatchObject({ total: 29, pendiente: 29, descuento: null })
  expect(await states()).toEqual(['activa', 'agotada'])
  await call('rpc_liberar_mesa', { p_mesa_id: other, p_modo: 'cancelar' })
  expect(await states()).toEqual(['activa', 'activa'])

  await order([dish('Paella', 30)], other)
  await use(other, 'FLAN', 'TEN')
  // Once the bill has been paid, both codes have been of use and stay used.
  await charge(await read(other))
  expect(await states()).toEqual(['agotada', 'agotada'])
})
