/*
 * Runs the demo site and checks that heavy requests from one account leave another restaurant's
 * orders quick, and that a body too long for its function is turned away. The setup gets a
 * waiter's token by PIN, then a new account with its own restaurant, and both send through `ask`.
 * The first test times orders while heavy work is running, and compares the medians.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, expect, test } from 'vitest'
import { draft } from '../../tests/support/campaigns.ts'
import { service, sql, startService } from '../../tests/support/site.ts'
import { pins, restaurantId } from '../demo/restaurant.ts'

startService({ demo: true })

let waiter: string
let account: string
let restaurant: string
let table: string
beforeAll(async () => {
  // `ask` spreads the list of rows into an object, so the first row is under the key `0`.
  const { 0: found } = await ask('/rest/rpc/rpc_verificar_pin', '', {
    p_local_id: restaurantId,
    p_pin: pins.waiter,
  })
  waiter = (await ask('/auth/renew', '', { refresh_token: found.renewal_token })).access_token
  account = (await ask('/auth/sign-up', '', { email: 'nueva@casa.es', password: 'secreto' })).access_token
  restaurant = (await ask('/functions/create-free-restaurant', account, { nombre: 'Nueva' })).id
  const [free] = await sql<{ id: string }>(
    `select id from public.mesas where estado = 'libre' and numero_mesa <> 'MUR' limit 1`,
  )
  table = free.id
})

async function ask(path: string, token: string, body: object) {
  const answer = await fetch(service.url + path, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
    body: JSON.stringify(body),
  })
  // A body that is not JSON counts as empty, so a bare 201 gives exactly `{ status: 201 }`, which
  // the orders are compared with.
  return { status: answer.status, ...(await answer.json().catch(() => ({}))) }
}

const timeOf = async (work: () => Promise<unknown>) => {
  const from = performance.now()
  await work()
  return performance.now() - from
}

const median = (times: number[]) => times.sort((one, other) => one - other)[Math.floor(times.length / 2)]

const dishes = () =>
  Array.from({ length: 1000 }, () => ({ local_id: restaurant, nombre: 'Sopa', precio_base: 1 }))

test.each([
  [
    'long mails',
    // few things one inside the other, and many ends that belong to none
    () =>
      ask('/functions/save-campaign', account, {
        ...draft,
        id: randomUUID(),
        local_id: restaurant,
        email_html: '<div>'.repeat(400) + '</p>'.repeat(40_000),
      }),
  ],
  ['long lists', () => ask('/rest/productos', account, dishes())],
])('orders do not wait for the %s of an account that anybody can make', async (_what, work) => {
  let isOver = false
  const works: number[] = []
  const heap = Array.from({ length: 5 }, async () => {
    while (!isOver) works.push(await timeOf(work))
  })
  const orders: number[] = []
  // Orders go one at a time, as many as fit before five heavy requests have finished.
  while (works.length < 5) {
    const order = {
      local_id: restaurantId,
      mesa_id: table,
      items: [{ nombre: 'Sopa', precio: 3, cantidad: 1 }],
    }
    orders.push(
      await timeOf(async () => expect(await ask('/rest/comandas', waiter, order)).toEqual({ status: 201 })),
    )
  }
  isOver = true
  // Requests still running finish here, so their times count in the median and none goes on into
  // the next test.
  await Promise.all(heap)
  // they would wait for several of them
  expect(median(orders)).toBeLessThan(median(works) / 2)
})

test('what is longer than its function needs is refused before it is read, with a word on what to do', async () => {
  const long = { localId: restaurant, image: 'x'.repeat(1_000_000) }
  expect(await ask('/functions/save-campaign', account, long)).toMatchObject({
    status: 413,
    message: expect.stringContaining('Redúcelo'),
  })
  // The same body is within this function's limit: the answer is about the picture, not the
  // length.
  expect(await ask('/functions/process-menu', account, long)).toMatchObject({ code: 'no_picture' })
})
