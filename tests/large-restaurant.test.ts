/** Everything that callers may use up has its bounds. The largest honest restaurant meets none, not even on its first day. */
import { randomBytes, randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { openChannels } from '../apps/shared/backend/channel.ts'
import { movesToEnd } from '../domain/orders/kitchen-steps.ts'
import { stepAsSent } from '../domain/orders/steps.ts'
import type { Rows } from '../domain/rows.ts'
import { account, aRestaurant, staff } from './support/callers.ts'
import { db, service, sql, startService } from './support/site.ts'

// The apps' channel code runs in Node here, so it gets the `WebSocket` of `ws` as a global before
// any channel is opened.
Object.assign(globalThis, { WebSocket })
startService()

const devices = 40
/**
 * 40 devices with 25 orders each make the 1,000 of the test's name; at 12 dishes an order that is
 * 12,000 dishes.
 */
const ordersOfEach = 25
const photos = 300

/** Sends as one who is signed in there, and answers what comes back; whatever is refused fails the test. */
const sender = (token: string) => async (path: string, body: object) => {
  const isFile = Buffer.isBuffer(body)
  const answer = await fetch(service.url + path, {
    method: 'POST',
    headers: {
      authorization: `Bearer ${token}`,
      'content-type': isFile ? 'image/jpeg' : 'application/json',
      prefer: 'return=representation',
    },
    body: isFile ? new Uint8Array(body) : JSON.stringify(body),
  })
  // Read before the status is judged, so that a refusal's own message appears in the failure. It
  // also means that each answer, even a refusal, has to be JSON.
  const told = await answer.json()
  expect(answer.status, `${path}: ${told.message}`).toBeLessThan(300)
  return told
}

test('1,000 orders, 300 photos and 40 devices behind one address fit into the first day of an account', async () => {
  const email = 'mar@casa.es'
  const owner = await account(db, email, { confirmed: false })
  const local_id = await aRestaurant(db, email)
  // Ties the restaurant to the account made above, whose token `fillMenu` later signs and sends
  // with the photos.
  await sql('update locales set auth_user_id = (select id from private.accounts where email = $1)', email)
  const { tokens } = service.ground
  const lost: string[] = []

  async function openDevice() {
    const { claims } = await staff(db, local_id, 'Camarero')
    const token = await tokens.sign('staff', { ...claims, local_id })
    const auth = { accessToken: async () => token, renew: async () => ({ data: null, error: null }) }
    const settings = { backendUrl: service.url, backendAnonKey: tokens.anonKey }
    const channel = openChannels({ settings, auth }).channel('changes')
    // Resolves at `SUBSCRIBED` alone; any other status goes into `lost`, also one that comes long
    // after joining. A device that never gets in holds the test until its limit of 180 seconds.
    await new Promise<void>(joined =>
      channel
        // a whole day's orders in some seconds are more news than one process takes in for 40 devices
        .onChange({ table: 'salones', filter: `local_id=eq.${local_id}` }, () => {})
        .join(status => (status === 'SUBSCRIBED' ? joined() : lost.push(status))),
    )
    return { send: sender(token), channel }
  }

  async function work(send: ReturnType<typeof sender>) {
    const [{ id: mesa_id }] = await sql<{ id: string }>(
      'insert into mesas (local_id) values ($1::text::uuid) returning id',
      local_id,
    )
    // One device sends its orders one after another, while the devices run side by side: at most
    // 40 of these requests are under way at once.
    for (let order = 0; order < ordersOfEach; order++) {
      const items = Array.from({ length: 12 }, () => ({
        id: randomUUID(),
        producto_id: randomUUID(),
        nombre: 'Sopa de pescado',
        notas: 'Sin sal',
        cantidad: 1,
        precio_unitario: 9.5,
        estaciones_ids: [randomUUID()],
        estado_item: 'en_cocina',
      }))
      const [sent]: Rows['comandas'][] = await send('/rest/comandas', { local_id, mesa_id, items })
      // The step is worked out from the row that the service sent back, which is why `sender` asks
      // for `return=representation`. Each step has a fresh `clave`.
      const paso = stepAsSent({ que: 'mover', platos: movesToEnd(sent) })
      await send('/functions/take-step', { comandas: [sent.id], paso, clave: randomUUID() })
    }
  }

  async function fillMenu() {
    const send = sender(await tokens.sign('account', owner.claims))
    // 300 photos of 100,000 bytes are 30 MB, sent one by one while the orders come in. Random
    // bytes cannot be made smaller by compression.
    for (let photo = 0; photo < photos; photo++)
      await send(`/files/productos/${local_id}/${photo}.jpg`, randomBytes(100_000))
  }

  // All devices have joined before the first order goes out, so each of them listens through the
  // whole run.
  const opened = await Promise.all(Array.from({ length: devices }, openDevice))
  await Promise.all([fillMenu(), ...opened.map(({ send }) => work(send))])
  // Checked before the channels are left, so that a status told on leaving cannot count as a loss.
  expect(lost).toEqual([])
  for (const { channel } of opened) channel.leave()

  const [{ megabytes, rewritten }] = await sql(
    'select (bytes / 1000000)::integer as megabytes, rewritten::integer from private.room_taken(array[$1::text::uuid])',
    local_id,
  )
  expect(megabytes).toBeLessThan(50)
  expect(rewritten).toBe(0)
}, 180_000)
