/** Thirty tables whose guests all take out their phones at the end of the evening, while a waiter charges some in cash. */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { billLines, linesToPay } from '../../../domain/orders/bill-lines.ts'
import { linesOfDiner, priceOfLines } from '../../../domain/orders/diner-bill.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { aDemo, callFunction, nobody, staff } from '../../../tests/support/callers.ts'
import { db, service, startService } from '../../../tests/support/site.ts'
import confirmTablePayment from '../../functions/confirm-table-payment.ts'
import createTablePayment from '../../functions/create-table-payment.ts'
import { type Jobs, startJobs } from '../../jobs/index.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

/** Another process on the same database. */
let neighbour: Jobs

beforeAll(async () => {
  neighbour = startJobs(service.ground)
})
afterAll(async () => {
  await neighbour.close()
})

interface Phone {
  atTable: Caller
  device: string
  comensal: { id: string; nombre: string }
}

/**
 * Filled by pay with each session it got opened, and read at the end to compare the cards' side
 * with the database. Refused payments leave nothing here.
 */
const sessions: string[] = []
const cardPage = async (session: string, method = 'GET') =>
  (await fetch(`${service.url}/tarjeta/pagos/${session}`, { method })).json()

/** What this guest would like to pay of the bill as the phone shows it. */
function wish(bill: TableBill, { comensal }: Phone, how: number) {
  // The three ways overlap: the whole rest, the guest's own dishes, or the first two unpaid lines.
  // Phones of one table therefore compete for the same dishes.
  if (how === 0) return { mode: 'all', amount: bill.pendiente }
  const mine = linesOfDiner(bill, comensal)
  if (how === 1) return { mode: 'mine', amount: priceOfLines(bill, mine).amount }
  const picked = billLines(bill.comandas)
    .filter(line => !line.paid)
    .slice(0, 2)
  return { mode: 'lines', lines: linesToPay(picked), amount: priceOfLines(bill, picked).amount }
}

/** Refused when somebody else was faster. Every answer is lost once. */
async function pay(phone: Phone, mesa: string, how: number) {
  // The amounts come from the bill as read here. Another payment can get in before
  // createTablePayment runs, and then they are out of date.
  const bill = await callFunction<TableBill>(db, phone.atTable, 'rpc_cuenta_mesa', { p_mesa_id: mesa })
  // Both sends carry this one id, so the second is a repetition of the same payment and not
  // another one.
  const asked = {
    id: randomUUID(),
    device_id: phone.device,
    return_url: `${service.url}/customer-app/`,
    ...wish(bill, phone, how),
  }
  const send = () =>
    createTablePayment(asked, phone.atTable, service.ground) as Promise<{ session_id: string }>
  // allSettled lets either send fail without ending the test. The first that succeeded gives the
  // session, and if both were refused this guest pays nothing by phone.
  const answers = await Promise.allSettled([send(), send()])
  const opened = answers.find(answer => answer.status === 'fulfilled')?.value.session_id
  if (!opened) return
  sessions.push(opened)
  // The card page is done with before anybody confirms. Phones 0 and 1 then confirm twice at once,
  // while phone 2 leaves its payment to the jobs.
  await cardPage(opened, 'PUT')
  // one phone in three never comes back
  if (how < 2)
    await Promise.all([1, 2].map(() => confirmTablePayment({ session_id: opened }, nobody, service.ground)))
}

async function payInCash(waiter: Caller, mesa: string) {
  const bill = await callFunction<TableBill>(db, waiter, 'rpc_cuenta_mesa', { p_mesa_id: mesa })
  if (!bill.comandas.length) return
  // Sends back the sitting, the orders and the amount just read, the orders as a Postgres array
  // literal such as {a,b}. A refusal is swallowed because phones may pay in between; the second
  // round in the test reads the bill again and charges what is left.
  await callFunction(db, waiter, 'rpc_cobrar_mesa', {
    p_mesa_id: mesa,
    p_sesion_id: bill.sesion_id,
    p_comandas: `{${bill.comandas.map(({ id }) => id)}}`,
    p_importe: bill.pendiente,
    p_metodo_pago: 'Efectivo',
    p_idempotency_key: randomUUID(),
  }).catch(() => {})
}

