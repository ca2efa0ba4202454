/** The dishes that wait at the pass, and serving them. */
import { moveOf } from '../../../domain/orders/kitchen-steps.ts'
import { dishesAtPass, type WaitingDish } from '../../../domain/orders/pass-list.ts'
import { serviceTime } from '../clock.ts'
import { derived } from '../derived.ts'
import { stepOn } from '../take-step.ts'
import { liveOrders, orders, tables } from './live.ts'

export const waitingDishes = derived(
  () => [orders.all(), tables.all(), Math.floor(serviceTime() / 60_000)],
  () => dishesAtPass(liveOrders(), tables.all()),
)

/** Marks dishes as served: on the screen at once, then in their orders. What could not be stored comes back. */
export async function serveDishes(dishes: WaitingDish[]) {
  const platos = dishes.flatMap(({ orderId, label: _, ...seen }) => moveOf(orderId, seen, 'servido') ?? [])
  const ids = [...new Set(platos.map(({ comanda_id }) => comanda_id))]
  const { error } = await stepOn(orders, ids, { que: 'mover', platos })
  return !error
}

let waitingBefore = 0

/** Whether dishes have begun to wait since it was asked last. */
export function haveBegunToWait() {
  const waiting = waitingDishes().length
  const begun = waiting > 0 && !waitingBefore
  waitingBefore = waiting
  return begun
}
