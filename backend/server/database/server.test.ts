/** What a Postgres server does to the service by going away. */
import { once } from 'node:events'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { type Driver, usualList } from './index.ts'
import { openServer } from './server.ts'

afterEach(() => vi.restoreAllMocks())

test('a server that is not there is told in one line, without the password', async () => {
  const told = vi.spyOn(console, 'log').mockImplementation(() => {})
  const free = createServer().listen(0)
  await once(free, 'listening')
  const { port } = free.address() as AddressInfo
  free.close()
  const refused = openServer(`postgres://zantivo:secreto@127.0.0.1:${port}/zantivo`, { patience: 1 })
  await expect(refused).rejects.toThrow(/DATABASE_URL: no se puede entrar(?!.*secreto)/)
  expect(told.mock.calls).toEqual([[expect.stringMatching(/no responde(?!.*secreto)/)]])
})

const address = process.env.TEST_DATABASE_URL

test.runIf(address)(
  'questions that go out together have their time and their rights for themselves',
  async () => {
    const db = await openServer(`${address}/postgres`, { connections: 4 })
    const list = { rank: 1, seconds: 0.2 }
    const whoAsks = { sql: `select current_user::text as who, current_setting('statement_timeout') as time` }
    const [before] = await db.ask(() => [whoAsks])
    await expect(db.ask(() => [{ sql: 'select pg_sleep(5)' }], list)).rejects.toMatchObject({ code: '57014' })
    const takeOnRole = { sql: `select set_config('role', $1, true)`, values: ['pg_monitor'] }
    for (let time = 0; time < 20; time++) {
      expect(await db.ask(() => [takeOnRole, whoAsks], list)).toEqual([{ who: 'pg_monitor', time: '200ms' }])
      expect(await db.ask(() => [whoAsks])).toEqual([before])
    }
    await db.close()
  },
)

test.runIf(address)('no question waits until it is compiled', async () => {
  const db = await openServer(`${address}/postgres`, { connections: 4 })
  const compiles = { sql: `select current_setting('jit') as jit` }
  expect(await Promise.all([db.ask(() => [compiles]), db.ask(() => [compiles], usualList)])).toEqual([
    [{ jit: 'off' }],
    [{ jit: 'off' }],
  ])
  await db.close()
})

test.runIf(address)('a start says when the server may run out of connections', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const db = await openServer(`${address}/postgres`, { connections: 1000 })
  await db.listen('one', () => {})
  await db.listen('other', () => {})
  await db.close()
  expect(warned.mock.calls).toEqual([[expect.stringMatching(/admite \d+.*DATABASE_CONNECTIONS/)]])
})

describe.runIf(address)('a server that comes and goes', () => {
  const { hostname, port, username } = new URL(address || 'postgres://localhost')
  const lines = new Set<Socket>()
  let isSilent = false
  /** Stands between the service and the server, and can be cut. */
  const between = createServer(service => {
    const server = connect(Number(port), hostname)
    for (const [from, to] of [
      [service, server],
      [server, service],
    ]) {
      lines.add(from)
      from.on('data', data => {
        if (from === service && data.includes('commit') && isSilent) return cut()
        to.write(data)
      })
      from.on('error', () => {})
      from.on('close', () => to.destroy())
    }
  })
  function cut() {
    for (const line of lines) line.destroy()
    lines.clear()
  }

  let db: Driver
  const openAt = async (port: number, patience?: number) => {
    db = await openServer(`postgres://${username}@127.0.0.1:${port}/postgres`, { patience })
  }
  afterEach(async () => {
    await db?.close()
    between.close()
  })

  test('a process that starts first waits for it', async () => {
    vi.spyOn(console, 'log').mockImplementation(() => {})
    const reserved = createServer().listen(0, '127.0.0.1')
    await once(reserved, 'listening')
    const { port } = reserved.address() as AddressInfo
    reserved.close()
    setTimeout(() => between.listen(port, '127.0.0.1'), 1200)
    await openAt(port, 20)
    expect(await db.withAllRights(query => query('select 1 as here'))).toEqual([{ here: 1 }])
  })

  test('whether something was stored is unknown once the order to store was sent, and only then', async () => {
    await once(between.listen(0, '127.0.0.1'), 'listening')
    await openAt((between.address() as AddressInfo).port)
    await expect(
      db.withAllRights(async query => {
        await query('select 1')
        cut()
        await query('select 1')
      }),
    ).rejects.toMatchObject({ status: 503, code: '08006' })
    isSilent = true
    await expect(db.withAllRights(query => query('select 1'))).rejects.toMatchObject({
      status: 500,
      code: 'unknown_outcome',
    })
    isSilent = false
    expect(await db.withAllRights(query => query('select 1 as back'))).toEqual([{ back: 1 }])
  })
})
