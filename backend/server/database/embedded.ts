/** The embedded Postgres: a data folder and nothing else to install. */
import { existsSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { PGlite } from '@electric-sql/pglite'
import { SettingsError } from '../settings.ts'
import { lockFolder } from './folder-lock.ts'
import type { Driver, Query } from './index.ts'

/** The Postgres version of the embedded database; another version's files cannot be opened. */
const postgresVersion = '19'

export async function openEmbedded(dataDir: string): Promise<Driver> {
  const folder = join(dataDir, 'postgres')
  refuseOtherVersion(folder)
  const unlock = await lockFolder(dataDir)
  const postgres = await open(folder)
  return {
    own: work =>
      postgres.transaction(transaction => {
        const query: Query = async (sql, values) => (await transaction.query(sql, values)).rows as never
        return work(query)
      }),
    listen: async (channel, hear) => {
      await postgres.listen(channel, hear)
    },
    run: async script => {
      await postgres.transaction(transaction => transaction.exec(script))
    },
    close: async () => {
      await postgres.close()
      await unlock()
    },
  }
}

/** A new database gets its name once it is whole, so that a start that was cut short leaves none behind. */
async function open(folder: string) {
  if (!existsSync(folder)) {
    const unfinished = `${folder}.new`
    rmSync(unfinished, { recursive: true, force: true })
    await (await PGlite.create(unfinished)).close()
    renameSync(unfinished, folder)
  }
  return PGlite.create(folder)
}

function refuseOtherVersion(folder: string) {
  const file = join(folder, 'PG_VERSION')
  if (!existsSync(file)) return
  const found = readFileSync(file, 'utf8').trim()
  if (found === postgresVersion) return
  throw new SettingsError(
    `DATA_DIR: la carpeta ${folder} es de otra versión de la base de datos (${found}, aquí ${postgresVersion}). ` +
      'No se ha tocado. Arranca con la versión de Zantivo que la creó, o indica otra carpeta en DATA_DIR.',
  )
}
