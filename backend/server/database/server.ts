/** A Postgres server, shared by any number of these processes. */
import postgres from 'postgres'
import type { Driver, Query } from './index.ts'

export async function openServer(url: string): Promise<Driver> {
  // instants without a zone are read as UTC, as the embedded database does
  const connection = { application_name: 'zantivo', TimeZone: 'UTC' }
  const server = postgres(url, { max: 20, onnotice: () => {}, connection })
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
