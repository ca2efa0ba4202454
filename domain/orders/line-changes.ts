/**
 * Changes of an order's lines in the dining room, as pure functions for `changeRow`. Each gives the columns to
 * write, or null when there is nothing to do: the line is gone or paid, or its order is closed.
 */
import type { OrderLine } from './order-line.ts'
import { isOwed, totalOf, unitPrice } from './prices.ts'
import { isToBeChosen, laterNote, noteOf } from './readers.ts'
import { changeSeen, placeOf, type SeenLine } from './seen-line.ts'
import { isClosed, type Order } from './states.ts'

/** "Sale Ya": marks the line as urgent, or takes the mark off that the person saw. */
export function toggleUrgent(order: Order, seen: SeenLine, now: string) {
  const urgente = seen.line.urgente !== true
  const items = changeSeen(order.items, seen, line => ({ ...line, urgente, urgente_marcado_el: now }))
  return items && { items }
}

/** Whether two lines are dishes of one set menu. Dishes sent course by course are told apart by their menu only. */
const isSameMenu = (a: OrderLine, b: OrderLine) =>
  !!a.es_menu &&
  !!b.es_menu &&
  a.parent_menu_id === b.parent_menu_id &&
  (!!a.parent_menu_id || (a.menu_id ?? a.menu_nombre) === (b.menu_id ?? b.menu_nombre))

/** The waiter deletes a line. An order that loses its last one is cancelled and keeps it as a record. */
export function deleteLine(order: Order, seen: SeenLine) {
  const place = placeOf(order.items, seen)
  const line = order.items[place]
  if (!line || isClosed(order) || !isOwed(line)) return null
  const rest = handMenuPriceOn(order.items.toSpliced(place, 1), line)
  if (rest.every(other => other.estado_item === 'cancelado'))
    return { items: [...rest, { ...line, _cancelled: true }], total: 0, estado: 'cancelada' }
  return { items: rest, total: totalOf(rest) }
}

/** The first dish of a set menu carries the menu's price: when it is deleted, the next dish takes the price over. */
function handMenuPriceOn(rest: OrderLine[], deleted: OrderLine) {
  const heir = rest.findIndex(line => isSameMenu(line, deleted) && isOwed(line))
  if (heir < 0 || unitPrice(deleted) === 0) return rest
  const { _menu_batch, _menu_half, _menu_base_charged } = deleted
  return rest.with(heir, {
    ...rest[heir],
    precio_unitario: unitPrice(rest[heir]) + unitPrice(deleted),
    ...(_menu_batch && { _menu_batch, _menu_half, _menu_base_charged }),
  })
}

/** What of a chosen dessert goes into the line that was waiting for it. */
export interface ChosenDessert {
  /** Holds the id of the dish in the menu: the kitchen finds the station by the first one in the line's id. */
  id?: string
  nombre: string
  suplemento: number
  producto_id?: string | null
  estacion_id?: string | null
  estaciones_ids?: string[] | null
  notas?: string
  modifiers?: OrderLine['modifiers']
  modificaciones?: OrderLine['modificaciones']
}

/** Puts the dessert of a set menu in the place of the line that was left for later. */
export function chooseDessert(order: Order, seen: SeenLine, dessert: ChosenDessert) {
  if (!isToBeChosen(seen.line) || isClosed(order)) return null
  const items = changeSeen(order.items, seen, line => {
    const notes = [noteOf(line), dessert.notas].filter(note => note && note !== laterNote).join(' · ')
    return {
      ...line,
      ...dessert,
      id: `${dessert.id ? `${dessert.id}-` : ''}${line.id}_resolved`,
      notas: notes,
      nota: notes,
      estado_item: 'en_cocina',
      precio_unitario: unitPrice(line) + dessert.suplemento,
    }
  })
  return items && { items, total: totalOf(items) }
}
