/** A card on the trial terminal, whose guest is played here. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { aDemo, aRestaurant, staff } from '../../tests/support/callers.ts'
import { db, service, startService } from '../../tests/support/site.ts'
import type { TrialOrder } from '../outside/card-terminal-trial.ts'
import type { Caller } from '../server/database/index.ts'
import myposPayment from './mypos-payment.ts'

startService()

/**
 * These three are set anew before each test, and the helpers below read them at the moment of the
 * call.
 */
let restaurant: string
let table: string
let cashier: Caller

// The order of the steps matters: the cashier and the card settings need the restaurant, and the
// first order needs the table. Each test so begins with one occupied table that owes 30.
beforeEach(async () => {
  restaurant = await aDemo(db)
  cashier = await staff(db, restaurant, 'Cajero')
  await set({ mypos_enabled: true, mypos_tid: '80', mypos_wallet: '40', mypos_api_user: 'paca' })
  table = (
    await all<{ id: string }>('insert into mesas (local_id) values ($1::text::uuid) returning id::text')
  )[0].id
  await order(30)
})

/**
 * PostgreSQL refuses a value for which the statement has no placeholder, so the restaurant is
 * passed only where $1 is written.
 */
const all = <Row = Record<string, unknown>>(sql: string) =>
  db.withAllRights(query => query<Row>(sql, sql.includes('$1') ? [restaurant] : []))

/**
 * This replaces the whole printer configuration and merges nothing: whatever a call leaves out is
 * gone, which the tests without a complete terminal rely on.
 */
const set = (card: object) =>
  all(
    `update locales set config_impresoras = '${JSON.stringify({ integraciones: card })}' where id = $1::text::uuid`,
  )

/**
 * Each call adds another order to the same table, so 30 and then 5 make a bill of 35.
 */
const order = (price: number) =>
  all(`insert into comandas (local_id, mesa_id, items)
    values ($1::text::uuid, '${table}', '[{"nombre": "Paella", "precio_unitario": ${price}}]')`)

/**
 * This is the shape after a purchase. Noting something by hand answers with success alone, and the
 * other fields are then undefined.
 */
interface Answer {
  success: boolean
  pending: boolean
  refund: boolean
  error: string | null
  registered: { pago: { id: string; importe: number; tipo_pago: string }; liberada: boolean } | null
}

const ask = (asked: object, caller = cashier) =>
  myposPayment(asked, caller, service.ground) as Promise<Answer>

/** The whole bill as it stands now. */
async function wholeBill(more: object = {}) {
  // The session, the orders and the amount come from the database, so a bill that was read earlier
  // can be sent again after the table has changed.
  const [bill] = await all<{ seating: string; orders: string[]; due: number }>(
    `select sesion_actual_id::text as seating, (private.bill_of(m)).due::float as due,
       to_jsonb((private.bill_of(m)).orders) as orders from mesas m where id = '${table}'`,
  )
  const payment = {
    p_mesa_id: table,
    p_sesion_id: bill.seating,
    p_comandas: bill.orders,
    p_importe: bill.due,
    p_metodo_pago: 'myPOS',
    ...more,
  }
  // The id stands for one charge. Sending the same object twice asks about the same card, while
  // another call of wholeBill tries a new one.
  return { action: 'purchase', id: randomUUID(), payment }
}

async function payInCash() {
  const { payment } = await wholeBill({ p_metodo_pago: 'Efectivo' })
  await all(`select private.charge_as_wanted('${JSON.stringify(payment)}')`)
}

/**
 * A function, because the address of the service is read when it is needed and not while the
 * module loads.
 */
const address = () => `${service.url}/datafono/cobros`

/**
 * Gives back the poll itself, so that the caller names the amounts to wait for. Decided charges
 * are left out.
 */
const onTerminal = () =>
  expect.poll(async () => {
    const orders: TrialOrder[] = await (await fetch(address())).json()
    return orders.filter(({ state }) => state === 'waiting').map(({ amount }) => amount)
  })

/**
 * Decides the first waiting charge. Tests wait with onTerminal before this, since without a
 * waiting charge there is no reference to answer.
 */
async function guest(approved: boolean) {
  const orders: TrialOrder[] = await (await fetch(address())).json()
  const waiting = orders.find(({ state }) => state === 'waiting')
  await fetch(`${address()}/${waiting?.reference}`, {
    method: 'PUT',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ approved }),
  })
}

/**
 * The states of the charges stand in the order in which they were made, as in "registrado,
 * devuelto", and are null when there was none. The paid sum covers cards and cash.
 */
const standing = async () =>
  (
    await all<{ cards: string; paid: number; table: string }>(
      `select (select string_agg(estado, ', ' order by creado_el) from cobros_datafono where mesa_id = m.id) as cards,
         (select coalesce(sum(importe), 0)::float from pagos where mesa_id = m.id) as paid, estado as table
       from mesas m where local_id = $1::text::uuid`,
    )
  )[0]

test('the terminal charges in the currency of the restaurant', async () => {
  await all(`update locales set config_fiscal = '{"moneda": "COP"}' where id = $1::text::uuid`)
  // Not awaited yet: the call stays open until the guest decides, and the guest is played further
  // down.
  const answer = ask(await wholeBill())
  await onTerminal().toEqual([30])
  const orders: TrialOrder[] = await (await fetch(address())).json()
  expect(orders[0]).toMatchObject({ amount: 30, currency: 'COP' })
  await guest(true)
  await answer
})

