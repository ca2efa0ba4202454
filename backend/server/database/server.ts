/** A Postgres server, shared by any number of these processes. */
import { setTimeout } from 'node:timers/promises'
import postgres from 'postgres'
import { SettingsError } from '../settings.ts'
import {
  type Driver,
  isAway,
  type Query,
  type Question,
  type Turn,
  unhurried,
  unknownOutcome,
  usualList,
  type Value,
} from './index.ts'
import { ownVersion } from './schema.ts'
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
  // One hears the messages. Orders, steps and what tells of them keep a third of the others to themselves: no list is
  // in their way, and a connection that has stored orders before does it in a tenth of the time.
  const forOrders = Math.ceil((connections - 1) / 3)
  const orders = openLines(url, forOrders, unhurried.seconds)
  const lists = openLines(url, connections - 2 - forOrders, usualList.seconds)
  // small questions go out together: the database need not wake up for each of them
  const small = openLines(url, 1, usualList.seconds, smallAtOnce)
  const departure = takeTogether(smallEvery)
  const linesFor = ({ rank }: Turn) => (rank ? lists : orders)
  const close = async (timeout: number) => {
    await Promise.all([orders, lists, small].map(({ server }) => server.end({ timeout })))
  }
  await refuseUnfit(orders.server, patience).catch(async error => {
    await close(0)
    throw error
  })
  let isCounted = false
  return {
    withAllRights: (work, turn = unhurried) => {
      const { server, turns, asTexts, limit } = linesFor(turn)
      return turns.take(turn, async () => {
        let isStoring = false
        try {
          return (await server.begin(async transaction => {
            const query: Query = async (sql, values) =>
              [...(await transaction.unsafe(sql, values && asTexts(values)))] as never
            const limited = limit(turn).map(({ sql, values }) => query(sql, values))
            const [result] = await Promise.all([work(query), ...limited])
            isStoring = true
            return result
          })) as never
        } catch (error) {
          if (isStoring && !isRefusal(error)) throw unknownOutcome()
          throw forCaller(error)
        }
      })
    },
    ask: (questions, turn = unhurried) => {
      const { server, turns, asTexts, limit } = turn.isSmall ? small : linesFor(turn)
      return turns.take(turn, async () => {
        if (turn.isSmall) await departure()
        const ask = async () => {
          const asked = [...limit(turn), ...questions()].map(({ sql, values = [], prepared = false }) =>
            server.unsafe(sql, asTexts(values), { prepare: prepared }),
          )
          return [...((await server.batch(asked)).at(-1) as Iterable<never>)]
        }
        try {
          // on the same line, somebody who was refused had been the first to prepare it
          return await ask().catch(error => (isUnprepared(error) ? ask() : Promise.reject(error)))
        } catch (error) {
          throw forCaller(error)
        }
      })
    },
    listen: async (channel, hear, missed) => {
      let interrupted = false
      const listening = () => {
        if (interrupted) missed?.()
        interrupted = false
      }
      try {
        await orders.server.listen(channel, hear, listening, () => {
          interrupted = true
        })
        // now the others see this process too: of several that start together, the last one counts them all
        if (!isCounted) await warnOfShortage(orders.server, connections)
        isCounted = true
      } catch (error) {
        throw forCaller(error)
      }
    },
    run: async script => {
      // a new version's changes of a large database take their time
      const { server } = openLines(url, 1, 0)
      try {
        await server.begin(transaction => transaction.unsafe(script).simple())
      } finally {
        await server.end()
      }
    },
    close: () => close(5),
  }
}

/** Whoever is silent for so much longer than a question may take has gone; the system would wait for it a quarter of an hour. */
const silenceSeconds = 5

/**
 * Connections to the server, and whose turn it is to use them. Work has `seconds`, unless its turn says otherwise; with 0
 * it has no end.
 */
function openLines(url: string, most: number, seconds: number, atOnce = most) {
  const server = postgres(url, {
    max: most,
    onnotice: () => {},
    connection: {
      // the database refuses the requests of a process that is older than its data
      application_name: `zantivo ${ownVersion().version}`,
      // instants without a zone are read as UTC, as the embedded database does
      TimeZone: 'UTC',
      statement_timeout: seconds * 1000,
      // compiling a short question takes longer than answering it; the client would leave out `false`
      jit: 'off',
    },
    query_timeout: seconds && seconds + silenceSeconds,
    connect_timeout: 10,
    // the line on which messages are heard says nothing for hours, and must not be dead meanwhile
    keep_alive: 15,
    // a server that was away is found again at once
    backoff: 0.5,
  })
  const text = 25
  /** Told their type, a statement need not ask for it first. */
  const asTexts = (values: Value[]) => values.map(value => server.typed(value, text))
  const limit = (turn: Turn): Question[] =>
    turn.seconds === seconds
      ? []
      : [{ sql: `select set_config('statement_timeout', $1, true)`, values: [`${turn.seconds}s`] }]
  return { server, turns: takeTurns(atOnce), asTexts, limit }
}

const smallAtOnce = 200
const smallEvery = 50

/** Whoever asks within so many milliseconds goes on at the same moment. */
function takeTogether(milliseconds: number) {
  let next: Promise<void> | undefined
  return () => {
    next ??= setTimeout(milliseconds).then(() => {
      next = undefined
    })
    return next
  }
}

interface Problem {
  code?: string
  message: string
  severity?: string
}

/** The server itself has answered; else the connection is lost, or the server is going down. */
const isRefusal = (problem: unknown) =>
  /^(?!08|57P|E[A-Z]+$)[0-9A-Z]{5}$/.test((problem as Problem).code ?? '')

const isUnprepared = (problem: unknown) => (problem as Problem).code === '26000'

/** What is fatal ends a connection, or lets none begin. */
const isLost = (problem: unknown) => {
  const { code = '', severity } = problem as Problem
  return severity === 'FATAL' || /^(CONNECT|QUERY_TIMEOUT|E[A-Z_]+$)/.test(code)
}

function forCaller(problem: unknown) {
  if (!isLost(problem)) return problem
  // a password that is no longer right: whoever runs the service must hear of it, and nobody else
  if (isRefusal(problem)) console.error('[database]', (problem as Problem).message)
  return isAway()
}

async function refuseUnfit(server: postgres.Sql, patience: number) {
  const { version, encoding, name } = await firstAnswer(server, patience)
  if (version < oldestVersion)
    throw new SettingsError(
      `DATABASE_URL: el servidor Postgres es de la versión ${version}; hace falta la ${oldestVersion} o posterior.`,
    )
  if (encoding !== 'UTF8')
    throw new SettingsError(
      `DATABASE_URL: la base de datos «${name}» guarda los textos en ${encoding}, donde no caben todos. ` +
        'Crea una en UTF-8: createdb --template=template0 --encoding=UTF8 --owner=<usuario> <nombre>.',
    )
}

interface Server {
  version: number
  encoding: string
  name: string
}

async function firstAnswer(server: postgres.Sql, patience: number) {
  const until = Date.now() + patience * 1000
  for (let tries = 0; ; tries++) {
    try {
      const [found] = await server<Server[]>`
        select current_setting('server_version_num')::int / 10000 as version,
          current_setting('server_encoding') as encoding, current_database() as name`
      return found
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
