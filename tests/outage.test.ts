/** The database goes away again and again while a restaurant works: the service stays, says so, and goes on by itself. */
import type { ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { openChannels } from '../apps/shared/backend/channel.ts'
import { restaurantId } from '../backend/demo/restaurant.ts'
import { postgresPrograms, startPostgres } from '../scripts/postgres.mjs'
import { freePort, signInWaiter, startProcess, type Waiter } from './support/process.ts'

/**
 * An emitter in Node throws an error event that has no listener. While the service is away
 * connections fail, and one such error would end the test run.
 */
class Line extends WebSocket {
  constructor(address: URL) {
    super(address)
    // a browser lets an error pass that nobody listens to
    this.on('error', () => {})
  }
}
// This has to stand before followOrders opens its channel, so that whoever looks up the global
// WebSocket then finds this class.
Object.assign(globalThis, { WebSocket: Line })

const programs = postgresPrograms()
const data = mkdtempSync(join(tmpdir(), 'zantivo-'))
let postgres: Awaited<ReturnType<typeof startPostgres>> | undefined
let running: ChildProcess | undefined
// Where the test was skipped or failed early, there may be neither process nor database. The
// directory goes last, when nothing works in it any more.
afterAll(async () => {
  running?.kill('SIGKILL')
  await postgres?.stop()
  rmSync(data, { recursive: true, force: true })
})

test.runIf(programs)(
  'a process outlives its database, and its pages miss no order',
  async () => {
    postgres = await startPostgres(programs as string)
    const port = await freePort()
    const url = `http://localhost:${port}`
    running = await startProcess({
      PORT: `${port}`,
      DATA_DIR: data,
      DATABASE_URL: `${postgres.url}/postgres`,
    })
    const waiter = await signInWaiter(url)
    const kitchen = followOrders(url, waiter)

    // Holds the keys of orders that the service has confirmed. Only these must turn up at the
    // kitchen; an order that was refused may be missing.
    const acknowledged = new Set<string>()
    let isOpen = true
    // Eight loops work side by side: six send orders, one signs in and one reads. A call that
    // throws waits 20 ms, so that an outage does not turn its loop into a busy spin.
    const busy = [
      ...Array.from({ length: 6 }, () => async () => {
        const key = randomUUID()
        if ((await waiter.order(key)).ok) acknowledged.add(key)
      }),
      () => signInWaiter(url),
      () => waiter.stored(),
    ].map(async work => {
      while (isOpen) await work().catch(() => pause(20))
    })

    // PostgreSQL takes SIGINT as a fast shutdown and SIGQUIT as an immediate one, while SIGKILL
    // leaves it no time for anything.
    for (const signal of ['SIGKILL', 'SIGQUIT', 'SIGINT', 'SIGKILL', 'SIGINT'] as const) {
      const before = acknowledged.size
      // At least eleven more orders must get through before the next outage: from 40 confirmed, it
      // waits for 51. So the service has truly recovered each time.
      await expect.poll(() => acknowledged.size).toBeGreaterThan(before + 10)
      await postgres.goAway(signal)
      expect(await waiter.order(randomUUID())).toMatchObject({
        status: 503,
        body: { message: 'La base de datos no responde. Inténtalo de nuevo en unos segundos.' },
      })
      // the process looks for it several times in vain
      await pause(1200)
      await postgres.comeBack()
    }
    await expect.poll(async () => (await waiter.order(randomUUID())).ok).toBe(true)
    isOpen = false
    // Each loop finishes the call it is in. Otherwise a key could still be added while the two
    // sets are compared below.
    await Promise.all(busy)

    // not each of its connections is back yet
    await expect.poll(() => signInWaiter(url).then(Boolean, () => false)).toBe(true)
    // soon they hear of an order at once again
    await expect
      .poll(async () => {
        // Each try sends a new order, since one that was sent while the channel was down would
        // never be heard, only read.
        const key = randomUUID()
        if ((await waiter.order(key)).ok) acknowledged.add(key)
        await pause(200)
        return kitchen.heard.has(key)
      })
      .toBe(true)
    // The poll compares the missing keys rather than a number, so a failure names the orders that
    // were lost.
    await expect.poll(() => [...acknowledged].filter(key => !kitchen.orders.has(key))).toEqual([])
    kitchen.leave()
    // Both stay null as long as a child process has not ended, so it is still the one started at
    // the beginning.
    expect(running).toMatchObject({ exitCode: null, signalCode: null })
  },
  120_000,
)

/** A page that reads all orders whenever its channel has been joined, and hears of the others. */
function followOrders(backendUrl: string, waiter: Waiter) {
  // The first set takes keys from both ways, the second only those that came over the channel.
  // This tells a live channel from one that merely read the list on joining.
  const [orders, heard] = [new Set<string>(), new Set<string>()]
  const channel = openChannels({
    settings: { backendUrl, backendAnonKey: '' },
    auth: { accessToken: async () => waiter.token, renew: async () => ({ data: null, error: null }) },
  } as never)
    .channel('kitchen')
    .onChange(
      { table: 'comandas', filter: `local_id=eq.${restaurantId}` },
      ({ new: { idempotency_key } }) => {
        orders.add(idempotency_key as string)
        heard.add(idempotency_key as string)
      },
    )
    .join(async status => {
      // Changes made while the channel was down are not heard, so each new joining reads what is
      // stored. If that read fails it adds nothing.
      if (status !== 'SUBSCRIBED') return
      const found = await waiter.stored().catch(() => [])
      for (const key of found) orders.add(key)
    })
  return { orders, heard, leave: () => channel.leave() }
}
