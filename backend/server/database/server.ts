/** A Postgres server, shared by any number of these processes. */
import postgres from 'postgres'
import type { Driver, Query } from './index.ts'

export async function openServer(url: string): Promise<Driver> {
  const server = postgres(url, { max: 20, onnotice: () => {}, connection: { application_name: 'zantivo' } })
  return {
    own: work =>
      server.begin(transaction => {
        const query: Query = async (sql, values) => [...(await transaction.unsafe(sql, values))] as never
        return work(query)
      }) as never,
    listen: async (channel, hear) => {
      await server.listen(channel, hear)
    },
    run: async script => {
      await server.unsafe(script).simple()
    },
    close: () => server.end({ timeout: 5 }),
  }
}
