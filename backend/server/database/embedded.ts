/** The embedded Postgres: a data folder and nothing else to install. */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { lockFolder } from '../folder-lock.mjs'
import { SettingsError } from '../settings.ts'
import { EmbeddedPostgres, Interrupted } from './embedded-postgres.ts'
import { type Driver, isAway, type Query, type Turn, unhurried, unknownOutcome } from './index.ts'
import { type Place, takeTurns } from './turns.ts'

/** The Postgres version of the embedded database; another version's files cannot be opened. */
const postgresVersion = '19'

const upkeepSeconds = 60

/** What was stopped for others gets twice the time when it is done again, but they never wait longer than this. */
const longestSlice = 2

/** A database that ends again and again is not the fault of others. */
const mostEnds = 3

/** Opening it takes a second, and whoever waits behind somebody who tried in vain need not try as well. */
const triedAgainAfter = 2000

export async function openEmbedded(dataDir: string): Promise<Driver> {
  const folder = join(dataDir, 'postgres')
  refuseOtherVersion(folder)
  const unlock = await keepToOurselves(dataDir).catch(error => {
    throw error instanceof SettingsError ? error : cannotOpen(folder, error)
  })
  const listeners = new Map<string, { hear: (payload: string) => void; missed?: () => void }[]>()

  const start = () =>
    EmbeddedPostgres.open(folder, (channel, payload) => {
      for (const { hear } of listeners.get(channel) ?? []) hear(payload)
    })
  let postgres = await makeDatabase(folder)
    .then(start)
    .catch(error => {
      unlock()
      throw cannotOpen(folder, error)
    })
  let closing = false
  let closed: Promise<void> | undefined
  const upkeep = setInterval(
    () =>
      inTurns(tidyUp, { rank: 3, seconds: upkeepSeconds, slice: 0.25 }).catch(error =>
        console.error('[database] upkeep', error),
      ),
    upkeepSeconds * 1000,
  )

  const turns = takeTurns()
  /** A database that has ended is opened again for the next one. */
  const inTurn = <Result>(place: Place, work: (postgres: EmbeddedPostgres) => Promise<Result>) =>
    turns.take(place, async () => {
      if (postgres.ended && !closing) await startAgain()
      return work(postgres)
    })

  let triedInVainAt = -Infinity
  async function startAgain() {
    if (performance.now() - triedInVainAt < triedAgainAfter) throw isAway()
    try {
      postgres = await start()
      for (const channel of listeners.keys()) await postgres.ask({ channel })
    } catch (error) {
      console.error('[database] it does not open:', error)
      if (!postgres.ended) await postgres.close().catch(() => {})
      triedInVainAt = performance.now()
      throw isAway()
    }
    for (const { missed } of [...listeners.values()].flat()) missed?.()
  }

  /** What is interrupted is done again from its start, until it has taken its time. */
  async function inTurns<Result>(work: (postgres: EmbeddedPostgres) => Promise<Result>, turn: Turn) {
    let { rank, seconds, slice = Infinity } = turn
    const { later = rank, who, device } = turn
    for (let ends = 0; ; ) {
      let start = 0
      try {
        return await inTurn({ rank, later, who, device }, async postgres => {
          const first = postgres.count + 1
          start = performance.now()
          const clock = setInterval(() => {
            // the changes of the one before are still being written to the disk
            if (postgres.isBefore(first)) start = performance.now()
            const taken = secondsSince(start)
            if (taken > seconds) postgres.stop(first, tookTooLong())
            else if (taken > slice && turns.isWanted(later)) postgres.stop(first, new Interrupted())
          }, 50)
          return work(postgres).finally(() => clearInterval(clock))
        })
      } catch (error) {
        if (!(error instanceof Interrupted)) throw error
        if (closing || (postgres.ended && ++ends > mostEnds)) throw isAway()
        seconds -= secondsSince(start)
        if (postgres.ended) continue
        rank = later
        slice = Math.min(2 * slice, longestSlice)
      }
    }
  }

  const driver: Driver = {
    withAllRights: async (work, turn = unhurried) => {
      let committed: Promise<unknown> | undefined
      const result = await inTurns(async postgres => {
        let isOver = false
        const query: Query = async (sql, values = []) => {
          // it would be put in the next transaction, with that one's rights
          if (isOver) throw new Error('This transaction is over')
          return postgres.ask({ sql, values })
        }
        // answers that say nothing need not be waited for
        postgres.ask({ sql: 'begin' }).catch(() => {})
        try {
          const result = await work(query)
          committed = postgres.ask({ sql: 'commit' })
          return result
        } catch (error) {
          postgres.ask({ sql: 'rollback' }).catch(() => {})
          throw error
        } finally {
          isOver = true
        }
      }, turn)
      await committed?.catch(error => {
        throw error.code ? error : unknownOutcome()
      })
      return result
    },
    ask: (questions, turn) =>
      driver.withAllRights(async query => {
        const answers = await Promise.all(questions().map(({ sql, values }) => query(sql, values)))
        return answers.at(-1) as never
      }, turn),
    listen: (channel, hear, missed) => {
      const others = listeners.get(channel)
      listeners.set(channel, [...(others ?? []), { hear, missed }])
      return inTurn({ rank: 0 }, async postgres => {
        if (!others) await postgres.ask({ channel })
      })
    },
    run: script =>
      inTurn({ rank: 0 }, async postgres => {
        await postgres.ask({ sql: `begin; ${script} commit` }).catch(async error => {
          await postgres.ask({ sql: 'rollback' }).catch(() => {})
          throw error
        })
      }),
    close: () => {
      clearInterval(upkeep)
      closing = true
      closed ??= inTurn({ rank: 9 }, async postgres => {
        if (!postgres.ended) await postgres.close()
        unlock()
      })
      return closed
    },
  }
  return driver
}

const secondsSince = (start: number) => (performance.now() - start) / 1000

const tookTooLong = () =>
  Object.assign(new Error('canceling statement due to statement timeout'), { code: '57014' })

/** Two processes on one embedded database would destroy it. */
async function keepToOurselves(dataDir: string) {
  const inUse = new SettingsError(
    `DATA_DIR: otro proceso de Zantivo ya trabaja con la carpeta ${dataDir}. ` +
      'Detén ese, indica otra carpeta, o usa un servidor Postgres (DATABASE_URL) para varios procesos.',
  )
  const lost = () => {
    console.error(inUse.message)
    process.exit(1)
  }
  const unlock = await lockFolder(dataDir, { lost })
  if (!unlock) throw inUse
  return unlock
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
  const [[code, signal]] = await Promise.all([once(maker, 'exit'), once(maker, 'disconnect')])
  // the system ends whoever takes too much
  if (signal) throw new Error('falta memoria: la primera vez hace falta 1 GB')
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
