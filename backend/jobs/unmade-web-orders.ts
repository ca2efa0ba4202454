/** Guests' data in orders that were never made are forgotten. */
import type { DatabaseJob } from './run.ts'

export const unmadeWebOrders: DatabaseJob = {
  name: 'pedidos sin pagar',
  every: 600_000,
  due: 'private.restaurants_with_unmade_orders()',
  task: 'private.forget_unmade_orders',
}
