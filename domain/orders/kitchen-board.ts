/** Which orders stand on the kitchen's board. */
import type { OrderLine } from './order-line.ts'
import { isDish } from './readers.ts'
import { hasEnded, isDone, type Order } from './states.ts'

/** Older orders were forgotten, not cooked. */
export const longestWait = 18 * 60 * 60_000

interface BoardOrder extends Order {
  tipo: string
  estado: string
  kds_archivada: boolean
  creado_el: string
  /** Its lines make no sense. */
  unreadable?: boolean
}

/** What is taken along and planned for later comes when its hour is near. */
export const hasCome = ({ tipo, estado }: Pick<BoardOrder, 'tipo' | 'estado'>) =>
  tipo === 'Mesa' || !['abierta', 'pendiente_pago'].includes(estado)

/** Its dishes alone say whether there is something to do: guests may have paid, or a rider have come, before they are out. */
export const isForKitchen = (order: BoardOrder, now: number) =>
  hasCome(order) &&
  !order.kds_archivada &&
  now - Date.parse(order.creado_el) <= longestWait &&
  // nobody can tell when an order that makes no sense is served, but once it is paid nobody waits for it
  (order.unreadable ? !hasEnded(order) : order.items.some(isUnfinished))

export const isUnfinished = (line: OrderLine) =>
  isDish(line) && (line.es_menu && line.sub_items?.length ? line.sub_items : [line]).some(one => !isDone(one))
