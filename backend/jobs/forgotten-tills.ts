/** A till that nobody has closed in the evening is closed at five in the morning. */
import type { DatabaseJob } from './run.ts'

export const forgottenTills: DatabaseJob = {
  name: 'cajas olvidadas',
  every: 300_000,
  due: 'private.restaurants_with_forgotten_tills()',
  task: 'private.close_forgotten_tills',
}
