/** The embedded Postgres: a data folder and nothing else to install. */
import { openFolder } from './embedded-folder.ts'
import { type LastingPostgres, openLasting } from './embedded-lasting.ts'
import { type EmbeddedPostgres, Interrupted } from './embedded-postgres.ts'
import { type Driver, isAway, type Query, type Turn, unhurried, unknownOutcome } from './index.ts'
import { type Place, type Turns, takeTurns } from './turns.ts'

const upkeepSeconds = 60

/** What was stopped for others gets twice the time when it is done again, but they never wait longer than this. */
const longestSlice = 2

/** A database that ends again and again is not the fault of others. */
const mostEnds = 3

type Work<Result> = (postgres: EmbeddedPostgres) => Promise<Result>

export async function openEmbedded(dataDir: string): Promise<Driver> {
  const { database, unlock } = await openFolder(dataDir, openLasting)
  const turns = takeTurns()
  const inTurn = <Result>(place: Place, work: Work<Result>) =>
    turns.take(place, async () => work(await database.current()))
  const upkeep = setInterval(
    () =>
      inSlices(database, turns, tidyUp, { rank: 3, seconds: upkeepSeconds, slice: 0.25 }).catch(error =>
        console.error('[database] upkeep', error),
      ),
    upkeepSeconds * 1000,
  )
  let closed: Promise<void> | undefined

  const driver: Driver = {
    withAllRights: async (work, turn = unhurried) => {
      const inTransaction = (postgres: EmbeddedPostgres) => transaction(postgres, work)
      const { result, committed } = await inSlices(database, turns, inTransaction, turn)
      await committed.catch(error => {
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
      const isNew = database.addListener(channel, { hear, missed })
      return inTurn({ rank: 0 }, async postgres => {
        if (isNew) await postgres.ask({ channel })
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
      database.isClosing = true
      closed ??= inTurn({ rank: 9 }, async postgres => {
        if (!postgres.ended) await postgres.close()
        unlock()
      })
      return closed
    },
  }
  return driver
}

/** Lets others go first after a while. What is interrupted is done again from its start, until it has taken its time. */
async function inSlices<Result>(database: LastingPostgres, turns: Turns, work: Work<Result>, turn: Turn) {
  let { rank, seconds, slice = Infinity } = turn
  const { later = rank, who, device } = turn
  for (let ends = 0; ; ) {
    let start = 0
    try {
      return await turns.take({ rank, later, who, device }, async () => {
        const postgres = await database.current()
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
      if (database.isClosing || (database.ended && ++ends > mostEnds)) throw isAway()
      seconds -= secondsSince(start)
      if (database.ended) continue
      rank = later
      slice = Math.min(2 * slice, longestSlice)
    }
  }
}

const secondsSince = (start: number) => (performance.now() - start) / 1000

const tookTooLong = () =>
  Object.assign(new Error('canceling statement due to statement timeout'), { code: '57014' })

/** The answer is there before all of it is stored: others need not wait for that. */
async function transaction<Result>(postgres: EmbeddedPostgres, work: (query: Query) => Promise<Result>) {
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
    return { result, committed: postgres.ask({ sql: 'commit' }) }
  } catch (error) {
    postgres.ask({ sql: 'rollback' }).catch(() => {})
    throw error
  } finally {
    isOver = true
  }
}

/** What a Postgres server does by itself: keeps its log short, gives the room of old rows back, counts the rows. */
async function tidyUp(postgres: EmbeddedPostgres) {
  await postgres.ask({ sql: 'checkpoint' })
  const [table] = await postgres.ask<{ name: string }>({ sql: untidiest, values: [] })
  if (table) await postgres.ask({ sql: `vacuum (analyze) ${table.name}` })
}

const untidiest = `select relid::regclass::text as name from pg_stat_user_tables
  where n_dead_tup > 50 + 0.2 * n_live_tup or n_mod_since_analyze > 50 + 0.1 * n_live_tup
  order by n_dead_tup + n_mod_since_analyze desc limit 1`
