/** A running service of its own for a test file: fresh data, free port. */
import { randomUUID } from 'node:crypto'
import { cpSync, existsSync, mkdtempSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import postgres from 'postgres'
import { fillDemo } from '../../backend/demo/index.ts'
import { ownVersion } from '../../backend/server/database/schema.ts'
import { type Service, startService } from '../../backend/server/server.ts'
import { readSettings } from '../../backend/server/settings.ts'
import { buildPages } from '../../scripts/make.mjs'

const newFolder = () => mkdtempSync(join(process.env.TEST_DATA || tmpdir(), 'zantivo-'))

/**
 * A folder with an embedded database that is ready for use. Creating one takes seconds, copying does not: the first test of a
 * schema keeps a copy for the others.
 */
export async function freshData() {
  const kept = join(tmpdir(), `zantivo-test-${ownVersion().version}`)
  const own = newFolder()
  if (!existsSync(kept)) {
    const making = mkdtempSync(join(tmpdir(), 'zantivo-'))
    const service = await startService(readSettings({ PORT: '0', DATA_DIR: making, DEMO: '0' }))
    await service.close()
    try {
      renameSync(making, kept)
    } catch {
      rmSync(making, { recursive: true }) // another test was first
    }
  }
  cpSync(kept, own, { recursive: true })
  return own
}

const readyForUse = 'ready_for_use'

/** On the Postgres server of the tests: what the others are copied from. */
export async function makeReadyDatabase(server: string) {
  const admin = postgres(`${server}/postgres`, { max: 1, onnotice: () => {} })
  const known = await admin.unsafe(`select from pg_database where datname = '${readyForUse}'`)
  if (!known.length) await admin.unsafe(`create database ${readyForUse}`)
  await admin.end()
  // the tests that failed run once more on the same server
  if (known.length) return
  const folder = newFolder()
  const service = await startService(
    readSettings({ PORT: '0', DATA_DIR: folder, DATABASE_URL: `${server}/${readyForUse}`, DEMO: '0' }),
  )
  await service.close()
  rmSync(folder, { recursive: true })
}

/** Each service gets one of its own. */
async function ownDatabase(server: string) {
  const name = `test_${randomUUID().replaceAll('-', '')}`
  const admin = postgres(`${server}/postgres`, { max: 1, onnotice: () => {} })
  await admin.unsafe(`create database ${name} template ${readyForUse} strategy file_copy`)
  return {
    url: `${server}/${name}`,
    drop: async () => {
      await admin.unsafe(`drop database ${name} with (force)`)
      await admin.end()
    },
  }
}

/** An empty database that is ready for use, as the settings that lead to it. */
export async function testData() {
  const server = process.env.TEST_DATABASE_URL
  const database = server ? await ownDatabase(server) : null
  const folder = database ? newFolder() : await freshData()
  return {
    // many tests share the server
    settings: { DATA_DIR: folder, DATABASE_URL: database?.url, DATABASE_CONNECTIONS: '8' },
    remove: async () => {
      await database?.drop()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

export interface Options {
  /**
   * With the demo restaurant; its last weeks take a while, and come when asked for. So do the others of the service, with those
   * who run it.
   */
  demo?: boolean | 'weeks' | 'others'
  /** With the pages, for a browser. */
  pages?: boolean
  settings?: Record<string, string>
}

export async function testService({
  demo = false,
  pages = false,
  settings = {},
}: Options = {}): Promise<Service> {
  // the first one of a change builds them, the others wait
  if (pages) await buildPages()
  const data = await testData()
  // with printers, or every till would tell that the kitchen gets no tickets
  const given = { PORT: '0', DEMO: '0', TRIAL_PRINTERS: '1', ...data.settings, ...settings }
  const service = await startService(readSettings(given))
  if (demo) await fillDemo(service.ground.db, { weeks: demo === 'weeks', others: demo === 'others' })
  return {
    ...service,
    close: async () => {
      await service.close()
      await data.remove()
    },
  }
}
