/** Which dishes concern this screen: those of the stations that are chosen on it. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { dishesOf } from '../../domain/orders/readers.ts'
import { routing } from '../../domain/orders/stations.ts'
import * as urgency from '../../domain/orders/urgency.ts'
import type { Product } from './records.ts'
import { page } from './state.ts'

let routes: ReturnType<typeof routing>
let routed: Product[] | undefined

/** Whether a dish belongs to the chosen stations. It is asked only while some are chosen. */
export function routesToSelection(dish: OrderLine) {
  if (routed !== page.productList) {
    routed = page.productList
    routes = routing({
      stations: page.stationsById,
      products: page.productList,
      menuDishes: page.menuSlotsById,
    })
  }
  return routes(dish, page.selectedStations)
}

export const itemsConcernSelection = (lines: OrderLine[]) =>
  !page.selectedStations.size || lines.some(line => dishesOf(line).some(routesToSelection))

export const isUrgentOrder = (order: { urgente: boolean; items: OrderLine[] }) =>
  urgency.isUrgentOrder(order, page.priorityCategoryIds)
