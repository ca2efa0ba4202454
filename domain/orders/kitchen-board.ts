/** Which orders stand on the kitchen's board, and since when they wait there. */
import type { OrderLine } from './order-line.ts'
import { dishesToCook, isDish } from './readers.ts'
import { hasEnded, isDone, type Order } from './states.ts'

/** Older orders were forgotten, not cooked. */
export const longestWait = 18 * 60 * 60_000

interface Arrival {
  creado_el: string
  /** Of an order that waited for its hour, and of one to which something was added after it had been cooked. */
  en_cocina_el?: string | null
}

interface BoardOrder extends Order, Arrival {
  tipo: string
  estado: string
  kds_archivada: boolean
  /** Its lines make no sense. */
  unreadable?: boolean
}

/** Later orders to take along reach the board when their hour is near. */
export const hasCome = ({ tipo, estado }: Pick<BoardOrder, 'tipo' | 'estado'>) =>
  tipo === 'Mesa' || !['abierta', 'pendiente_pago'].includes(estado)

/** Its dishes alone say whether there is something to do: guests may have paid, or a rider have come, before they are out. */
export const isForKitchen = (order: BoardOrder, now: number) =>
  hasCome(order) &&
  !order.kds_archivada &&
  now - arrivalOf(order) <= longestWait &&
  // nobody can tell when an order that makes no sense is served, but once it is paid nobody waits for it
  (order.unreadable ? !hasEnded(order) : order.items.some(isUnfinished))

export const isUnfinished = (line: OrderLine) =>
  isDish(line) && (line.es_menu && line.sub_items?.length ? line.sub_items : [line]).some(one => !isDone(one))

// ---------------------------------------------------------------- since when, in milliseconds

export const minutesSince = (moment: number, now: number) => Math.max(0, Math.floor((now - moment) / 60_000))

const timeOf = (moment: string | null | undefined) => Date.parse(moment ?? '') || 0

const arrivalOf = ({ creado_el, en_cocina_el }: Arrival) => Math.max(timeOf(creado_el), timeOf(en_cocina_el))

/** Since when the kitchen has a dish: it may have come later than the order, and the order's hour later than the dish. */
const hasSince = (dish: OrderLine, { creado_el, en_cocina_el }: Arrival) =>
  Math.max(timeOf(dish.creado_el) || timeOf(creado_el), timeOf(en_cocina_el))

/** An order is as old as the oldest of its dishes that is still to be served. A screen may show only some of them. */
export function waitsSince(order: Arrival & Pick<Order, 'items'>, dishes = order.items) {
  const open = dishesToCook(dishes).filter(dish => !isDone(dish))
  return open.length ? Math.min(...open.map(dish => hasSince(dish, order))) : arrivalOf(order)
}
