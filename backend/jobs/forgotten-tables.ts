/** A table at which somebody has only scanned the code is free again once the phones are gone. */
import type { DatabaseJob } from './run.ts'

export const forgottenTables: DatabaseJob = {
  name: 'mesas olvidadas',
  every: 60_000,
  due: 'private.restaurants_with_forgotten_tables()',
  task: 'private.free_forgotten_tables',
}
