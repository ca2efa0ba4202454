/** The card provider as it answers over HTTP: its answers get lost, it tells twice, and it refuses to give money back. */
import { randomUUID } from 'node:crypto'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import Stripe from 'stripe'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { aRestaurant, callFunction, nobody } from '../../tests/support/callers.ts'
import { testService } from '../../tests/support/service.ts'
import confirmTablePayment from '../functions/confirm-table-payment.ts'
import createTablePayment from '../functions/create-table-payment.ts'
import type { Database } from '../server/database/index.ts'
import type { Service } from '../server/server.ts'

let service: Service
let db: Database
let provider: Server
let restaurant: string

interface Session {
  id: string
  url: string
  status: 'open' | 'complete' | 'expired'
  payment_status: 'paid' | 'unpaid'
  payment_intent: string | null
}

const sessions = new Map<string, Session>()
const refunds: { payment_intent: string; status: string; amount: number }[] = []
/** What it was sent to open checkouts. */
const opened: URLSearchParams[] = []
const behaviour = { losesAnswer: false, refuses: false, key: 'sk_test_1' }

beforeAll(async () => {
  provider = createServer(async (request, reply) => {
    let body = ''
    for await (const part of request) body += part
    const answer = (status: number, content: object) => {
      if (behaviour.losesAnswer) return request.socket.destroy()
      reply.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(content))
    }
    if (request.headers.authorization !== `Bearer ${behaviour.key}`)
      return answer(401, {
        error: { type: 'invalid_request_error', message: `No such key ${behaviour.key}` },
      })
    const given = new URLSearchParams(body)
    const [, , kind, second, id, action] = (request.url ?? '').split(/[/?]/)
    if (kind === 'refunds') {
      if (request.method === 'GET')
        return answer(200, {
          data: refunds.filter(({ payment_intent }) => request.url?.includes(payment_intent)),
        })
      if (behaviour.refuses)
        return answer(400, { error: { type: 'invalid_request_error', code: 'balance_insufficient' } })
      const payment_intent = given.get('payment_intent') as string
      refunds.push({ payment_intent, status: 'succeeded', amount: Number(given.get('amount')) })
      return answer(200, refunds[refunds.length - 1])
    }
    expect([kind, second]).toEqual(['checkout', 'sessions'])
    if (id && action === 'expire') (sessions.get(id) as Session).status = 'expired'
    if (id) return answer(200, sessions.get(id) as Session)
    const name = `cs_${request.headers['idempotency-key']}`
    if (!sessions.has(name)) {
      opened.push(given)
      const url = `https://checkout.stripe.test/${name}`
      sessions.set(name, { id: name, url, status: 'open', payment_status: 'unpaid', payment_intent: null })
    }
    answer(200, sessions.get(name) as Session)
  })
  await new Promise<void>(resolve => provider.listen(0, '127.0.0.1', resolve))
  const { port } = provider.address() as AddressInfo
  service = await testService({ settings: { STRIPE_URL: `http://127.0.0.1:${port}` } })
  db = service.ground.db
})
afterAll(async () => {
  await service?.close()
  provider?.close()
})

const all = <Row = Record<string, unknown>>(sql: string) => db.withAllRights(query => query<Row>(sql))
const set = (integraciones: object) =>
  all(
    `update locales set config_impresoras = '${JSON.stringify({ integraciones })}' where id = '${restaurant}'`,
  )

beforeEach(async () => {
  Object.assign(behaviour, { losesAnswer: false, refuses: false, key: 'sk_test_1' })
  restaurant = await aRestaurant(db)
  await set({ stripe_enabled: true, stripe_key: 'sk_test_1', stripe_webhook_secret: 'whsec_1' })
})

/** A table with a bill, and how its only guest begins to pay it. */
async function tableOwing(price: number) {
  const atTable = { ...nobody, tableToken: randomUUID() }
  const device_id = randomUUID()
  const [{ id }] = await all<{ id: string }>(
    `insert into mesas (local_id, numero_mesa, qr_code_data) values ('${restaurant}', '7', '${atTable.tableToken}')
     returning id::text`,
  )
  await callFunction(db, atTable, 'rpc_unirse_mesa', { p_nombre: 'Ana', p_device_id: device_id })
  await all(`insert into comandas (local_id, mesa_id, items)
    values ('${restaurant}', '${id}', '[{"nombre": "Paella", "precio_unitario": ${price}}]')`)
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

const guestPays = (session: string) =>
  Object.assign(sessions.get(session) as Session, {
    status: 'complete',
    payment_status: 'paid',
    payment_intent: `pi_${session}`,
  })

const confirm = (session_id: string) => confirmTablePayment({ session_id }, nobody, service.ground)

const notice = (session: string, secret: string) => {
  const payload = JSON.stringify({
    object: 'event',
    type: 'checkout.session.completed',
    data: { object: { id: session } },
  })
  return fetch(`${service.url}/functions/stripe/${restaurant}`, {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      'stripe-signature': Stripe.webhooks.generateTestHeaderString({ payload, secret }),
    },
    body: payload,
  })
}

test('a lost answer opens no second checkout, and no key gets into the log', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { id, open } = await tableOwing(30.05)
  behaviour.losesAnswer = true
  await expect(open()).rejects.toThrow('No se ha podido abrir')
  behaviour.losesAnswer = false
  const { url, session_id } = await open()
  expect(await open()).toEqual({ url, session_id })
  expect(opened).toHaveLength(1)
  expect(opened[0].get('line_items[0][price_data][unit_amount]')).toBe('3005')
  expect(opened[0].get('success_url')).toBe('http://casa.test/app/?token=1&payment_success=true')

  guestPays(session_id)
  expect((await notice(session_id, 'whsec_2')).status).toBe(400)
  // the restaurant has taken another account meanwhile
  await set({ stripe_enabled: true, stripe_key: 'sk_test_2' })
  const answers = await Promise.all([notice(session_id, 'whsec_1'), notice(session_id, 'whsec_1')])
  expect(answers.map(({ status }) => status)).toEqual([200, 200])
  expect(
    await all(`select importe::float, metodo_pago, datos_cliente ->> 'stripe_session_id' as session from pagos
    where mesa_id = '${id}'`),
  ).toEqual([{ importe: 30.05, metodo_pago: 'Tarjeta (QR)', session: session_id }])
  expect(await all('select * from private.checkout_keys')).toEqual([])
  expect(JSON.stringify(log.mock.calls)).not.toContain('sk_test')
  log.mockRestore()
})

test.each([
  { refuses: false, ends: 'devuelto', atTill: [] },
  { refuses: true, ends: 'en_caja', atTill: [{ estado: 'por_devolver', importe: 20 }] },
])('what nobody owes goes back; refused: $refuses', async ({ refuses, ends, atTill }) => {
  behaviour.refuses = refuses
  const { id, open } = await tableOwing(20)
  const { session_id } = await open()
  await all(`update pending_table_payments set preguntar_el = now() + interval '1 hour'`)
  await all(`select private.free_table('${id}')`)
  guestPays(session_id)
  expect(await confirm(session_id)).toMatchObject({ estado: 'devuelto' })
  await confirm(session_id)
  expect(refunds.filter(({ payment_intent }) => payment_intent === `pi_${session_id}`)).toHaveLength(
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
  for (const amount of [10, 10, 23, 23]) expect(await account?.giveBack('pi_web', amount, 'EUR')).toBe('done')
  expect(refunds.filter(one => one.payment_intent === 'pi_web').map(one => one.amount)).toEqual([1000, 1300])
})