test('payments, tickets, sales and what the cards have paid are the same to the cent', async () => {
  const restaurant = await aDemo(db)
  const all = <Row>(sql: string) =>
    db.withAllRights(query => query<Row>(sql.replaceAll('$here', `'${restaurant}'::uuid`)))
  await all(`update locales set nif_fiscal = 'B12345678' where id = $here`)
  await all('insert into apertura_caja (local_id, fondo_caja) values ($here, 150)')
  const waiter = await staff(db, restaurant, 'Camarero')
  const tables = await all<{ id: string; token: string }>(
    `insert into mesas (local_id, numero_mesa, qr_code_data) select $here, n, gen_random_uuid() from generate_series(1, 30) n
     returning id::text, qr_code_data as token`,
  )
  const seated = await Promise.all(
    tables.map(async ({ id, token }, place) => {
      const phones: Phone[] = []
      for (const nombre of ['Ana', 'Luis', 'Eva']) {
        const atTable = { ...nobody, tableToken: token }
        const device = randomUUID()
        const given = { p_nombre: nombre, p_device_id: device }
        const comensal = { id: await callFunction<string>(db, atTable, 'rpc_unirse_mesa', given), nombre }
        const mine = { comensal_id: comensal.id, comensal_nombre: nombre }
        // The rice costs from 11.35 to 17.35, depending on the table. At the first one a guest has
        // 11.35 + 2 × 2.15 = 15.65, three have 46.95, and 10% off leaves 42.255, so the sums only
        // agree if fractions of a cent are settled alike.
        const lines = [
          { nombre: 'Arroz', precio_unitario: 11.35 + (place % 7), ...mine },
          { nombre: 'Caña', cantidad: 2, precio_unitario: 2.15, ...mine },
        ]
        await all(
          `insert into comandas (local_id, mesa_id, items) values ($here, '${id}', '${JSON.stringify(lines)}')`,
        )
        phones.push({ atTable, device, comensal })
      }
      const discount = ['-10%', '-5€', null][place % 3]
      if (discount)
        await all(
          `update mesas set descuento_aplicado = true, valor_descuento_actual = '${discount}' where id = '${id}'`,
        )
      return { id, phones }
    }),
  )

  // Ninety phones pay at once, and at every fifth table, six in number, the waiter charges at the
  // same moment.
  await Promise.all(
    seated.flatMap(({ id, phones }, place) => [
      ...phones.map((phone, how) => pay(phone, id, how)),
      ...(place % 5 ? [] : [payInCash(waiter, id)]),
    ]),
  )
  // Waits until no payment is pending or still to be returned, since either could change the sums.
  // Only then does the waiter charge the rest in cash.
  const undecided = `select count(*)::int as count from pending_table_payments where estado in ('pendiente', 'por_devolver')`
  await expect.poll(() => all(undecided), { timeout: 30_000, interval: 500 }).toEqual([{ count: 0 }])
  await Promise.all(seated.map(({ id }) => payInCash(waiter, id)))
  // who has paid by phone stays until the dishes are served, or an hour is over
  await all(`update mesa_sesiones set pagada_el = now() - interval '2 hours' where pagada_el is not null`)
  // One call for each of the thirty tables, which the check below wants free.
  await all('select private.free_paid_table($here) from generate_series(1, 30)')

  const cards = await Promise.all(sessions.map(session => cardPage(session)))
  const kept = cards.filter(({ state, returned }) => state === 'paid' && !returned)
  const returned = cards.filter(({ returned }) => returned)
  // Each amount is rounded to whole cents before adding, as 4.35 * 100 comes out slightly under
  // 435 in floating point.
  const cents = (amounts: { amount: number }[]) =>
    amounts.reduce((sum, { amount }) => sum + Math.round(amount * 100), 0)
  const [sums] = await all<Record<string, number>>(
    `select (select sum(importe * 100)::int from pagos where local_id = $here and metodo_pago = 'Tarjeta (QR)') as cards,
      (select sum(importe * 100)::int from pending_table_payments where local_id = $here and estado = 'devuelto') as returned,
      (select sum(importe * 100)::int from pagos where local_id = $here) as payments,
      (select sum(total * 100)::int from tickets_fiscales where local_id = $here) as tickets,
      (select sum(total * 100)::int from comandas where local_id = $here and pagado) as sales,
      (select count(*)::int from mesas where local_id = $here and estado = 'libre') as free`,
  )
  // Without a minimum the comparisons could also pass if nearly every card payment had been
  // refused.
  expect(kept.length).toBeGreaterThan(20)
  expect(sums).toMatchObject({ cards: cents(kept), tickets: sums.payments, sales: sums.payments, free: 30 })
  // In SQL a sum over no rows is null, which counts as 0 here when nothing was returned.
  expect(sums.returned ?? 0).toBe(cents(returned))
}, 90_000)
