/** Orders for later go to the kitchen when their time has come, whether or not a till is open. */
import type { DatabaseJob } from './run.ts'

export const ordersForLater: DatabaseJob = {
  name: 'pedidos programados',
  every: 10_000,
  due: 'private.due_orders()',
  task: 'private.send_due_order',
  isUrgent: true,
}
