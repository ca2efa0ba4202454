/** Orders for later go to the kitchen when their time has come, whether or not a till is open. */
import type { DatabaseJob } from './run.ts'

export const ordersForLater: DatabaseJob = {
  name: 'pedidos programados',
  every: 10_000,
  due: 'private.restaurants_with_due_orders()',
  task: 'private.send_due_orders',
  isUrgent: true,
}
