/** Several guests pay one bill with their phones: what each pays and earns, whoever is first, and when some of it is given back. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { Purchase } from '../../domain/club.ts'
import type { Farewell } from '../../domain/diners.ts'
import { sumMoney } from '../../domain/money.ts'
import { linesToPay } from '../../domain/orders/bill-lines.ts'
import { linesOfDiner, priceOfLines } from '../../domain/orders/diner-bill.ts'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import type { TableBill } from '../../domain/orders/table-bill.ts'
import {
  account,
  aDemo,
  callFunction,
  literal,
  nobody,
  sendCart,
  staff,
} from '../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../tests/support/site.ts'
import type { Caller } from '../server/database/index.ts'
import confirmTablePayment from './confirm-table-payment.ts'
import createTablePayment from './create-table-payment.ts'
import takeClubPrize from './take-club-prize.ts'

// The tests work on the service's own database and card payments, so it has to be started before
// the first beforeEach.
startService()

let restaurant: string
let table: string
let menu: string
let cashier: Caller
let ana: Guest
let luis: Guest

/**
 * One person under several keys: id is the guest at the table and marks order lines, device is the
 * phone, and member is the club account that holds points, cashback and stamps.
 */
interface Guest {
  id: string
  device: string
  nombre: string
  caller: Caller
  member: string
}

// The order counts: add writes the restaurant into every row, so it must exist first, and the
// guests need the table's token. Every test starts with a new restaurant, so payments and tickets
// of other tests do not show up in its queries.
beforeEach(async () => {
  restaurant = await aDemo(db)
  await sql(`update locales set nif_fiscal = 'B12345678' where id = '${restaurant}'`)
  await sql(`insert into config_marketing (local_id, permitir_acumulacion) values ('${restaurant}', true)`)
  cashier = await staff(db, restaurant, 'Cajero')
  const token = randomUUID()
  table = await add('mesas', { numero_mesa: '7', qr_code_data: token })
  menu = await add('menus', { nombre: 'Menú del día', precio_base: 19 })
  ana = await guest('Ana', token)
  luis = await guest('Luis', token)
})

/**
 * Column names and values are joined in the same order, with local_id put first in both lists. The
 * id comes back as text, whatever type the table gives it.
 */
async function add(to: string, row: Record<string, unknown>) {
  const [{ id }] = await sql<{ id: string }>(
    `insert into ${to} (${['local_id', ...Object.keys(row)]})
     values (${[restaurant, ...Object.values(row)].map(literal)}) returning id::text`,
  )
  return id
}

/** Somebody of the club, signed in on the own phone. */
async function guest(nombre: string, tableToken: string): Promise<Guest> {
  // The claims of a new account and the token of the table make one caller. The random address and
  // device mean that a second Ana is another person, with no points or stamps of the first.
  const caller = { ...nobody, claims: (await account(db, `${randomUUID()}@paca.test`)).claims, tableToken }
  const device = randomUUID()
  const asked = { p_device_id: device, p_nombre: nombre }
  const { id: member } = await callFunction<{ id: string }>(db, caller, 'rpc_entrar_club', asked)
  const [{ id }] = await sql<{ id: string }>(`select id::text from comensales where device_id = '${device}'`)
  return { id, device, nombre, caller, member }
}

const dish = (precio_unitario: number, more: Partial<OrderLine> = {}): OrderLine => ({
  nombre: 'Plato',
  precio_unitario,
  estado_item: 'servido',
  ...more,
})

/** A whole set menu, as one dish. */
const aMenu = () =>
  dish(19, { es_menu: true, menu_id: menu, menu_nombre: 'Menú del día', parent_menu_id: randomUUID() })

/**
 * Each line carries the guest who ordered it, which is how the bill can later tell whose dishes
 * are whose.
 */
const order = ({ id, nombre }: Guest, ...lines: OrderLine[]) =>
  add('comandas', {
    mesa_id: table,
    items: lines.map(line => ({ ...line, comensal_id: id, comensal_nombre: nombre })),
  })

const billOf = () => callFunction<TableBill>(db, cashier, 'rpc_cuenta_mesa', { p_mesa_id: table })

