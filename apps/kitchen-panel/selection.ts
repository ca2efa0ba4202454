/** Which dishes concern this screen: those of the stations that are chosen on it. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { dishesOf } from '../../domain/orders/readers.ts'
import { stationRule } from '../../domain/orders/stations.ts'
import * as urgency from '../../domain/orders/urgency.ts'
import type { Station } from './records.ts'
import { page } from './state.ts'

let stationsOf = (_dish: OrderLine): Station[] => []

/** To be called when the stations and the menu have been read. */
export function learnRouting() {
  const { stationList: stations, productList: products, menuSlotsById: menuDishes } = page
  stationsOf = stationRule({ stations, products, menuDishes })
}

/** The station that works on a dish. */
export const stationFor = (dish: OrderLine): Station | undefined => stationsOf(dish)[0]

/** Whether a dish is shown here: with stations chosen, what they cook, and what no station does. */
export function routesToSelection(dish: OrderLine) {
  const { selectedStations } = page
  const cooking = selectedStations.size ? stationsOf(dish) : []
  return !cooking.length || cooking.some(({ id }) => selectedStations.has(id))
}

export const itemsConcernSelection = (lines: OrderLine[]) =>
  !page.selectedStations.size || lines.some(line => dishesOf(line).some(routesToSelection))

export const isUrgentOrder = (order: { urgente: boolean; items: OrderLine[] }) =>
  urgency.isUrgentOrder(order, page.priorityCategoryIds)
