/** Which orders the kitchen has work on, and what has been taken off them. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { isToBeChosen } from '../../domain/orders/readers.ts'
import { isDone } from '../../domain/orders/states.ts'
import type { Order } from './records.ts'

/** Paid orders too: guests may pay before their dishes are ready. */
export const kitchenStates = ['en_cocina', 'pagada', 'parcial', 'listo', 'servido', 'pendiente_pago']

/** Older orders were forgotten, not cooked. */
export const longestWait = 18 * 60 * 60_000

export const isForKitchen = (order: Order, now: number) =>
  kitchenStates.includes(order.estado) &&
  !order.kds_archivada &&
  now - Date.parse(order.creado_el) <= longestWait &&
  order.items.some(isUnfinished)

const isUnfinished = (line: OrderLine) =>
  line.es_menu && line.sub_items?.length ? line.sub_items.some(dish => !isDone(dish)) : !isDone(line)

/** What a dish keeps while it is the same one, whatever its state. */
export const dishKey = (line: OrderLine) =>
  `${line.nombre}|${line.cantidad || 1}|${line.creado_el || line.id || ''}`

const isSameDish = (a: OrderLine, b: OrderLine) =>
  a.nombre === b.nombre && a.creado_el === b.creado_el && a.id === b.id

/**
 * The dishes that an order had and has no more, each with the units that are gone. A dessert that was still to be
 * chosen is not missed: its place is taken by the one the guests chose.
 */
export function removedDishes(before: OrderLine[], after: OrderLine[]): OrderLine[] {
  const kept = new Set(after.map(dishKey))
  return before.flatMap(dish => {
    if (kept.has(dishKey(dish)) || dish._cancelled || isToBeChosen(dish)) return []
    const left = after.find(line => isSameDish(line, dish))
    const gone = (dish.cantidad || 1) - (left ? left.cantidad || 1 : 0)
    return gone > 0 ? { ...dish, cantidad: gone } : []
  })
}
