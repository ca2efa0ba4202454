/**
 * Changes of the lines of an order that was sent. Each gives the columns to write, or null when there is nothing to do: the line
 * is gone or paid, or its order is closed.
 */
import { groupBy } from '../group-by.ts'
import { placesOfLooseDishes, unitOf } from './bill-lines.ts'
import type { OrderLine } from './order-line.ts'
import { cancelled } from './paper.ts'
import { isOwed, quantityOf, unitPrice } from './prices.ts'
import { courseOf, isToBeChosen, lastAdded, laterNote, noteOf } from './readers.ts'
import { changeSeen, placeOf, type SeenLine } from './seen-line.ts'
import { isClosed, isDone, type Order, stateOf } from './states.ts'

/** "Sale Ya": the line goes first in the kitchen, or no longer does. */
export function markUrgent(order: Order, seen: SeenLine, urgente: boolean, now: string) {
  const items = changeSeen(order.items, seen, line =>
    (line.urgente === true) === urgente ? line : { ...line, urgente, urgente_marcado_el: now },
  )
  return items && { items }
}

/**
 * Units go off the bill, one for each seen line. They stay in the order as cancelled ones, by which everybody hears of them.
 * With `wholeMenus` a dish of a set menu stands for all of its menu in this order. An order that loses its last dish is cancelled.
 */
export function takeOff(order: Order, seen: SeenLine[], wholeMenus: boolean) {
  if (isClosed(order)) return null
  const menus = groupBy(order.items.keys(), place => order.items[place].parent_menu_id)
  const placesToGo = (lines: OrderLine[], each: SeenLine) => {
    const menu = wholeMenus && each.line.parent_menu_id
    if (menu) return (menus.get(menu) ?? []).filter(place => isOwed(lines[place]))
    return wholeMenus ? placesOfUnit(lines, each) : [placeOfUnit(lines, each)].filter(isThere)
  }
  const items = seen.reduce((lines, each) => placesToGo(lines, each).reduce(withoutUnit, lines), order.items)
  // one that came without dishes is cancelled as it is
  if (items === order.items && items.length) return null
  return items.every(isGone) ? { items, estado: 'cancelada' } : { items }
}

/** A discount that guests have brought from another table goes with the last dish for which it was. */
const isGone = (line: OrderLine) =>
  stateOf(line) === 'cancelado' || (line.es_descuento === true && isOwed(line))

/** The others keep their place: people may have their finger on them. */
function withoutUnit(lines: OrderLine[], place: number) {
  const line = lines[place]
  const left = quantityOf(line) - unitOf(line)
  if (left <= 0) return lines.with(place, cancelled(line))
  return [...lines.with(place, { ...line, cantidad: left }), cancelled({ ...line, cantidad: unitOf(line) })]
}

const isThere = (place: number) => place >= 0

/**
 * A unit on the house is another one than those that are to be paid. The price of a set menu goes from dish to dish. What a colleague
 * has taken off at this very place is gone: one that is like it was ordered by somebody else.
 */
function placeOfUnit(items: OrderLine[], seen: SeenLine) {
  const nearest = placeOf(items, seen)
  if (nearest === seen.position && stateOf(items[nearest]) === 'cancelado') return -1
  return placeOf(
    items,
    seen,
    line => isOwed(line) && (!!line.parent_menu_id || unitPrice(line) === unitPrice(seen.line)),
  )
}

/** Where the unit stands: one place, or those of a set menu's dishes. */
function placesOfUnit(items: OrderLine[], seen: SeenLine) {
  const menu = seen.line.parent_menu_id
  if (menu) return items.flatMap((line, i) => (line.parent_menu_id === menu && isOwed(line) ? [i] : []))
  const place = placeOfUnit(items, seen)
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

// ---------------------------------------------------------------- the dessert for later

/** The part of a chosen dessert that goes into the line that was waiting for it. */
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

/** The dessert of a menu that was taken off the bill waits for nobody. */
export const isWaitingDessert = (line: OrderLine) => isToBeChosen(line) && !isDone(line)

/** A dessert was chosen for the line that waited under this id, and is still on the bill. */
export const isChosenFor = (line: OrderLine, waiting: string | undefined) =>
  !!waiting && line.id?.endsWith(`${waiting}_resolved`) === true && stateOf(line) !== 'cancelado'

/**
 * Puts the dessert of a set menu in the place of the line that was left for later. Guests who have paid get one that costs no
 * more. While an earlier course of the menu is held, it waits for its turn.
 */
export function chooseDessert(order: Order, seen: SeenLine, dessert: ChosenDessert, now: string) {
  const place = placeOf(order.items, seen, isWaitingDessert)
  const waiting = order.items[place]
  if (!waiting || (isPaid(order, waiting) && dessert.suplemento > 0)) return null
  const { papel: _, ...line } = waiting
  const notes = [noteOf(line), dessert.notas].filter(note => note && note !== laterNote).join(' · ')
  const chosen: OrderLine = {
    ...line,
    ...dessert,
    id: `${dessert.id ? `${dessert.id}-` : ''}${line.id}_resolved`,
    notas: notes,
    nota: notes,
    estado_item: isEarly(order.items, line) ? 'en_espera' : 'en_cocina',
    anadido: lastAdded(order.items) + 1,
    creado_el: now,
    ...(line.precio_menu === undefined && { precio_unitario: unitPrice(line) + dessert.suplemento }),
  }
  return { items: order.items.with(place, chosen) }
}

export const isPaid = (order: Order, line: OrderLine) => isClosed(order) || !!line.pagado_el

const isEarly = (lines: OrderLine[], dessert: OrderLine) =>
  lines.some(
    line =>
      line.parent_menu_id !== undefined &&
      line.parent_menu_id === dessert.parent_menu_id &&
      stateOf(line) === 'en_espera' &&
      courseOf(line) < courseOf(dessert),
  )
