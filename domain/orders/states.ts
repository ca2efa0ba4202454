/** Where lines and orders stand, and which orders belong to a table. */
import type { LineState, OrderLine } from './order-line.ts'
import { dishesOf, isDish, isToBeChosen } from './readers.ts'

export const stateOf = (line: OrderLine): LineState => line.estado_item ?? 'en_cocina'

const served: LineState[] = ['servido', 'listo', 'entregado']

export const isServed = (line: OrderLine) => served.includes(stateOf(line))

/** Nothing is left to do for the line. */
export const isDone = (line: OrderLine) => isServed(line) || stateOf(line) === 'cancelado'

/** The order is complete: every dish that was not cancelled has been served. */
export function isAllServed(lines: OrderLine[]) {
  const dishes = lines.flatMap(dishesOf).filter(dish => isDish(dish) && stateOf(dish) !== 'cancelado')
  return dishes.length > 0 && dishes.every(isServed)
}

/** Something of it has neither been served nor cancelled: `comandas.por_servir`. */
export const isToBeServed = (lines: OrderLine[]) => lines.flatMap(dishesOf).some(line => !isDone(line))

/** It waits for a word of the waiter or its guests: a held course, or a dessert to be chosen. */
export const isHeld = (line: OrderLine) =>
  stateOf(line) === 'en_espera' || (isToBeChosen(line) && !isDone(line))

const cancelledStates = ['cancelada', 'cancelado']
const paidStates = ['pagada', 'pagado']

/** The part of an order that the rules look at. */
interface OrderStanding {
  estado?: string | null
  pagado?: boolean | null
}

export interface Order extends OrderStanding {
  items: OrderLine[]
}

export const isCancelled = (order: OrderStanding) => cancelledStates.includes(order.estado ?? '')

/** The order is paid or cancelled. */
export const isClosed = (order: OrderStanding) => order.pagado === true || hasEnded(order)

/** Paid or cancelled for good. What is taken along may be paid in advance: it still has its way to go. */
export const hasEnded = (order: OrderStanding) =>
  paidStates.includes(order.estado ?? '') || isCancelled(order)

const tenMinutes = 10 * 60_000
const oneDay = 24 * 60 * 60_000

/**
 * Whether an order shows at its table. A table already free still shows an order of the last ten minutes, whose
 * card payment may be pending.
 */
export function isLiveAtTable(
  order: (OrderStanding & { mesa_id: string | null; creado_el?: string | null }) | null | undefined,
  table: { id: string; estado?: string | null } | null | undefined,
  now: number,
) {
  if (!order || !table || isClosed(order) || order.mesa_id !== table.id) return false
  const age = order.creado_el ? now - Date.parse(order.creado_el) : 0
  return age < (table.estado === 'libre' ? tenMinutes : oneDay)
}
