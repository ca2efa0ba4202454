/** The card provider as it answers over HTTP: its answers get lost, it tells twice, and it refuses to give money back. */
import { randomUUID } from 'node:crypto'
import Stripe from 'stripe'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { account, aRestaurant, callFunction, nobody } from '../../tests/support/callers.ts'
import { type CardProvider, openCardProvider } from '../../tests/support/card-provider.ts'
import { mails } from '../../tests/support/mail.ts'
import { testService } from '../../tests/support/service.ts'
import confirmTablePayment from '../functions/confirm-table-payment.ts'
import createTablePayment from '../functions/create-table-payment.ts'
import type { Database } from '../server/database/index.ts'
import type { Service } from '../server/server.ts'
import { readSettings } from '../server/settings.ts'
import { siteOfGuest } from './card-payments.ts'

let service: Service
let db: Database
let provider: CardProvider
let restaurant: string

beforeAll(async () => {
  // The provider comes first, because the service needs its address in the settings.
  provider = await openCardProvider()
  service = await testService({ settings: { STRIPE_URL: provider.url } })
  db = service.ground.db
})
afterAll(async () => {
  // When the start failed, either may be undefined; the question marks keep that from adding a
  // second error.
  await service?.close()
  provider?.close()
})

const all = <Row = Record<string, unknown>>(sql: string) => db.withAllRights(query => query<Row>(sql))
/**
 * Writes the whole column instead of merging into it, so each call names everything that the
 * restaurant is to have.
 */
const set = (integraciones: object) =>
  all(
    `update locales set config_impresoras = '${JSON.stringify({ integraciones })}' where id = '${restaurant}'`,
  )

beforeEach(async () => {
  // Changes the object in place, and the splice below empties the list in place too, so the
  // provider goes on with the same ones.
  Object.assign(provider.behaviour, {
    losesAnswer: false,
    refusesRefunds: false,
    keys: ['sk_test_1'],
    inactive: [],
  })
  provider.opened.splice(0)
  restaurant = await aRestaurant(db)
  await set({ stripe_enabled: true, stripe_key: 'sk_test_1', stripe_webhook_secret: 'whsec_1' })
})

/** A table with a bill, and how its only guest begins to pay it. */
async function tableOwing(price: number) {
  // The guest is known by the token, which is also stored as the table's qr_code_data; without the
  // same value in both, they would not belong together.
  const atTable = { ...nobody, tableToken: randomUUID(), host: 'casa.test' }
  const device_id = randomUUID()
  const [{ id }] = await all<{ id: string }>(
    `insert into mesas (local_id, numero_mesa, qr_code_data) values ('${restaurant}', '7', '${atTable.tableToken}')
     returning id::text`,
  )
  // The same device joins the table here and asks for the payment below.
  await callFunction(db, atTable, 'rpc_unirse_mesa', { p_nombre: 'Ana', p_device_id: device_id })
  await all(`insert into comandas (local_id, mesa_id, items)
    values ('${restaurant}', '${id}', '[{"nombre": "Paella", "precio_unitario": ${price}}]')`)
  // Made once for each table, so that every call of open sends the same id and counts as a
  // repetition, not as another payment.
  const asked = {
    id: randomUUID(),
    device_id,
    mode: 'all',
    amount: price,
    return_url: 'http://casa.test/app/?token=1',
  }
  const open = () =>
    createTablePayment(asked, atTable, service.ground) as Promise<{ url: string; session_id: string }>
  return { id, open }
}

/**
 * Confirms as nobody: the checkout's name is all that the caller brings.
 */
const confirm = (session_id: string) => confirmTablePayment({ session_id }, nobody, service.ground)

const notice = (id: string, secret: string, type = 'checkout.session.completed') => {
  // Signed and sent as the same string. The signature covers the exact text, so making the JSON a
  // second time for the body could break it.
  const payload = JSON.stringify({ object: 'event', type, data: { object: { id } } })
  return fetch(`${service.url}/functions/stripe/${restaurant}`, {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      'stripe-signature': Stripe.webhooks.generateTestHeaderString({ payload, secret }),
    },
    body: payload,
  })
}

// The guest's own address is kept only when DEMO is 1 and its host is the one that the page was
// opened under. In the other rows SITE_URL takes its place, also in the last, where the hosts
// agree but DEMO is 0.
test.each([
  ['http://casa.test/app/', 'casa.test', '1', 'http://casa.test'],
  // somebody else's site, which would look like ours after the payment
  ['https://gana.example/app/', 'casa.test', '1', 'https://zantivo.test'],
  ['https://zantivo.test/app/', '10.0.0.5:3000', '0', 'https://zantivo.test'],
  ['http://casa.test/app/', 'casa.test', '0', 'https://zantivo.test'],
])('the card page leads from %s, opened as %s with DEMO=%s, to %s', (address, host, DEMO, site) => {
  const settings = readSettings({ DEMO, SITE_URL: 'https://zantivo.test' })
  expect(siteOfGuest(address, { ...nobody, host }, settings)).toBe(site)
})

