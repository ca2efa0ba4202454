/** The running system of a test file: its service, its database, and a browser for its pages. */
import type { Browser } from 'playwright-core'
import { afterAll, beforeAll } from 'vitest'
import type { Value } from '../../backend/server/database/index.ts'
import type { Service } from '../../backend/server/server.ts'
import { openBrowser } from './browser.ts'
import { type Options, testService } from './service.ts'

export let service: Service
export let browser: Browser

/** Said once at the top of a file; service and browser are there from its first `beforeAll` to its last `afterAll`. */
export function startSite(options: Options = {}) {
  beforeAll(async () => {
    ;[service, browser] = await Promise.all([testService({ pages: true, ...options }), openBrowser()])
  })
  afterAll(() => Promise.all([browser?.close(), service?.close()]))
}

/** Asks the file's database, past all access rules. */
export const sql = <Row = Record<string, unknown>>(text: string, ...values: Value[]) =>
  service.ground.db.withAllRights(query => query<Row>(text, values))