/** The till gives what a member has. */
async function redeem({ member }: Guest, benefit: object) {
  // The member is set on the table before the benefit is redeemed and stays there afterwards. The
  // session is read anew, as a table gets another one once its bill is settled.
  await sql(`update mesas set cliente_id = '${member}' where id = '${table}'`)
  return callFunction(db, cashier, 'rpc_canjear_club', {
    p_mesa_id: table,
    p_sesion_id: (await billOf()).sesion_id,
    p_cliente_id: member,
    p_clave: randomUUID(),
    ...benefit,
  })
}

async function giveCashback(who: Guest, p_importe: number) {
  // The balance rises by just what is then redeemed, so a test can later read from it how much has
  // come back.
  await sql(`update clientes set saldo_cashback = saldo_cashback + ${p_importe} where id = '${who.member}'`)
  await redeem(who, { p_tipo: 'cashback', p_importe })
}

const stampCard = async ({ member }: Guest, stamps: number) =>
  (
    await sql<{
      id: string
    }>(`insert into menu_loyalty_cards (customer_id, restaurant_id, menu_id, current_stamps)
      values ('${member}', '${restaurant}', '${menu}', ${stamps}) returning id::text`)
  )[0].id

/** Pays with the phone. What costs nothing needs no card. */
async function pay({ device, caller }: Guest, amount: number, what: object) {
  const asked = { id: randomUUID(), device_id: device, return_url: `${service.url}/customer-app/?token=x` }
  const { session_id } = (await createTablePayment(
    { ...asked, amount, ...what },
    caller,
    service.ground,
  )) as {
    session_id?: string
  }
  // A payment session exists only for an amount above zero. With nothing to pay the work is done
  // here, and there is no card payment to confirm.
  expect(!!session_id).toBe(amount > 0)
  if (!session_id) return
  // This pays the session at the service's card endpoint, in place of the guest. It has to come
  // before the confirmation, which is expected to find it paid.
  await fetch(`${service.url}/tarjeta/pagos/${session_id}`, { method: 'PUT' })
  expect(await confirmTablePayment({ session_id }, caller, service.ground)).toMatchObject({
    estado: 'pagado',
  })
}

/**
 * Gives the guest's open lines and their price after discounts. Both come from the bill passed in,
 * so a bill read before another payment gives old amounts.
 */
function ownPart(bill: TableBill, who: Guest) {
  const own = linesOfDiner(bill, who)
  return { own, all: priceOfLines(bill, own).amount }
}

// ---------------------------------------------------------------- what each pays

test.each([
  {
    what: 'cashback is the member’s',
    // The dishes cost 6.90 for Ana and 19 + 12.35 = 31.35 for Luis. The 5 come off hers alone:
    // 1.90.
    give: () => giveCashback(ana, 5),
    parts: [1.9, 31.35],
  },
  {
    what: 'cashback that is worth more than the own dishes leaves the rest to the others',
    // Ana's 6.90 use up part of the 10, and the other 3.10 lower Luis's 31.35 to 28.25.
    give: () => giveCashback(ana, 10),
    parts: [0, 28.25],
  },
  {
    what: 'a full card makes the own menu free',
    // The 19 of the menu go, and Luis keeps his dish of 12.35. Ana's part does not change.
    give: async () => redeem(luis, { p_tipo: 'free_menu', p_tarjeta_id: await stampCard(luis, 9) }),
    parts: [6.9, 12.35],
  },
  {
    what: 'a percentage is for all, and reckoned before the cashback',
    // Ana's 6.90 less 15% are 5.865, and less 3.33 about 2.53; with the cashback first she would
    // pay 3.03. Luis pays 26.65. Together they make 29.18, the same as the whole bill, so no cent
    // is lost in rounding.
    async give() {
      await giveCashback(ana, 3.33)
      await sql(
        `update mesas set descuento_aplicado = true, valor_descuento_actual = '-15%' where id = '${table}'`,
      )
    },
    parts: [2.53, 26.65],
  },
])('$what, whoever pays first and however', async ({ give, parts }) => {
  // Four rounds at one table: either guest first, paying all own dishes at once or line by line.
  // The parts must come out the same each time.
  for (const [first, how] of [
    [0, 'mine'],
    [1, 'mine'],
    [0, 'lines'],
    [1, 'lines'],
  ] as const) {
    await order(ana, dish(6.9))
    await order(luis, aMenu(), dish(12.35))
    await give()
    const { pendiente } = await billOf()
    expect(sumMoney(parts)).toBe(pendiente)
    const guests = first ? [luis, ana] : [ana, luis]
    const paid: number[] = []
    for (const who of guests) {
      const { own, all } = ownPart(await billOf(), who)
      paid.push(all)
      // what costs nothing is closed with the last payment
      if (!own.length) break
      if (how === 'mine') await pay(who, all, { mode: 'mine' })
      else
        for (const line of own) {
          // The bill is read again before each line, because the payment before it has changed
          // what is open and how the discounts lie on the rest.
          const bill = await billOf()
          await pay(who, priceOfLines(bill, [line]).amount, { mode: 'lines', lines: linesToPay([line]) })
        }
    }
    // The payments are noted in the order of paying, while the expected parts name Ana first. So
    // the list is turned round when Luis began.
    expect(first ? paid.toReversed() : paid).toEqual(parts)
    // The sum covers only the session of the newest payment, as earlier rounds have left payments
    // of the same restaurant behind.
    const [{ taken }] = await sql(`select sum(importe)::float as taken from pagos where mesa_sesion_id =
      (select mesa_sesion_id from pagos where local_id = '${restaurant}' order by creado_el desc limit 1)`)
    expect(taken).toBe(pendiente)
    // they sit down again
    ;[ana, luis] = [await guest('Ana', token()), await guest('Luis', token())]
  }
})

