/** Guests who have paid on their phones leave a free table when they have got everything, or after an hour. */
import type { DatabaseJob } from './run.ts'

export const paidTables: DatabaseJob = {
  name: 'mesas pagadas',
  every: 20_000,
  due: 'private.restaurants_with_paid_tables()',
  task: 'private.free_paid_table',
}