test('an approved card pays the table, once however often it is asked for', async () => {
  const asked = await wholeBill({ p_propina: 2 })
  // Both calls carry the same id, so the terminal shows 32 once: 30 for the bill and 2 as a tip.
  // Only the 30 count as payment of the table.
  const answers = [ask(asked), ask(asked)]
  await onTerminal().toEqual([32])
  await guest(true)
  expect(await Promise.all(answers)).toMatchObject([
    { success: true, registered: { pago: { importe: 30 }, liberada: true } },
    { success: true },
  ])
  // The approval is noted a second time and the till asks again, yet the paid sum stays at 30.
  await all(`select private.card_approved('${asked.id}', '1', '1')`)
  expect(await ask(asked)).toMatchObject({ success: true })
  expect(await standing()).toEqual({ cards: 'registrado', paid: 30, table: 'libre' })
})

test('after a declined card another one may pay', async () => {
  const declined = ask(await wholeBill())
  await onTerminal().toEqual([30])
  await guest(false)
  expect(await declined).toMatchObject({ success: false, pending: false, error: 'Tarjeta denegada' })
  expect(await standing()).toEqual({ cards: 'rechazado', paid: 0, table: 'ocupada' })

  // A new id makes it a new charge. The declined one no longer blocks the table, which still owes
  // its 30.
  const approved = ask(await wholeBill())
  await onTerminal().toEqual([30])
  await guest(true)
  expect(await approved).toMatchObject({ success: true })
})

test('while a card is undecided no second one is charged; approved later, it pays without the till', async () => {
  const asked = await wholeBill()
  // No guest acts here, so the call gives up waiting and answers that the charge is pending. That
  // wait is why this test has a longer time limit.
  expect(await ask(asked)).toMatchObject({ success: false, pending: true })
  await expect(ask(await wholeBill())).rejects.toThrow('El datáfono está cobrando esta mesa')
  await expect(payInCash()).rejects.toThrow('El datáfono está cobrando esta mesa')
  // what is on the terminal stays there, though the office switches terminals off
  await set({ mypos_enabled: false })
  await ask({ action: 'discard', id: asked.id })
  // The charge exists already, so the handler lets the question through although terminals are
  // switched off. Once discarded, it is neither paid nor pending.
  expect(await ask(asked)).toMatchObject({ success: false, pending: false })
  await guest(true)
  // No till is asking at this point, so the service has to learn of the approval by itself.
  await expect.poll(standing, { timeout: 5000 }).toEqual({ cards: 'registrado', paid: 30, table: 'libre' })
}, 30_000)

test('what a card pays late comes off the bill; what nobody owes any more is to be returned', async () => {
  const late = ask(await wholeBill())
  await onTerminal().toEqual([30])
  // The bill grows to 35 while the card is charged 30. The card pays its 30, the table stays
  // occupied and 5 are left.
  await order(5)
  await guest(true)
  expect(await late).toMatchObject({ success: true, registered: { liberada: false } })
  expect((await wholeBill()).payment.p_importe).toBe(5)

  const tooLate = ask(await wholeBill())
  await onTerminal().toEqual([5])
  const [{ id }] = await all<{ id: string }>(
    `select id::text from cobros_datafono where estado = 'pendiente'`,
  )
  // The till gives this charge up while the terminal still shows it, so the 5 can be paid in cash.
  // When the guest then approves the card, nothing is owed and the money is marked for return.
  await ask({ action: 'discard', id })
  expect(await tooLate).toMatchObject({ success: false, pending: false, error: 'Anulado en el datáfono' })
  await payInCash()
  await guest(true)
  await expect
    .poll(standing, { timeout: 5000 })
    .toEqual({ cards: 'registrado, por_devolver', paid: 35, table: 'libre' })
  // A cashier of another restaurant does not see the charge, so for them it does not exist.
  await expect(
    ask({ action: 'returned', id }, await staff(db, await aRestaurant(db), 'Cajero')),
  ).rejects.toThrow('No hay ningún cobro')
  await ask({ action: 'returned', id })
  expect(await standing()).toMatchObject({ cards: 'registrado, devuelto' })
})

test('no card is charged for a bill that is another by now, by others than cashiers, or without a terminal', async () => {
  const asked = await wholeBill()
  await order(5)
  // The bill that was sent says 30 and the table owes 35 by now.
  await expect(ask(asked)).rejects.toThrow('La cuenta de la mesa ha cambiado')
  const now = await wholeBill()
  await expect(ask(now, await staff(db, restaurant, 'Camarero'))).rejects.toThrow('No tienes permiso')
  await expect(ask(now, await staff(db, await aRestaurant(db), 'Cajero'))).rejects.toThrow(
    'No tienes permiso',
  )
  // The wallet and the user are missing now, because set replaces what was there before.
  await set({ mypos_enabled: true, mypos_tid: '80' })
  await expect(ask(now)).rejects.toThrow('Terminal no configurado')
  // nobody pays a real restaurant at the trial terminal
  await set({ mypos_enabled: true, mypos_tid: '80', mypos_wallet: '40', mypos_api_user: 'paca' })
  await all('update locales set es_demo = false where id = $1::text::uuid')
  await expect(ask(now)).rejects.toThrow('Terminal no configurado')
  // None of the refused calls has left a charge on the terminal.
  await onTerminal().toEqual([])
  expect(await standing()).toEqual({ cards: null, paid: 0, table: 'ocupada' })
})
