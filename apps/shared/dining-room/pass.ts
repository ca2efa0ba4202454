/** The dishes that wait at the pass, and serving them. */
import { groupBy } from '../../../domain/group-by.ts'
import { serveDish } from '../../../domain/orders/kitchen-steps.ts'
import { dishesAtPass, type WaitingDish } from '../../../domain/orders/pass-list.ts'
import { serviceTime } from '../clock.ts'
import { derived } from '../derived.ts'
import { liveOrders, orders, tables } from './live.ts'
import type { Order } from './records.ts'

export const waitingDishes = derived(
  () => [orders.all(), tables.all(), Math.floor(serviceTime() / 60_000)],
  () => dishesAtPass(liveOrders(), tables.all()),
)

/**
 * Marks dishes as served: on the screen at once, then in their orders. What could not be stored comes back. Answers
 * whether all of it is stored.
 */
export async function serveDishes(dishes: WaitingDish[]) {
  const byOrder = groupBy(dishes, dish => dish.orderId)
  const answers = await Promise.all(
    Array.from(byOrder, ([id, served]) => orders.change(id, order => serveAll(order, served))),
  )
  return answers.every(({ error }) => !error)
}

function serveAll(order: Pick<Order, 'items' | 'estado' | 'pagado'>, dishes: WaitingDish[]) {
  let now = order
  for (const dish of dishes) now = { ...now, ...serveDish(now, dish) }
  return now.items === order.items ? null : { items: now.items, estado: now.estado }
}

let waitingBefore = 0

/** Whether dishes have begun to wait since it was asked last. */
export function haveBegunToWait() {
  const waiting = waitingDishes().length
  const begun = waiting > 0 && !waitingBefore
  waitingBefore = waiting
  return begun
}
