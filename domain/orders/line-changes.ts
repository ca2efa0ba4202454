/**
 * Changes of an order's lines in the dining room, as pure functions for `changeRow`. Each gives the columns to
 * write, or null when there is nothing to do: the line is gone or paid, or its order is closed.
 */

import { placesOfLooseDishes, unitOf } from './bill-lines.ts'
import type { OrderLine } from './order-line.ts'
import { isOwed, quantityOf, unitPrice } from './prices.ts'
import { isToBeChosen, lastAdded, laterNote, noteOf } from './readers.ts'
import { changeSeen, placeOf, type SeenLine } from './seen-line.ts'
import { isCancelled, isClosed, type Order, stateOf } from './states.ts'

/** "Sale Ya": marks the line as urgent, or takes the mark off that the person saw. */
export function toggleUrgent(order: Order, seen: SeenLine, now: string) {
  const urgente = seen.line.urgente !== true
  const items = changeSeen(order.items, seen, line => ({ ...line, urgente, urgente_marcado_el: now }))
  return items && { items }
}

/** The waiter deletes a line. An order that loses its last one is cancelled and keeps it as a record. */
export function deleteLine(order: Order, seen: SeenLine) {
  const place = placeOf(order.items, seen, isOwed)
  const line = order.items[place]
  if (!line || isClosed(order)) return null
  const rest = order.items.toSpliced(place, 1)
  if (rest.every(other => other.estado_item === 'cancelado'))
    return { items: [...rest, { ...line, _cancelled: true }], estado: 'cancelada' }
  return { items: rest }
}

/**
 * The till takes units off the bill, one for each seen line; of a set menu, all its dishes in this order. The lines stay
 * as cancelled ones. `removed` is what the kitchen has to hear of.
 */
export function deleteUnits(order: Order, seen: SeenLine[]) {
  if (isClosed(order)) return null
  let items = order.items
  const removed: OrderLine[] = []
  for (const each of seen)
    for (const place of placesOfUnit(items, each)) {
      const line = items[place]
      const left = quantityOf(line) - unitOf(line)
      const rest: OrderLine = left > 0 ? { ...line, cantidad: left } : { ...line, estado_item: 'cancelado' }
      removed.push({ ...line, cantidad: unitOf(line) })
      items = items.with(place, rest)
    }
  if (!removed.length) return null
  const changes = items.every(line => stateOf(line) === 'cancelado')
    ? { items, estado: 'cancelada' }
    : { items }
  return { changes, removed }
}

/** Where the unit stands: one place, or those of a set menu's dishes. */
function placesOfUnit(items: OrderLine[], seen: SeenLine) {
  const menu = seen.line.parent_menu_id
  if (menu) return items.flatMap((line, i) => (line.parent_menu_id === menu && isOwed(line) ? [i] : []))
  // a unit on the house is another one than those that are to be paid
  const place = placeOf(items, seen, line => isOwed(line) && unitPrice(line) === unitPrice(seen.line))
  return place < 0 ? [] : [place, ...placesOfLooseDishes(items, place)]
}

/** One unit is on the house: it stays on the bill at no price, and in the kitchen as it is. */
export function inviteUnit(order: Order, seen: SeenLine) {
  const places = placesOfUnit(order.items, seen)
  if (isClosed(order) || !places.length) return null
  const [place] = places
  const line = order.items[place]
  const rest = quantityOf(line) - unitOf(line)
  const items = order.items.map((each, i) => (places.includes(i) ? onTheHouse(each) : each))
  return { items: rest > 0 ? items.toSpliced(place + 1, 0, { ...line, cantidad: rest }) : items }
}

/** The database works out the price of a set menu's dishes from these parts. */
const onTheHouse = (line: OrderLine): OrderLine => ({
  ...line,
  ...(line.precio_menu !== undefined && { precio_menu: 0, suplemento: 0, recargo: 0 }),
  cantidad: unitOf(line),
  precio_unitario: 0,
  es_regalo: true,
})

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

/**
 * Puts the dessert of a set menu in the place of the line that was left for later. Guests who have paid get one that costs
 * no more.
 */
export function chooseDessert(order: Order, seen: SeenLine, dessert: ChosenDessert) {
  if (!isToBeChosen(seen.line) || isCancelled(order)) return null
  if ((isClosed(order) || seen.line.pagado_el) && dessert.suplemento > 0) return null
  const items = changeSeen(order.items, seen, line => {
    const notes = [noteOf(line), dessert.notas].filter(note => note && note !== laterNote).join(' · ')
    return {
      ...line,
      ...dessert,
      id: `${dessert.id ? `${dessert.id}-` : ''}${line.id}_resolved`,
      notas: notes,
      nota: notes,
      estado_item: 'en_cocina',
      anadido: lastAdded(order.items) + 1,
      ...(line.precio_menu === undefined && { precio_unitario: unitPrice(line) + dessert.suplemento }),
    }
  })
  return items && { items }
}