// ---------------------------------------------------------------- what each earns

const divide = (parts: number) =>
  callFunction(db, ana.caller, 'rpc_dividir_entre_comensales', { p_device_id: ana.device, p_partes: parts })

/**
 * Parts count from 1, the list from 0. A guest pays on the phone; null stands for the till, which
 * takes cash and names the table's member as the one who earns. The amount is read from the bill's
 * current division.
 */
async function payPart(who: Guest | null, part: number) {
  const { division, sesion_id } = await billOf()
  const amount = division?.partes[part - 1].importe ?? 0
  if (who) return pay(who, amount, { mode: 'part', division: division?.id, part })
  const [{ member }] = await sql(`select cliente_id::text as member from mesas where id = '${table}'`)
  await callFunction(db, cashier, 'rpc_cobrar_parte', {
    ...{
      p_mesa_id: table,
      p_sesion_id: sesion_id,
      p_division: division?.id,
      p_parte: part,
      p_importe: amount,
    },
    ...{ p_metodo_pago: 'Efectivo', p_idempotency_key: randomUUID(), p_socio_id: member },
  })
}

/**
 * Always Ana first, then Luis. A member without a card counts as 0, so a missing card and an empty
 * one look alike.
 */
const stamps = async () => {
  const cards = await sql<{ customer: string; stamps: number }>(
    `select customer_id::text as customer, current_stamps as stamps from menu_loyalty_cards where restaurant_id = '${restaurant}'`,
  )
  return [ana, luis].map(({ member }) => cards.find(({ customer }) => customer === member)?.stamps ?? 0)
}

const farewellOf = ({ device, caller }: Guest, p_sesion_id: string | null) =>
  callFunction<Farewell>(db, caller, 'rpc_despedida', { p_sesion_id, p_device_id: device })

test.each([
  {
    what: 'on phones each has a share, and the last one the rest',
    payers: ['ana', 'luis'],
    menus: 3,
    have: [1, 2],
  },
  { what: 'one menu is the last one’s', payers: ['luis', 'ana'], menus: 1, have: [1, 0] },
  { what: 'at the till the table’s member has all', payers: ['till', 'till'], menus: 3, have: [3, 0] },
  {
    what: 'a phone has its own share of what the till takes',
    payers: ['luis', 'till', 'till'],
    menus: 6,
    have: [4, 2],
  },
])('stamps of a divided bill: $what', async ({ payers, menus, have }) => {
  // Ana orders all the menus, so the stamps that Luis gets can only come from his paying. With 3
  // menus and two payers, half is 1.5: the first gets 1 and the last the other 2. With 6 menus in
  // three parts Luis gets 2 for his, and Ana, as the table's member, the 4 of the till.
  await order(ana, ...Array.from({ length: menus }, aMenu))
  await sql(`update mesas set cliente_id = '${ana.member}' where id = '${table}'`)
  await divide(payers.length)
  for (const [place, payer] of payers.entries())
    await payPart({ ana, luis, till: null }[payer] ?? null, place + 1)
  expect(await stamps()).toEqual(have)
  // With all tickets given back, no stamp of the divided bill may be left, however it was shared
  // out.
  for (const ticket of await tickets()) await giveBack(ticket)
  expect(await stamps()).toEqual([0, 0])
})

