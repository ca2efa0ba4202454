/** Behind the proxy that the README sets up, two processes serve one site, and go on while one of them hangs. */
import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { openChannels } from '../apps/shared/backend/channel.ts'
import { request } from '../apps/shared/backend/request.ts'
import { restaurantId } from '../backend/demo/restaurant.ts'
import { postgresPrograms, startPostgres } from '../scripts/postgres.mjs'
import { freePort, signInWaiter, startProcess } from './support/process.ts'

const programs = postgresPrograms()
/**
 * Running a program that isn't there throws, which counts as not installed.
 */
const isInstalled = () => {
  try {
    return !!execFileSync('caddy', ['version'])
  } catch {
    return false
  }
}

/**
 * Holds the data of both processes, the Caddyfile and Caddy's home, so one removal clears it all.
 */
const data = mkdtempSync(join(tmpdir(), 'zantivo-'))
const running: ChildProcess[] = []
let postgres: Awaited<ReturnType<typeof startPostgres>> | undefined
afterAll(async () => {
  // SIGKILL also ends a process that is still stopped by SIGSTOP, where a milder signal would stay
  // pending. The database goes after its clients, and the folder last.
  for (const one of running) one.kill('SIGKILL')
  await postgres?.stop()
  rmSync(data, { recursive: true, force: true })
})

/** The lines of the README for several processes, with other addresses. */
function proxyFile(url: string, ports: number[]) {
  // Takes the block from its address line to the first brace at the start of a line.
  const [lines] = readFileSync('README.md', 'utf8').match(/^\S+ \{\n +reverse_proxy \S+ \S+ \{.*?^\}/ms) ?? []
  // Each address takes the next port, which empties the caller's array: `ports` can't be read
  // after this call.
  const own = lines?.replace(/^\S+/, url).replace(/127\.0\.0\.1:\d+/g, () => `127.0.0.1:${ports.shift()}`)
  // Without an admin endpoint, this Caddy can't clash with another one on the machine.
  return `{\n  admin off\n}\n${own}\n`
}

// machines that deliver have it: there it must not be left out
test.skipIf(!programs || (!process.env.CI && !isInstalled()))(
  'while one of two processes hangs, pages read, order and hear of news through the other',
  async () => {
    postgres = await startPostgres(programs as string)
    const ports = [await freePort(), await freePort()]
    let log = ''
    const start = async (port: number, number: number) => {
      // Each process has its own port and data folder; what they share is the database.
      const settings = { PORT: `${port}`, DATA_DIR: join(data, `${number}`), PROXIES: '1' }
      const one = await startProcess({ ...settings, DATABASE_URL: `${postgres?.url}/postgres` })
      running.push(one)
      one.stderr?.on('data', text => {
        log += text
      })
      return one
    }
    const first = await start(ports[0], 0)
    const second = await start(ports[1], 1)

    const url = `http://localhost:${await freePort()}`
    const file = join(data, 'Caddyfile')
    writeFileSync(file, proxyFile(url, ports))
    running.push(
      spawn('caddy', ['run', '--config', file], { stdio: 'ignore', env: { ...process.env, HOME: data } }),
    )
    // Until Caddy listens, `fetch` rejects; that becomes false so that the poll goes on.
    await expect
      .poll(() =>
        fetch(`${url}/health/ready`).then(
          ({ ok }) => ok,
          () => false,
        ),
      )
      .toBe(true)

    const waiter = await signInWaiter(url)
    const connection = {
      settings: { backendUrl: url, backendAnonKey: '' },
      auth: { accessToken: async () => waiter.token, renew: async () => ({ data: null }) },
    }
    Object.assign(globalThis, { WebSocket })
    const heard: unknown[] = []
    const joined: string[] = []
    const channel = openChannels(connection as never)
      .channel('kitchen')
      .onChange({ table: 'comandas', filter: `local_id=eq.${restaurantId}` }, ({ new: order }) =>
        heard.push(order.idempotency_key),
      )
      .join(async status => joined.push(status))
    // An order placed before the subscription stands could go unheard.
    await expect.poll(() => joined).toContain('SUBSCRIBED')
    // A fresh id for each order makes sure that the news heard is of this one and not of an
    // earlier one.
    const isHeard = async () => {
      const order = crypto.randomUUID()
      expect(await waiter.order(order)).toMatchObject({ ok: true })
      await expect.poll(() => heard).toContain(order)
    }
    await isHeard()

    // one of them serves this address
    for (const silent of [first, second]) {
      // A stopped process keeps its connections open but answers nothing, so it hangs instead of
      // refusing.
      silent.kill('SIGSTOP')
      // Sent all at once, so that the reads don't all depend on one process.
      const reads = Array.from({ length: 10 }, () => request(connection, '/rest/mesas?select=id&limit=1'))
      for (const { error } of await Promise.all(reads)) expect(error).toBeNull()
      // by now nobody is sent to the silent one any more
      const since = performance.now()
      for (let time = 0; time < 10; time++)
        expect(await waiter.order(crypto.randomUUID())).toMatchObject({ ok: true })
      // Ten orders, one after another, have 400 ms each on average; waiting for the silent process
      // each time wouldn't fit.
      expect(performance.now() - since).toBeLessThan(4000)
      silent.kill('SIGCONT')
      // Time for the woken process to be used again, before the next round stops the other one.
      await pause(1500)
      // The channel may have hung on the stopped process, so it has to hear news again.
      await isHeard()
    }
    channel.leave()
    // Neither process may have written anything to its error output along the way.
    expect(log).toBe('')
  },
  120_000,
)