test('a lost answer opens no second checkout, and no key gets into the log', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { id, open } = await tableOwing(30.05)
  // The first attempt fails for the guest, yet the provider has the checkout. The two that follow
  // must both get that one, so its list still holds a single entry.
  provider.behaviour.losesAnswer = true
  await expect(open()).rejects.toThrow('No se ha podido abrir')
  provider.behaviour.losesAnswer = false
  const { url, session_id } = await open()
  expect(await open()).toEqual({ url, session_id })
  expect(provider.opened).toHaveLength(1)
  // The provider counts in the smallest unit of the currency: 30.05 becomes 3005.
  expect(provider.opened[0].get('line_items[0][price_data][unit_amount]')).toBe('3005')
  // The braces must arrive unescaped, since the provider itself puts the checkout's name there.
  expect(provider.opened[0].get('success_url')).toBe(
    'http://casa.test/app/?token=1&payment_success=true&session_id={CHECKOUT_SESSION_ID}',
  )

  provider.guestPays(session_id)
  // A wrong signature is refused, while a well signed notice of a kind that does not matter here
  // is accepted with 200.
  expect((await notice(session_id, 'whsec_2')).status).toBe(400)
  expect((await notice('cus_1', 'whsec_1', 'customer.created')).status).toBe(200)
  // the restaurant has taken another account meanwhile
  await set({ stripe_enabled: true, stripe_key: 'sk_test_2' })
  // Both notices arrive at once and are both accepted, but only one payment may be booked. The
  // provider takes only sk_test_1, so the restaurant's new key could not have served to look the
  // checkout up.
  const answers = await Promise.all([notice(session_id, 'whsec_1'), notice(session_id, 'whsec_1')])
  expect(answers.map(({ status }) => status)).toEqual([200, 200])
  expect(
    await all(`select importe::float, metodo_pago, datos_cliente ->> 'stripe_session_id' as session from pagos
    where mesa_id = '${id}'`),
  ).toEqual([{ importe: 30.05, metodo_pago: 'Tarjeta (QR)', session: session_id }])
  // Reads the whole table without asking for the restaurant: once the payment is booked, no key
  // may be left in it.
  expect(await all('select * from private.checkout_keys')).toEqual([])
  expect(JSON.stringify(log.mock.calls)).not.toContain('sk_test')
  log.mockRestore()
})

test('an owner whose account cannot take money is written to once, and nobody reads the key', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  await account(db, 'duena@casa.es')
  await all(`update locales set owner_email = 'duena@casa.es' where id = '${restaurant}'`)
  // With no key on its list, the provider refuses the restaurant's.
  provider.behaviour.keys = []
  const { open } = await tableOwing(12)
  for (const _again of [1, 2]) await expect(open()).rejects.toThrow('no puede cobrar con tarjeta')
  const toOwner = async () => (await mails(service)).filter(text => text.includes('Para: duena@casa.es'))
  // The mail may come after the guest has had the refusal, so this looks again until it is there.
  // The list must hold exactly one, although two attempts failed, and the key in the provider's
  // words has given way to three dots.
  await expect.poll(toOwner).toEqual([expect.stringContaining('«Invalid API Key provided: …»')])
  const [{ told }] = await all<{ told: string }>(
    `select config_impresoras #>> '{integraciones,stripe_fallo}' as told from locales where id = '${restaurant}'`,
  )
  expect(told).toBe('Invalid API Key provided: …')
  expect(JSON.stringify([log.mock.calls, await mails(service)])).not.toContain('sk_test')
  log.mockRestore()
  // another key has not been refused yet
  await set({ stripe_enabled: true, stripe_key: 'sk_test_3', stripe_fallo: told })
  // The old failure was written along with the new key and must be gone again. The question mark
  // in the SQL asks whether the field exists, so even a null in it would be found.
  expect(
    await all(`select from locales where config_impresoras -> 'integraciones' ? 'stripe_fallo'`),
  ).toEqual([])
})

// When the refund works, nothing is left for the till. When the provider refuses, the payment ends
// as en_caja and the whole 20 stands in cobros_datafono as por_devolver.
test.each([
  { refuses: false, ends: 'devuelto', atTill: [] },
  { refuses: true, ends: 'en_caja', atTill: [{ estado: 'por_devolver', importe: 20 }] },
])('what nobody owes goes back; refused: $refuses', async ({ refuses, ends, atTill }) => {
  provider.behaviour.refusesRefunds = refuses
  const { id, open } = await tableOwing(20)
  const { session_id } = await open()
  await all(`update pending_table_payments set preguntar_el = now() + interval '1 hour'`)
  // The table is freed after the checkout was opened and before it is paid, so the money arrives
  // when nobody owes it any more.
  await all(`select private.free_table('${id}')`)
  provider.guestPays(session_id)
  // The answer is devuelto in both cases, also when the refund was refused; only the stored estado
  // tells them apart.
  expect(await confirm(session_id)).toMatchObject({ estado: 'devuelto' })
  await confirm(session_id)
  // The second confirmation must not refund again. The refunds are not emptied between tests, so
  // only those of this payment are counted.
  expect(provider.refunds.filter(({ payment_intent }) => payment_intent === `pi_${session_id}`)).toHaveLength(
    refuses ? 0 : 1,
  )
  expect(await all(`select estado from pending_table_payments where session_id = '${session_id}'`)).toEqual([
    { estado: ends },
  ])
  expect(
    await all(`select estado, importe::float from cobros_datafono where local_id = '${restaurant}'`),
  ).toEqual(atTill)
})

test('an order that is changed and then cancelled gives back each amount once', async () => {
  const account = service.ground.payments.accountOf('sk_test_1')
  // Each amount is the total that should have gone back by then. The first 10 refunds 1000 cents
  // and the second nothing; 23 refunds the missing 13, as 1300, and its repetition nothing.
  // Without an account the result would be undefined and fail here.
  for (const amount of [10, 10, 23, 23]) expect(await account?.giveBack('pi_web', amount, 'EUR')).toBe('done')
  expect(provider.refunds.filter(one => one.payment_intent === 'pi_web').map(one => one.amount)).toEqual([
    1000, 1300,
  ])
})
