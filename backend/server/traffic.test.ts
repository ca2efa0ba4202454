/*
 * Drives the memory limits of `boundTraffic` over raw sockets, because a client library would not
 * announce a body and then hold it back. `announce` opens such a connection and reports the early
 * status, or null when the service is still waiting, so null mostly means "accepted" here. All
 * tests share one running service and one restaurant. Memory held by one test would count against
 * the next, hence `lines`, through which the sockets of `announce` are closed.
 */
import { connect, type Socket } from 'node:net'
import { afterEach, beforeAll, expect, test } from 'vitest'
import { account, aRestaurant, nobody, staff } from '../../tests/support/callers.ts'
import { db, service, startService } from '../../tests/support/site.ts'
import type { Caller } from './database/index.ts'

let restaurant: string
const lines: Socket[] = []
startService({ settings: { PROXIES: '1' } })

beforeAll(async () => {
  restaurant = await aRestaurant(service.ground.db)
})
afterEach(() => {
  // `splice(0)` empties the list while handing the sockets over, so the next test sees only its
  // own lines.
  for (const line of lines.splice(0)) line.destroy()
})

interface Asked {
  /**
   * What Content-Length claims. It may be a fraction, and `sent` must not exceed it.
   */
  megabytes?: number
  /** How much of it is sent. */
  sent?: number
  from?: string
  /** How long the answer may take, in milliseconds. */
  patience?: number
}

/** Announces a long body without sending all of it. Answers the status, or null while the service waits for the rest. */
async function announce(
  path: string,
  { role, claims }: Caller,
  { megabytes = 10, sent = 0, from = '10.0.0.1', patience = 1500 }: Asked = {},
) {
  const { tokens } = service.ground
  // `sign` issues tokens only for accounts and staff, so a stranger sends the shared public one.
  const token = role === 'anon' ? tokens.anonKey : await tokens.sign(role, claims)
  const line = connect(Number(new URL(service.url).port))
  lines.push(line)
  line.write(
    `POST ${path} HTTP/1.1\r\nHost: x\r\nAuthorization: Bearer ${token}\r\nContent-Type: ${path.startsWith('/files') ? 'image/png' : 'application/json'}\r\n` +
      // only a connection that becomes another is not counted
      `Upgrade: other\r\nX-Forwarded-For: ${from}\r\nContent-Length: ${Math.round(megabytes * 1024 * 1024)}\r\n\r\n`,
  )
  line.write(Buffer.alloc(sent * 1024 * 1024))
  return new Promise<number | null>(told => {
    // The status is the second word of the first line, as in `HTTP/1.1 413 ...`.
    line.once('data', answer => told(Number(String(answer).split(' ')[1])))
    // The service may reset a connection that it refuses; without a listener that error would end
    // the test run.
    line.on('error', () => {})
    // A promise settles once, so this changes nothing when an answer has come before.
    setTimeout(() => told(null), patience)
  })
}

const photo = (name: string | number) => `/files/productos/menu-items/${name}.png`

/** As a PIN signs people in. */
async function atWork(roles: string): Promise<Caller> {
  const { role, claims } = await staff(db, restaurant, roles)
  return { role, claims: { ...claims, local_id: restaurant, employee_id: claims.session } }
}

test('whoever may not store a file hears so before sending it', async () => {
  const stranger = await account(db, 'stranger@casa.es')
  const manager = await staff(db, restaurant, 'Manager')
  // The same stranger fails on size with 10 MB, but on rights with 128 KB. Only the manager's 10
  // MB gets null: the service wants the rest.
  expect(await announce(photo('new'), nobody)).toBe(413)
  expect(await announce(photo('new'), nobody, { megabytes: 0.125 })).toBe(403)
  expect(await announce(photo('new'), stranger)).toBe(403)
  expect(await announce(photo('new'), manager, { megabytes: 11 })).toBe(400)
  expect(await announce(photo('new'), manager)).toBe(null)
})

test('a thousand connections that send nothing keep nobody out, and end by themselves', async () => {
  // Only what arrives is counted, on top of 64 KB for each request. A thousand of them hold 62.5
  // MB of the 200 MB for strangers, though they announce 180 MB.
  const silent = await Promise.all(
    Array.from({ length: 1000 }, (_, n) =>
      announce('/auth/sign-in', nobody, { megabytes: 0.18, from: `10.0.1.${n % 20}` }),
    ),
  )
  expect(silent.filter(status => status !== null)).toEqual([])
  // This guest comes from an address that fifty of the silent connections use too.
  const guest = () =>
    fetch(`${service.url}/rest/mesas?select=id`, { headers: { 'x-forwarded-for': '10.0.1.1' } })
  expect((await guest()).status).toBe(200)
  // Nothing on this side closes the lines, so it takes the service's own timeout of 10 seconds for
  // a silent body.
  await expect.poll(() => lines.every(line => line.closed)).toBe(true)
})

test('whoever sends much at once is told to wait; the others of the restaurant and of the world are not', async () => {
  const [cook, waiter] = [await atWork('Manager'), await atWork('Manager')]
  const other = await staff(db, await aRestaurant(db), 'Manager')
  // One person's bytes count for the restaurant as well, so someone alone is refused above half of
  // a third of 400 MB, about 66.7 MB. Eleven files bring 104.5 MB: some are refused, and what
  // those held is released for the others.
  const answers = await Promise.all(
    Array.from({ length: 11 }, (_, n) => announce(photo(n), cook, { sent: 9.5, patience: 6000 })),
  )
  expect(answers.filter(status => status === 429).length).toBeGreaterThan(3)
  expect(answers).toContain(null)
  for (const person of [waiter, other])
    expect(await announce(photo('other'), person, { sent: 9.5 })).toBe(null)
  for (const line of lines.splice(0)) line.destroy()
  // The service notices the closed lines a little later, so the cook may still be refused at first
  // and tries again.
  await expect.poll(() => announce(photo('later'), cook, { sent: 9.5 })).toBe(null)
})

test('what nobody waits for any more is forgotten', async () => {
  const { db, tokens } = service.ground
  const manager = await staff(db, restaurant, 'Manager')
  const token = await tokens.sign('staff', manager.claims)
  const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
  const dish = { local_id: restaurant, nombre: 'Sopa', precio_base: 3, descripcion: 'x'.repeat(1_500_000) }
  for (const nombre of ['Sopa', 'Arroz'])
    await fetch(`${service.url}/rest/productos`, {
      method: 'POST',
      headers,
      body: JSON.stringify({ ...dish, nombre }),
    })
  const path = `/rest/productos?local_id=eq.${restaurant}`
  // From the second request on, the answer holds both dishes, about 3 MB. If the 80 answers stayed
  // counted, they would hold some 238 MB, far above the 133 MB at which a restaurant on its own is
  // refused.
  for (let n = 0; n < 80; n++) {
    const line = connect(Number(new URL(service.url).port))
    // The line is destroyed once the request is written, without reading any answer.
    line.end(`GET ${path}&limit=${n + 1} HTTP/1.1\r\nHost: x\r\nAuthorization: Bearer ${token}\r\n\r\n`, () =>
      line.destroy(),
    )
  }
  await expect.poll(async () => (await fetch(service.url + path, { headers })).status).toBe(200)
})
