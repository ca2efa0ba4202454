/** Health scores: the work of the restaurants is counted day by day, for whoever looks after them. */
import type { DatabaseJob } from './run.ts'

export const healthScores: DatabaseJob = {
  name: 'salud de los restaurantes',
  every: 300_000,
  due: 'private.restaurants_with_days_to_count()',
  task: 'private.count_days',
}