test('who has paid a part hears of the points once the others have paid theirs', async () => {
  const prize = { nombre: 'Flan', precio_base: 4, es_premio: true }
  await add('productos', { ...prize, puntos_coste: 150 })
  // This prize is cheaper but not active. The farewell must therefore name 150 as the points from
  // which there is a prize, not 50.
  await add('productos', { ...prize, puntos_coste: 50, activo: false })
  await order(ana, aMenu(), aMenu())
  await divide(2)
  // The session is kept from before the payments, since the farewell is asked for again after the
  // last one has settled the bill.
  const { sesion_id } = await billOf()
  await payPart(ana, 1)
  // With one of two parts paid nothing is earned yet, only announced. Once both are paid, each
  // guest's 19 of the 38 bring 190 points and 0.95 cashback.
  expect(await farewellOf(ana, sesion_id)).toMatchObject({ estado: null, ganado: null, por_ganar: true })
  await payPart(luis, 2)
  for (const who of [ana, luis])
    expect(await farewellOf(who, sesion_id)).toMatchObject({
      ...{ estado: 'pagada', por_ganar: false },
      ganado: { puntos: 190, cashback: 0.95, total_puntos: 190, premio_desde: 150 },
    })
})

test('members who pay apart find the own payment among their purchases, and a whole bill is that of who has paid it', async () => {
  const bought = async ({ caller }: Guest) => {
    // The same account without the token of the table, as somebody looks at the purchases from
    // home.
    const atHome = { role: 'account', claims: caller.claims } as const
    const { compras } = await callFunction<{ compras: Purchase[] }>(db, atHome, 'rpc_mis_compras', {
      p_local_id: restaurant,
    })
    return compras.map(({ total, items }) => [total, ...items.map(({ nombre }) => nombre)])
  }
  await order(ana, dish(10, { nombre: 'Paella' }))
  await order(luis, dish(20, { nombre: 'Lubina' }))
  await pay(ana, 10, { mode: 'mine' })
  // Luis pays all that is left, which is only his own dish, so Ana's Paella must not turn up among
  // his purchases.
  await pay(luis, 20, { mode: 'all' })
  expect([await bought(ana), await bought(luis)]).toEqual([[[10, 'Paella']], [[20, 'Lubina']]])
  // The first ticket is Ana's. Her purchase disappears, while that of Luis stays.
  await giveBack((await tickets())[0])
  expect([await bought(ana), await bought(luis)]).toEqual([[], [[20, 'Lubina']]])
  const eva = await guest('Eva', token())
  await order(eva, dish(6, { nombre: 'Flan' }))
  await pay(eva, 6, { mode: 'all' })
  expect(await bought(eva)).toEqual([[6, 'Flan']])
})

// ---------------------------------------------------------------- what is given back

const giveBack = (ticket: string) =>
  callFunction(db, cashier, 'rpc_emitir_rectificativa', { p_ticket_original_id: ticket })

/**
 * A function, because beforeEach gives Ana a new caller for each test. The token belongs to the
 * table, so any guest can sit down with it.
 */
const token = () => ana.caller.tableToken as string

/** Newest last. */
const tickets = async () =>
  (
    await sql<{ id: string }>(
      `select ticket_fiscal_id::text as id from pagos where local_id = '${restaurant}' order by creado_el`,
    )
  ).map(({ id }) => id)

