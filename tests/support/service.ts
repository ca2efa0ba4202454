/** A running service of its own for a test file: fresh data, free port. */
import { cpSync, existsSync, mkdtempSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { schemaVersion } from '../../backend/server/database/prepare.ts'
import { type Service, startService } from '../../backend/server/server.ts'
import { readSettings } from '../../backend/server/settings.ts'

/** Creating a database takes seconds, copying one does not: the first test of a schema keeps a copy for the others. */
async function freshData(demo: boolean) {
  const kept = join(tmpdir(), `zantivo-test-${schemaVersion()}${demo ? '-demo' : ''}`)
  const own = mkdtempSync(join(tmpdir(), 'zantivo-'))
  if (!existsSync(kept)) {
    const making = mkdtempSync(join(tmpdir(), 'zantivo-'))
    const service = await startService(readSettings({ PORT: '0', DATA_DIR: making, DEMO: demo ? '1' : '0' }))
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

export async function testService({
  demo = false,
  dev = false,
  settings = {} as Record<string, string>,
} = {}): Promise<Service> {
  const data = await freshData(demo)
  const service = await startService(
    readSettings({ PORT: '0', DATA_DIR: data, DEMO: demo ? '1' : '0', ...settings }),
    { dev },
  )
  return {
    ...service,
    close: async () => {
      await service.close()
      rmSync(data, { recursive: true, force: true })
    },
  }
}
