/** The running system of a test file: its service with the database, and a browser for the pages. */
import type { Browser } from 'playwright-core'
import { afterAll, beforeAll } from 'vitest'
import type { Database, Value } from '../../backend/server/database/index.ts'
import type { Service } from '../../backend/server/server.ts'
import { type Options, testService } from './service.ts'

export let service: Service
export let db: Database
export let browser: Browser

/** Said once at the top of a file: the service is there from its first `beforeAll` to its last `afterAll`. */
export function startService(options: Options = {}) {
  beforeAll(() => start(options))
  afterAll(() => service?.close())
}

/** The same with the pages, and a browser that opens them. It stays open for the files that come after this one. */
export function startSite(options: Options = {}) {
  beforeAll(async () => {
    const { openBrowser } = await import('./browser.ts')
    const known = browser?.isConnected() ? browser : openBrowser()
    ;[browser] = await Promise.all([known, start({ pages: true, ...options })])
  })
  afterAll(() =>
    Promise.all([...(browser?.contexts().map(context => context.close()) ?? []), service?.close()]),
  )
}

async function start(options: Options) {
  service = await testService(options)
  db = service.ground.db
}

/** Asks the file's database, past all access rules. */
export const sql = <Row = Record<string, unknown>>(text: string, ...values: Value[]) =>
  db.withAllRights(query => query<Row>(text, values))
