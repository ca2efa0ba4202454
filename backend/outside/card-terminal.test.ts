/** A service that drives real terminals, as it answers over HTTP. */
import { randomUUID } from 'node:crypto'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { aRestaurant } from '../../tests/support/callers.ts'
import { testService } from '../../tests/support/service.ts'
import type { Service } from '../server/server.ts'

let service: Service
let cardService: Server
/**
 * Bodies of the POST requests that arrived, so a second order for the same charge would show as a
 * second entry.
 */
const posted: unknown[] = []
let approved = false
let failedAnswers = 0

beforeAll(async () => {
  // A POST is noted before its socket is destroyed, so `order` rejects although the terminal has
  // the order. The desk only logs that and follows the reference all the same.
  cardService = createServer(async (request, reply) => {
    if (request.headers.authorization !== 'Bearer clave') return reply.writeHead(401).end()
    if (request.method === 'POST') {
      let body = ''
      for await (const part of request) body += part
      posted.push(JSON.parse(body))
      // it has the order, but its answer is lost
      return request.socket.destroy()
    }
    // A 502 makes `outcome` throw, which the desk takes as undecided and asks again a second
    // later.
    if (!approved) {
      failedAnswers++
      return reply.writeHead(502).end()
    }
    reply.end(JSON.stringify({ state: 'approved', authCode: '123456', transactionId: 'T1' }))
  })
  // Port 0 lets the system pick a free one, known only once the server listens; the settings have
  // to wait for it.
  await new Promise<void>(resolve => cardService.listen(0, '127.0.0.1', resolve))
  const { port } = cardService.address() as AddressInfo
  const settings = { CARD_TERMINAL_URL: `http://127.0.0.1:${port}`, CARD_TERMINAL_KEY: 'clave' }
  service = await testService({ settings })
})
afterAll(async () => {
  await service?.close()
  cardService?.close()
})

test('a service that fails on the way gets each order once, and is asked until it has decided', async () => {
  const { db, cards } = service.ground
  const restaurant = await aRestaurant(db)
  const [bill] = await db.withAllRights(async query => {
    await query(
      `with seats as (insert into mesas (local_id, numero_mesa) values ($1::text::uuid, '7') returning *)
       insert into comandas (local_id, mesa_id, items)
       select local_id, id, '[{"nombre": "Paella", "precio_unitario": 30}]' from seats`,
      [restaurant],
    )
    // A query of its own, because in Postgres a statement does not see the rows its own `with`
    // part inserts into a table.
    return query<{ payment: object }>(
      `select jsonb_build_object('p_mesa_id', m.id, 'p_sesion_id', sesion_actual_id, 'p_importe', 30,
         'p_metodo_pago', 'myPOS', 'p_comandas', jsonb_build_array(o.id)) as payment
       from mesas m join comandas o on o.mesa_id = m.id where m.local_id = $1::text::uuid`,
      [restaurant],
    )
  })
  const shop = { currency: 'EUR', tid: '80', storeId: '40', apiUser: 'paca' }
  // Not awaited yet: `charge` goes on reading while the order is pending, up to 20 times 500 ms,
  // and approval comes only further down.
  const charge = cards.charge(randomUUID(), bill.payment, shop)
  await expect.poll(() => posted).toMatchObject([{ ...shop, amount: 30 }])
  // Two failed answers prove that the desk asked again after an error. They come about a second
  // apart, hence the longer timeout.
  await expect.poll(() => failedAnswers, { timeout: 5000 }).toBeGreaterThan(1)
  approved = true
  expect(await charge).toMatchObject({ estado: 'registrado', autorizacion: '123456' })
  expect(posted).toHaveLength(1)
})
