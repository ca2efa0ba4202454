/** The kitchen's poll of its live orders: how much of the database's own pace is left through HTTP. */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { cpSync } from 'node:fs'
import { pins } from '../../backend/demo/restaurant.ts'
import type { Caller, Question } from '../../backend/server/database/index.ts'
import { startService } from '../../backend/server/server.ts'
import { readSettings } from '../../backend/server/settings.ts'
import { type Figure, median } from './figures.ts'
import { recordRequests } from './pages.ts'
import { fullHouse } from './restaurant.ts'
import { ask, signIn, temporaryFolder } from './service.ts'

const seconds = 2
const rounds = 3
const screens = 8

/**
 * Finds out what the kitchen page asks, catches the question that this becomes for the database,
 * and then measures three paces in turn: through HTTP, directly as the same caller, and directly
 * with full permissions.
 */
export async function measurePoll(): Promise<Figure[]> {
  const folder = temporaryFolder()
  cpSync(await fullHouse(), folder, { recursive: true })
  // in this process, so that the database can be asked directly as well
  const service = await startService(readSettings({ PORT: '0', DATA_DIR: folder }))
  const { db } = service.ground
  const token = await signIn(service.url, pins.kitchen)
  const { kitchen } = await recordRequests(service.url)
  const poll = kitchen.find(address => address.startsWith('/rest/comandas')) as string

  let asked: { caller: Caller; question: Question } | undefined
  const { list } = db
  // Stands in for `list` during one request, to keep the caller and the question. The real one is
  // put back before anything is measured.
  db.list = (caller, question) => {
    asked = { caller, question: question() }
    return list(caller, question)
  }
  await ask(service.url, poll, token)
  db.list = list
  if (!asked) throw new Error('The poll asked nothing of the database')
  const { caller, question } = asked

  const paces = { http: [] as number[], caller: [] as number[], own: [] as number[] }
  for (let round = 0; round < rounds; round++) {
    // This same file runs as the child and takes the branch at its end. Waiting for its exit
    // leaves the processors free for the direct measurements.
    const pages = fork(import.meta.filename, [service.url + poll, token])
    paces.http.push((await once(pages, 'message'))[0])
    await once(pages, 'exit')
    paces.caller.push(await pace(() => list(caller, () => question)))
    paces.own.push(await pace(() => db.ask(() => [question])))
  }
  await service.close()
  // Follows the order in which the keys of `paces` are written; a new key there must be matched
  // here.
  const [http, direct, own] = Object.values(paces).map(median)
  return [
    {
      what: 'Consulta de la cocina, directa con los permisos de quien pregunta',
      measured: direct,
      unit: '/s',
    },
    { what: 'Consulta de la cocina, directa con todos los permisos', measured: own, unit: '/s' },
    { what: 'Consulta de la cocina, por HTTP', measured: http, least: direct / 2, unit: '/s' },
  ]
}

/** How often a second it can be done, by several at once. */
async function pace(work: () => Promise<unknown>) {
  // Work begun in time is finished after it, so the real duration divides: 1000 done in 2.5
  // seconds are 400 a second, not 500.
  const from = performance.now()
  let done = 0
  const again = async () => {
    while (performance.now() - from < seconds * 1000) {
      await work()
      done++
    }
  }
  await Promise.all(Array.from({ length: screens }, again))
  return (done * 1000) / (performance.now() - from)
}

/** The kitchen screens are a process of their own. */
if (process.argv[1] === import.meta.filename) {
  const [address, token] = process.argv.slice(2)
  // Exits only from the callback, when the figure has been handed over; `address` already holds
  // the service's url.
  process.send?.(await pace(() => ask('', address, token)), () => process.exit())
}
