/*
 * Checks the set-up link against a small HTTP server that plays the card provider and notes each
 * request in `asked`. The server has to listen before the service starts, because its port is part
 * of the settings. The test then reads prices and idempotency keys from `asked`, and its later
 * steps compare with the reference of the first link.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { account, aRestaurant } from '../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../tests/support/site.ts'
import type { Caller } from '../server/database/index.ts'
import createSetupPayment from './create-setup-payment.ts'

/** The links that the card provider was asked for, by its key. */
const asked: [key: string | undefined, link: URLSearchParams, reference: unknown][] = []
/**
 * The body comes in pieces and is a form, not JSON. Each request gets the same answer, so links
 * can be told apart by what was noted and not by their url.
 */
const provider = createServer(async (request, reply) => {
  let body = ''
  for await (const part of request) body += part
  asked.push([request.headers.authorization, new URLSearchParams(body), request.headers['idempotency-key']])
  reply.setHeader('content-type', 'application/json').end('{"url":"https://pay.test/1"}')
})
// Port 0 lets the system pick a free one. Without the wait, address() below would still be null.
await new Promise<void>(done => provider.listen(0, '127.0.0.1', done))
afterAll(() => void provider.close())

startService({
  settings: {
    OPERATORS: 'operadora@zantivo.test',
    STRIPE_URL: `http://127.0.0.1:${(provider.address() as AddressInfo).port}`,
    STRIPE_KEY: 'sk_service',
    SITE_URL: 'https://zantivo.test',
  },
})

let operator: Caller
beforeAll(async () => {
  operator = await account(db, 'operadora@zantivo.test')
})

test('a restaurant pays for its set-up what was agreed last, to the service, and once', async () => {
  const localId = await aRestaurant(db, 'ana@casa.es')
  // The name and mail address sent here differ from the stored ones on purpose: the title checked
  // below is of Casa Paca, not of Otra.
  const link = (caller = operator, ground = service.ground) =>
    createSetupPayment({ localId, email: 'x@x.es', restaurantName: 'Otra' }, caller, ground)
  const price = () => asked.at(-1)?.[1].get('line_items[0][price_data][unit_amount]')

  await expect(link(await account(db, 'ana@casa.es'))).rejects.toMatchObject({ status: 403 })
  // The refusal of the owner has to come before anything reaches the provider.
  expect(asked).toEqual([])

  expect(await link()).toEqual({ url: 'https://pay.test/1' })
  // No job is noted yet, so the usual 250 euros are asked, in cents.
  expect(price()).toBe('25000')
  await link()
  const [[key, sent, reference], again] = asked
  // Nothing changed between the two requests, so the provider must see one and the same key.
  expect(again[2]).toBe(reference)
  expect(key).toBe('Bearer sk_service')
  expect(Object.fromEntries(sent)).toMatchObject({
    'line_items[0][price_data][product_data][name]': 'Puesta en marcha de Casa Paca',
    'restrictions[completed_sessions][limit]': '1',
    'after_completion[redirect][url]': 'https://zantivo.test/pago-recibido',
  })

  await sql(`insert into comerciales (nombre, email) values ('Berta', 'berta@zantivo.test')`)
  await sql(
    `insert into comercial_setups (comercial_id, local_id, estado, precio_cobrado, pago_comercial, fecha_asignado)
     select id, $1::text::uuid, estado, precio, 100, now() - days * interval '1 day' from comerciales, (values
       ('completado_por_comercial', 300, 3), ('pendiente', 180.5, 2), ('rechazado', 90, 1)) job (estado, precio, days)`,
    localId,
  )
  // The newest job, at 90, was rejected, and the one at 300 is the oldest. That leaves 180.5,
  // which is 18050 cents, and another job gives another key.
  await link()
  expect(price()).toBe('18050')
  expect(asked.at(-1)?.[2]).not.toBe(reference)

  // Without a key of the service the link leads to a card page on the site itself.
  const elsewhere = { ...service.ground, settings: { ...service.ground.settings, stripeKey: null } }
  expect(await link(operator, elsewhere)).toEqual({
    url: expect.stringMatching(/^https:\/\/zantivo\.test\/tarjeta\//),
  })
})
