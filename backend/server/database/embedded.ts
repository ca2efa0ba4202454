/** The embedded Postgres: a data folder and nothing else to install. */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { SettingsError } from '../settings.ts'
import { EmbeddedPostgres } from './embedded-postgres.ts'
import { lockFolder } from './folder-lock.ts'
import { type Driver, longestSeconds, type Query } from './index.ts'
import { takeTurns } from './turns.ts'

/** The Postgres version of the embedded database; another version's files cannot be opened. */
const postgresVersion = '19'

const upkeepSeconds = 60

export async function openEmbedded(dataDir: string, patience = longestSeconds): Promise<Driver> {
  const folder = join(dataDir, 'postgres')
  refuseOtherVersion(folder)
  const unlock = await lockFolder(dataDir)
  const listeners = new Map<string, { hear: (payload: string) => void; missed?: () => void }>()

  const start = () =>
    EmbeddedPostgres.open(folder, (channel, payload) => listeners.get(channel)?.hear(payload))
  let postgres = await makeDatabase(folder)
    .then(start)
    .catch(async error => {
      await unlock()
      throw cannotOpen(folder, error)
    })
  let closing = false
  const upkeep = setInterval(
    () => inTurn(tidyUp).catch(error => console.error('[database] upkeep', error)),
    upkeepSeconds * 1000,
  )

  const turn = takeTurns()
  /** A database that had to be cut off is opened again for the next one. */
  const inTurn = <Result>(work: (postgres: EmbeddedPostgres) => Promise<Result>, patient?: boolean) =>
    turn(async () => {
      if (postgres.ended && !closing) await startAgain()
      return work(postgres)
    }, patient)

  async function startAgain() {
    postgres = await start()
    for (const channel of listeners.keys()) await postgres.ask({ channel })
    for (const { missed } of listeners.values()) missed?.()
  }

  return {
    own: async (work, patient) => {
      let committed: Promise<unknown> | undefined
      const result = await inTurn(async postgres => {
        let isOver = false
        const query: Query = async (sql, values = []) => {
          // it would be put in the next transaction, with that one's rights
          if (isOver) throw new Error('This transaction is over')
          return postgres.ask({ sql, values }, patience)
        }
        // answers that say nothing need not be waited for
        postgres.ask({ sql: 'begin' }).catch(() => {})
        try {
          const result = await work(query)
          committed = postgres.ask({ sql: 'commit' }, patience)
          return result
        } catch (error) {
          postgres.ask({ sql: 'rollback' }).catch(() => {})
          throw error
        } finally {
          isOver = true
        }
      }, patient)
      await committed
      return result
    },
    listen: (channel, hear, missed) => {
      listeners.set(channel, { hear, missed })
      return inTurn(async postgres => {
        await postgres.ask({ channel })
      })
    },
    run: script =>
      inTurn(async postgres => {
        await postgres.ask({ sql: `begin; ${script} commit` }).catch(async error => {
          await postgres.ask({ sql: 'rollback' }).catch(() => {})
          throw error
        })
      }),
    close: async () => {
      clearInterval(upkeep)
      closing = true
      await inTurn(postgres => postgres.close(), true)
      await unlock()
    },
  }
}

/** A new database gets its name once it is whole, so that a start that was cut short leaves none behind. */
async function makeDatabase(folder: string) {
  if (existsSync(folder)) return
  const unfinished = `${folder}.new`
  rmSync(unfinished, { recursive: true, force: true })
  const maker = fork(join(import.meta.dirname, 'embedded-new.mjs'), [unfinished])
  let problem: object = new Error('no se ha podido crear')
  maker.once('message', told => {
    problem = told as object
  })
  const [[code]] = await Promise.all([once(maker, 'exit'), once(maker, 'disconnect')])
  if (code !== 0) throw problem
  renameSync(unfinished, folder)
}

/** `errno` 51 is the embedded system's word for a full disk. */
const cannotOpen = (folder: string, { message, errno }: { message?: string; errno?: number }) =>
  new SettingsError(
    `DATA_DIR: no se puede abrir la base de datos en ${folder}: ${errno === 51 ? 'el disco está lleno' : message}.`,
  )

/** What a Postgres server does by itself: keeps its log short, gives the room of old rows back, counts the rows. */
async function tidyUp(postgres: EmbeddedPostgres) {
  await postgres.ask({ sql: 'checkpoint' })
  const [table] = await postgres.ask<{ name: string }>({ sql: untidiest, values: [] })
  if (table) await postgres.ask({ sql: `vacuum (analyze) ${table.name}` })
}

const untidiest = `select relid::regclass::text as name from pg_stat_user_tables
  where n_dead_tup > 50 + 0.2 * n_live_tup or n_mod_since_analyze > 50 + 0.1 * n_live_tup
  order by n_dead_tup + n_mod_since_analyze desc limit 1`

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
