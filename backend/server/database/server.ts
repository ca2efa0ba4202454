/** A Postgres server, shared by any number of these processes. */
import { setTimeout } from 'node:timers/promises'
import postgres from 'postgres'
import { RequestError } from '../errors.ts'
import { SettingsError } from '../settings.ts'
import {
  type Driver,
  type Query,
  strangersChange,
  type Turn,
  unhurried,
  unknownOutcome,
  type Value,
} from './index.ts'
import { readSchema, versionOf } from './schema.ts'
import { takeTurns } from './turns.ts'

const oldestVersion = 15

interface Options {
  /** How many this process opens at most. */
  connections?: number
  /** A server that starts along with this process may need a while: how many seconds it gets. */
  patience?: number
}

export async function openServer(
  url: string,
  { connections = 20, patience = 60 }: Options = {},
): Promise<Driver> {
  const open = (most: number) => openLines(url, most)
  // One hears the messages. Orders, steps and what tells of them keep a third of the others to themselves: no list is
  // in their way, and a connection that has stored orders before does it in a tenth of the time.
  const forOrders = Math.ceil((connections - 1) / 3)
  const [orders, lists] = [open(forOrders), open(connections - 1 - forOrders)]
  const linesFor = ({ rank }: Turn) => (rank ? lists : orders)
  const close = async (timeout: number) => {
    await Promise.all([orders, lists].map(({ server }) => server.end({ timeout })))
  }
  await refuseUnfit(orders.server, patience).catch(async error => {
    await close(0)
    throw error
  })
  const isFrequent = findFrequent()
  let isCounted = false
  return {
    withAllRights: (work, turn = unhurried) => {
      const { server, turns, asTexts } = linesFor(turn)
      return turns.take(turn, async () => {
        let isStoring = false
        try {
          return (await server.begin(async transaction => {
            const query: Query = async (sql, values) =>
              [...(await transaction.unsafe(sql, values && asTexts(values)))] as never
            const limited = query(`set local statement_timeout = ${turn.seconds * 1000}`)
            const [, result] = await Promise.all([limited, work(query)])
            isStoring = true
            return result
          })) as never
        } catch (error) {
          if (isStoring && !isRefusal(error)) throw unknownOutcome()
          throw isLost(error) ? isAway() : error
        }
      })
    },
    ask: (questions, turn = unhurried) => {
      const { server, turns, asTexts } = linesFor(turn)
      return turns.take(turn, async () => {
        const limit = {
          sql: `select set_config('statement_timeout', $1, true)`,
          values: [`${turn.seconds}s`],
        }
        const asked = [limit, ...questions()].map(({ sql, values = [] }) =>
          server.unsafe(sql, asTexts(values), { prepare: isFrequent(sql, turn) }),
        )
        try {
          return [...((await server.batch(asked)).at(-1) as Iterable<never>)]
        } catch (error) {
          throw isLost(error) ? isAway() : error
        }
      })
    },
    listen: async (channel, hear, missed) => {
      let interrupted = false
      const listening = () => interrupted && missed?.()
      await orders.server.listen(channel, hear, listening, () => {
        interrupted = true
      })
      // now the others see this process too: of several that start together, the last one counts them all
      if (!isCounted) await warnOfShortage(orders.server, connections)
      isCounted = true
    },
    run: async script => {
      await orders.server.begin(transaction => transaction.unsafe(script).simple())
    },
    close: () => close(5),
  }
}

/** Connections to the server, and whose turn it is to use them. */
function openLines(url: string, most: number) {
  const server = postgres(url, {
    max: most,
    onnotice: () => {},
    connection: {
      // the database refuses the requests of a process that is older than its data
      application_name: `zantivo ${versionOf(readSchema()).version}`,
      // instants without a zone are read as UTC, as the embedded database does
      TimeZone: 'UTC',
      statement_timeout: unhurried.seconds * 1000,
    },
    // a server that was away is found again at once
    backoff: 0.5,
  })
  const text = 25
  /** Told their type, a statement need not ask for it first. */
  const asTexts = (values: Value[]) => values.map(value => server.typed(value, text))
  return { server, turns: takeTurns(most), asTexts }
}

const mostFrequent = 200
const frequentFor = 3600_000

/**
 * What pages ask again and again is prepared on each connection, which saves the server a fifth of its work. It takes
 * memory there, so only so much is: what strangers ask for could be anything.
 */
function findFrequent() {
  const asked = new Map<string, number>()
  let since = Date.now()
  return (sql: string, { rank }: Turn) => {
    if (Date.now() - since > frequentFor) {
      asked.clear()
      since = Date.now()
    }
    const times = (asked.get(sql) ?? 0) + 1
    if (times > 1 || (rank < strangersChange.rank && asked.size < mostFrequent)) asked.set(sql, times)
    return times > 10
  }
}

interface Problem {
  code?: string
  message: string
}

/** The server itself has answered; else the connection is lost, or the server is going down. */
const isRefusal = (problem: unknown) => /^(?!08|57P)[0-9A-Z]{5}$/.test((problem as Problem).code ?? '')

const isLost = (problem: unknown) => /^(CONNECT|E[A-Z]+$)/.test((problem as Problem).code ?? '')

const isAway = () =>
  new RequestError(503, '08006', 'La base de datos no responde. Inténtalo de nuevo en unos segundos.')

async function refuseUnfit(server: postgres.Sql, patience: number) {
  const version = await firstAnswer(server, patience)
  if (version < oldestVersion)
    throw new SettingsError(
      `DATABASE_URL: el servidor Postgres es de la versión ${version}; hace falta la ${oldestVersion} o posterior.`,
    )
}

async function firstAnswer(server: postgres.Sql, patience: number): Promise<number> {
  const until = Date.now() + patience * 1000
  for (let tries = 0; ; tries++) {
    try {
      const [{ version }] = await server`select current_setting('server_version_num')::int / 10000 as version`
      return version
    } catch (error) {
      const { message } = error as Problem
      if (isRefusal(error) || Date.now() > until)
        throw new SettingsError(`DATABASE_URL: no se puede entrar en la base de datos: ${message}.`)
      if (!tries)
        console.log(`La base de datos no responde (${message}). Se sigue intentando durante ${patience} s.`)
      await setTimeout(500)
    }
  }
}

/** Processes open their connections as they need them, so it would only show on the busiest evening. */
async function warnOfShortage(server: postgres.Sql, connections: number) {
  const [{ most, processes, others }] = await server`
    select current_setting('max_connections')::int - current_setting('superuser_reserved_connections')::int as most,
      count(*) filter (where application_name like 'zantivo%' and query ilike 'listen%')::int as processes,
      count(*) filter (where application_name not like 'zantivo%')::int as others
    from pg_stat_activity where datid is not null`
  const wanted = processes * connections + others
  if (wanted > most)
    console.warn(
      `Pueden faltar conexiones: el servidor Postgres admite ${most}, y se le pueden pedir ${wanted} ` +
        `(${processes} procesos de Zantivo con ${connections} cada uno). ` +
        'Baja DATABASE_CONNECTIONS o sube max_connections en el servidor.',
    )
}
