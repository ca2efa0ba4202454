/** Counts the portions of each dish that the kitchen has to make. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { dishesToCook } from '../../domain/orders/readers.ts'
import { stateOf } from '../../domain/orders/states.ts'
import type { Order } from './records.ts'

/** Dishes with their portions, the most frequent first. */
export type Portions = [dish: string, portions: number][]

export function portionsToMake(orders: Pick<Order, 'items'>[], isShown: (dish: OrderLine) => boolean) {
  const dishes = orders.flatMap(order => dishesToCook(order.items)).filter(isShown)
  const count = (state: string): Portions => {
    const portions = new Map<string, number>()
    for (const dish of dishes)
      if (stateOf(dish) === state)
        portions.set(dish.nombre, (portions.get(dish.nombre) ?? 0) + (Math.trunc(dish.cantidad ?? 1) || 1))
    return [...portions].sort(([, a], [, b]) => b - a)
  }
  return { preparing: count('en_cocina'), waiting: count('en_espera') }
}
