/** Which dishes concern this screen: those of the stations that are chosen on it. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { dishesOf } from '../../domain/orders/readers.ts'
import { routing } from '../../domain/orders/stations.ts'
import * as urgency from '../../domain/orders/urgency.ts'
import { page } from './state.ts'

let routes = (_dish: OrderLine, _chosen: ReadonlySet<string>) => false

/** To be called when the stations and the menu have been read. */
export function learnRouting() {
  const { stationsById: stations, productList: products, menuSlotsById: menuDishes } = page
  routes = routing({ stations, products, menuDishes })
}

/** Whether a dish belongs to the chosen stations. It is asked only while some are chosen. */
export const routesToSelection = (dish: OrderLine) => routes(dish, page.selectedStations)

export const itemsConcernSelection = (lines: OrderLine[]) =>
  !page.selectedStations.size || lines.some(line => dishesOf(line).some(routesToSelection))

export const isUrgentOrder = (order: { urgente: boolean; items: OrderLine[] }) =>
  urgency.isUrgentOrder(order, page.priorityCategoryIds)
