/**
 * Changes of an order's lines by waiter and cashier, as pure functions for `changeRow`. Each gives the columns to
 * write, or null when there is nothing to do: the line is gone or paid, or its order is closed.
 */
import type { OrderLine } from './order-line.ts'
import { isOwed, quantityOf, totalOf, unitPrice } from './prices.ts'
import { dishListOf, isToBeChosen, laterNote, noteOf } from './readers.ts'
import { changeSeen, placeOf, type SeenLine, withDishes } from './seen-line.ts'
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

const cancelled = (line: OrderLine): OrderLine => {
  const dishes = dishListOf(line)
  const whole = dishes ? withDishes(line, dishes.map(cancelled)) : line
  return { ...whole, estado_item: 'cancelado' }
}

export interface Cancellation {
  /** What to write to the order; null when nothing was cancelled. */
  changes: { items: OrderLine[]; total: number; estado?: string } | null
  /** What the kitchen must no longer cook, for its cancellation ticket. */
  cancelled: OrderLine[]
}

/** The cashier takes one unit off each of these lines; a dish of a set menu takes its whole menu along. */
export function cancelUnits(order: Order, seen: SeenLine[]): Cancellation {
  let items = order.items
  const gone: OrderLine[] = []
  for (const one of seen) {
    const place = placeOf(items, one)
    const line = items[place]
    if (!line || !isOwed(line)) continue
    if (line.es_menu) {
      gone.push(...items.filter(other => isSameMenu(other, line) && isOwed(other)))
      items = items.map(other => (isSameMenu(other, line) && isOwed(other) ? cancelled(other) : other))
    } else {
      const units = quantityOf(line)
      gone.push({ ...line, cantidad: 1 })
      items = items.with(place, units > 1 ? { ...line, cantidad: units - 1 } : cancelled(line))
    }
  }
  return cancellation(order, items, gone)
}

/** Cancels what an order holds of one set menu, whose other courses may stand in other orders. */
export function cancelMenu(order: Order, parentMenuId: string): Cancellation {
  const isOfMenu = (line: OrderLine) => line.parent_menu_id === parentMenuId && isOwed(line)
  return cancellation(
    order,
    order.items.map(line => (isOfMenu(line) ? cancelled(line) : line)),
    order.items.filter(isOfMenu),
  )
}

function cancellation(order: Order, items: OrderLine[], gone: OrderLine[]): Cancellation {
  if (gone.length === 0 || isClosed(order)) return { changes: null, cancelled: [] }
  const isEmpty = items.every(line => line.estado_item === 'cancelado')
  return {
    changes: { items, total: totalOf(items), ...(isEmpty && { estado: 'cancelada' }) },
    cancelled: gone,
  }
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