test.each([
  { where: 'waits for another day', isKept: false },
  { where: 'lies in the cart', isKept: false },
  { where: 'is in the kitchen', isKept: true },
])('a prize that $where, when the meal that paid for it is given back', async ({ where, isKept }) => {
  const flan = await add('productos', { nombre: 'Flan', precio_base: 4, es_premio: true, puntos_coste: 150 })
  await order(ana, dish(10))
  // Luis does not pay, so the bill is still open when Ana takes her prize and when her payment is
  // given back.
  await order(luis, dish(5))
  await order(ana, dish(10))
  await pay(ana, 20, { mode: 'mine' })
  const row = randomUUID()
  await takeClubPrize({ id: row, device_id: ana.device, producto_id: flan }, ana.caller, service.ground)
  const takeOut = { p_device_id: ana.device, p_id: row, p_cantidad: 0 }
  // A quantity of 0 takes the prize out of the cart, which leaves it waiting for another day.
  // Without this step it lies in the cart, and the next line can send it to the kitchen.
  if (where.startsWith('waits')) await callFunction(db, ana.caller, 'rpc_cantidad_en_carrito', takeOut)
  if (isKept) await sendCart(db, table, ana.caller)
  const [ticket] = await tickets()
  await giveBack(ticket)
  await expect(giveBack(ticket)).rejects.toThrow('ya está rectificado')
  const state = () =>
    sql(`select puntos, (select count(*)::int from recompensas_clientes where cliente_id = c.id) as prizes,
        (select count(*)::int from carrito_compartido where mesa_id = '${table}') as in_cart
      from clientes c where id = '${ana.member}'`)
  // Ana's 20 brought 200 points and the prize took 150, which leaves 50. Giving the meal back
  // undoes a prize not yet ordered: 50 + 150 - 200 = 0. One in the kitchen stays with her, and the
  // points stop at 0 instead of falling to -150.
  expect(await state()).toEqual([{ puntos: 0, prizes: isKept ? 1 : 0, in_cart: 0 }])
  // it was not paid for: whoever sends it back does not get it for another day
  await sql(`update comandas set estado = 'cancelada' where mesa_id = '${table}' and not pagado`)
  expect(
    await sql(
      `select estado from recompensas_clientes where cliente_id = '${ana.member}' and estado = 'Pendiente'`,
    ),
  ).toEqual([])
})

test('a prize is undone by as much as is given back, part by part: its member keeps what others have paid for', async () => {
  const flan = await add('productos', { nombre: 'Flan', precio_base: 4, es_premio: true, puntos_coste: 150 })
  await order(ana, dish(10), dish(10))
  await order(luis, dish(5))
  // The lines are taken from the bill once, before the first payment, so that each gets a payment
  // and a ticket of its own.
  for (const line of linesOfDiner(await billOf(), ana))
    await pay(ana, 10, { mode: 'lines', lines: linesToPay([line]) })
  await takeClubPrize(
    { id: randomUUID(), device_id: ana.device, producto_id: flan },
    ana.caller,
    service.ground,
  )
  const points = async () => (await sql(`select puntos from clientes where id = '${ana.member}'`))[0].puntos
  const left = [await points()]
  for (const ticket of await tickets()) {
    await giveBack(ticket)
    left.push(await points())
  }
  // Two payments of 10 bring 200 points, and the prize leaves 50. The first refund takes 100
  // points but also returns the prize's 150, which makes 100. The second takes the last 100. The
  // unpaid 5 of Luis play no part.
  expect(left).toEqual([50, 100, 0])
})

