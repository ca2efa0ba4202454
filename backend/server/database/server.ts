/** A Postgres server, shared by any number of these processes. */
import postgres from 'postgres'
import { SettingsError } from '../settings.ts'
import { type Driver, longestSeconds, type Query } from './index.ts'
import { readSchema, versionOf } from './schema.ts'

const oldestVersion = 15

export async function openServer(url: string): Promise<Driver> {
  // instants without a zone are read as UTC, as the embedded database does
  const connection = {
    // the database refuses the requests of a process that is older than its data
    application_name: `zantivo ${versionOf(readSchema()).version}`,
    TimeZone: 'UTC',
    statement_timeout: longestSeconds * 1000,
  }
  const server = postgres(url, {
    max: 20,
    onnotice: () => {},
    connection,
    // a server that was away is found again at once
    backoff: 0.5,
  })
  await refuseUnfit(server).catch(async error => {
    await server.end({ timeout: 0 })
    throw error
  })
  return {
    own: work =>
      server.begin(transaction => {
        const query: Query = async (sql, values) => [...(await transaction.unsafe(sql, values))] as never
        return work(query)
      }) as never,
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

async function refuseUnfit(server: postgres.Sql) {
  const [{ version }] =
    await server`select current_setting('server_version_num')::int / 10000 as version`.catch(
      ({ message }) => {
        throw new SettingsError(`DATABASE_URL: no se puede entrar en la base de datos: ${message}.`)
      },
    )
  if (version < oldestVersion)
    throw new SettingsError(
      `DATABASE_URL: el servidor Postgres es de la versión ${version}; hace falta la ${oldestVersion} o posterior.`,
    )
}
