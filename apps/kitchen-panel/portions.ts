/** Counts the portions of each dish that the kitchen has to make. */
import type { KeptOption, OrderLine } from '../../domain/orders/order-line.ts'
import { dishesToCook, keptOptions, nameWithOptions, wishesIn } from '../../domain/orders/readers.ts'
import { stateOf } from '../../domain/orders/states.ts'
import type { Order } from './records.ts'

/** Dishes with their portions, the most frequent first. */
export type Portions = [dish: string, portions: number][]

/** Small and large ones are counted apart. */
export function portionsToMake(
  orders: Pick<Order, 'items'>[],
  isShown: (dish: OrderLine) => boolean,
  isSize: (option: KeptOption) => boolean,
) {
  const nameOf = (dish: OrderLine) => {
    const options = dish.es_menu ? keptOptions(dish) : wishesIn(dish).options
    return nameWithOptions({
      name: dish.nombre,
      options: options.filter(isSize).map(({ nombre }) => nombre),
    })
  }
  const dishes = orders.flatMap(order => dishesToCook(order.items)).filter(isShown)
  const count = (state: string): Portions => {
    const portions = new Map<string, number>()
    for (const dish of dishes)
      if (stateOf(dish) === state) {
        const name = nameOf(dish)
        portions.set(name, (portions.get(name) ?? 0) + (Math.trunc(dish.cantidad ?? 1) || 1))
      }
    return [...portions].sort(([, a], [, b]) => b - a)
  }
  return { preparing: count('en_cocina'), waiting: count('en_espera') }
}
