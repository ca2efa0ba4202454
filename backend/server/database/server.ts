/** A Postgres server, shared by any number of these processes. */
import { setTimeout } from 'node:timers/promises'
import postgres from 'postgres'
import { RequestError } from '../errors.ts'
import { SettingsError } from '../settings.ts'
import { type Driver, type Query, unhurried, unknownOutcome } from './index.ts'
import { readSchema, versionOf } from './schema.ts'
import { takeTurns } from './turns.ts'

const oldestVersion = 15
const connections = 20

/** A server that starts along with this process may need a while; `patience` is how many seconds it gets. */
export async function openServer(url: string, patience = 60): Promise<Driver> {
  // instants without a zone are read as UTC, as the embedded database does
  const connection = {
    // the database refuses the requests of a process that is older than its data
    application_name: `zantivo ${versionOf(readSchema()).version}`,
    TimeZone: 'UTC',
    statement_timeout: unhurried.seconds * 1000,
  }
  const server = postgres(url, {
    max: connections,
    onnotice: () => {},
    connection,
    // a server that was away is found again at once
    backoff: 0.5,
  })
  await refuseUnfit(server, patience).catch(async error => {
    await server.end({ timeout: 0 })
    throw error
  })
  const turns = takeTurns(connections)
  return {
    own: (work, turn = unhurried) =>
      turns.take(turn, async () => {
        let isStoring = false
        try {
          return (await server.begin(async transaction => {
            const query: Query = async (sql, values) => [...(await transaction.unsafe(sql, values))] as never
            const limited = query(`set local statement_timeout = ${turn.seconds * 1000}`)
            const [, result] = await Promise.all([limited, work(query)])
            isStoring = true
            return result
          })) as never
        } catch (error) {
          if (isStoring && !isRefusal(error)) throw unknownOutcome()
          throw isLost(error) ? isAway() : error
        }
      }),
    listen: async (channel, hear, missed) => {
      let interrupted = false
      const listening = () => interrupted && missed?.()
      await server.listen(channel, hear, listening, () => {
        interrupted = true
      })
    },
    run: async script => {
      await server.begin(transaction => transaction.unsafe(script).simple())
    },
    close: () => server.end({ timeout: 5 }),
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