// On dishes of 20 and 10, ten percent leaves 18 and 9. A fixed 6 is spread by price, 4 and 2, and
// leaves 16 and 8.
test.each([
  { code: 'percent', value: 10, own: 18, rest: 9 },
  { code: 'fixed', value: 6, own: 16, rest: 8 },
])(
  'a $code code is good again when no payment is left that was less for it',
  async ({ code, value, own, rest }) => {
    const card = await add('tarjetas_regalo', {
      codigo: 'MENOS',
      tipo_descuento: code,
      valor_descuento: value,
    })
    const isGood = async () =>
      (await sql(`select estado = 'activa' as good from tarjetas_regalo where id = '${card}'`))[0].good
    const redeemCode = async () =>
      callFunction(db, cashier, 'rpc_canjear_regalo', {
        ...{ p_mesa_id: table, p_sesion_id: (await billOf()).sesion_id },
        ...{ p_codigo: 'MENOS', p_clave: randomUUID() },
      })
    await order(ana, dish(20))
    await order(luis, dish(10))
    await redeemCode()
    const bill = await billOf()
    const { pendiente } = bill
    expect([ana, luis].map(who => ownPart(bill, who).all)).toEqual([own, rest])
    await pay(ana, own, { mode: 'mine' })
    expect((await billOf()).pendiente).toBe(rest)
    // while the others are there it is owed again, with its discount
    await giveBack((await tickets())[0])
    expect((await billOf()).pendiente).toBe(pendiente)
    // The code is still in use on the open bill, so it must not work elsewhere until the table is
    // cancelled.
    expect(await isGood()).toBe(false)
    await callFunction(db, cashier, 'rpc_liberar_mesa', { p_mesa_id: table, p_modo: 'cancelar' })
    expect(await isGood()).toBe(true)

    // and after they have left
    ;[ana, luis] = [await guest('Ana', token()), await guest('Luis', token())]
    await order(ana, dish(20))
    await order(luis, dish(10))
    await redeemCode()
    await pay(ana, own, { mode: 'mine' })
    await pay(luis, rest, { mode: 'all' })
    // The list goes back to the first half of the test, so its oldest ticket, already given back,
    // is passed over.
    const [, first, last] = await tickets()
    await giveBack(last)
    // Ana's payment was also less for the code, so it stays used until her ticket is given back
    // too.
    expect(await isGood()).toBe(false)
    await giveBack(first)
    expect(await isGood()).toBe(true)
  },
)

test('cashback whose payment is given back is on the bill again; what was not used goes back to its member alone', async () => {
  await order(ana, dish(3, { estado_item: 'en_cocina' }))
  await order(luis, dish(20, { estado_item: 'en_cocina' }))
  await giveCashback(ana, 5)
  await sql(
    `update mesas set descuento_aplicado = true, valor_descuento_actual = '-2€' where id = '${table}'`,
  )
  // The 23 less 2 are 21, split into 2.74 for Ana and 18.26 for Luis. Her cashback covers her
  // 2.74, and the other 2.26 bring Luis down to 16, which is all that is due.
  const bill = await billOf()
  const due = bill.pendiente
  await pay(luis, ownPart(bill, luis).all, { mode: 'mine' })
  await giveBack((await tickets())[0])
  const again = await billOf()
  expect(again.pendiente).toBe(due)
  expect(sumMoney([ana, luis].map(who => ownPart(again, who).all))).toBe(due)
  await pay(luis, ownPart(again, luis).all, { mode: 'mine' })
  await callFunction(db, cashier, 'rpc_liberar_mesa', { p_mesa_id: table, p_modo: 'cancelar' })
  const [{ cashback }] = await sql(
    `select saldo_cashback::float as cashback from clientes where id = '${ana.member}'`,
  )
  // Of the 5, Luis's second payment has used 2.26. Cancelling the table gives Ana the 2.74 that
  // had covered her unpaid dish, and not the whole 5.
  expect(cashback).toBe(2.74)
})

test('who gets the own payment back has the cashback again that was in it, once, while the others’ sale stays', async () => {
  await order(ana, dish(6.9))
  await order(luis, dish(12))
  await giveCashback(ana, 5)
  await pay(ana, 1.9, { mode: 'mine' })
  await pay(luis, 12, { mode: 'mine' })
  const left = []
  for (const ticket of await tickets()) {
    await giveBack(ticket)
    const [now] =
      await sql(`select saldo_cashback::float as cashback, (select coalesce(sum(total), 0)::float from comandas
        where local_id = c.local_id and pagado) as sold from clientes c where id = '${ana.member}'`)
    left.push(now)
  }
  // Ana's ticket is the older one: giving it back returns the 5 that had covered her dish, while
  // the 12 of Luis stay sold. His refund then clears the sale and must not pay her the cashback a
  // second time.
  expect(left).toEqual([
    { cashback: 5, sold: 12 },
    { cashback: 5, sold: 0 },
  ])
})
