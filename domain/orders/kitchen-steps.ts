/** Where dishes go, from the held course to the table and back. A dish that somebody else has moved since stays where it is. */
import type { LineState, OrderLine } from './order-line.ts'
import { saidToKitchen } from './paper.ts'
import { courseOf, dishesOf, dishListOf, isDish, isToBeChosen } from './readers.ts'
import { changeSeen, type SeenLine, seenDishes } from './seen-line.ts'
import { hasEnded, isAllServed, isServed, type Order, stateOf } from './states.ts'

/** Nothing moves to or from "cancelado": that is no step of the kitchen. */
export const places = ['en_espera', 'en_cocina', 'en_pase', 'servido'] as const
export type Place = (typeof places)[number]

const placeOf = (dish: OrderLine) => places.find(place => place === stateOf(dish))

/** A dish as a person has seen it, and where it goes from there. */
export interface Move extends SeenLine {
  comanda_id: string
  de: Place
  a: Place
}

/** An order as these steps need it. */
export interface SentOrder extends Order {
  id: string
  mesa_id?: string | null
}

type Shown = Pick<SentOrder, 'id' | 'items'>

/** The moves of all dishes of an order for which there is another place. */
export const movesOf = ({ id, items }: Shown, next: (dish: OrderLine) => Place | undefined): Move[] =>
  seenDishes(items).flatMap(seen => moveOf(id, seen, next(seen.line)) ?? [])

/** Null where there is none: a dessert still to be chosen cannot be cooked yet. */
export function moveOf(comanda_id: string, seen: SeenLine, a: Place | undefined): Move | null {
  const de = placeOf(seen.line)
  const canMove = isDish(seen.line) && !isToBeChosen(seen.line)
  return canMove && de && a && a !== de ? { ...seen, comanda_id, de, a } : null
}

const previous: Partial<Record<LineState, Place>> = { servido: 'en_pase', en_pase: 'en_cocina' }

/** A step back: from the table to the pass, from the pass to the kitchen. */
export const moveBack = (comanda_id: string, seen: SeenLine) =>
  moveOf(comanda_id, seen, previous[stateOf(seen.line)])

/** From the pass to the table: every dish, or those that are meant. */
export const movesToTable = (order: Shown, isMeant: (dish: OrderLine) => boolean = () => true) =>
  movesOf(order, dish => (stateOf(dish) === 'en_pase' && isMeant(dish) ? 'servido' : undefined))

/** From the stove to the pass. */
export const movesToPass = (order: Shown) =>
  movesOf(order, dish => (stateOf(dish) === 'en_cocina' ? 'en_pase' : undefined))

/** The order is done with, whatever its dishes say. */
export const movesToEnd = (order: Shown) => movesOf(order, dish => (isServed(dish) ? undefined : 'servido'))

/** The moves that take others back. */
export const reversed = (moves: Move[]): Move[] => moves.map(move => ({ ...move, de: move.a, a: move.de }))

/** Makes those of the moves that are this order's. */
export function makeMoves(order: SentOrder, moves: Move[]) {
  const move = (lines: OrderLine[], { de, a, ...seen }: Move) =>
    changeSeen(lines, seen, dish => (stateOf(dish) === de ? movedTo(a, dish) : dish)) ?? lines
  const items = moves.filter(({ comanda_id }) => comanda_id === order.id).reduce(move, order.items)
  return items === order.items ? null : standingWith(order, items)
}

/** A dish that is held again has to be told to the kitchen's paper once more when it starts. */
function movedTo(place: Place, { papel, ...dish }: OrderLine): OrderLine {
  const told = place === 'en_espera' && papel?.dice === 'en_cocina' ? { ...papel, dice: place } : papel
  return { ...dish, ...(told && { papel: told }), estado_item: place }
}

/** With its last dish served an order is complete; when one comes back it is not any more. */
function standingWith(order: Order, items: OrderLine[]) {
  // once handed over, an order is no longer the kitchen's
  if (hasEnded(order) || ['en_reparto', 'entregado'].includes(order.estado ?? '')) return { items }
  if (isAllServed(items)) return { items, estado: 'listo' }
  return order.estado === 'listo' ? { items, estado: 'en_cocina' } : { items }
}

// ---------------------------------------------------------------- courses

/**
 * A held course starts. The waiter's release serves nothing, and the kitchen is told of it on its screens and on paper. A cook
 * who starts it has read it there; `served` are the dishes of earlier courses on the cook's screen that count as served with it.
 * When the course is not held any more, somebody has started it already, and nothing is served once again.
 */
export function marchCourse(order: SentOrder, course: number, now: string, served?: Move[]) {
  const starts = movesOf(order, dish =>
    courseOf(dish) === course && stateOf(dish) === 'en_espera' ? 'en_cocina' : undefined,
  )
  const marched = starts.length ? makeMoves(order, [...starts, ...(served ?? [])]) : null
  if (!marched) return null
  if (served) return { ...marched, items: readByCook(marched.items, course, order.mesa_id) }
  return {
    ...marched,
    ...(!hasEnded(order) && { estado: 'en_cocina' }),
    ultimo_pase_marchado: course,
    ultimo_pase_marchado_el: now,
  }
}

const readByCook = (lines: OrderLine[], course: number, table?: string | null) =>
  lines.map(line =>
    line.papel?.dice === 'en_espera' && courseOf(line) === course && stateOf(line) === 'en_cocina'
      ? { ...line, papel: saidToKitchen('en_cocina', table) }
      : line,
  )

/** The dishes of a course that the kitchen is cooking, each with the name of its set menu. */
export const cookingInCourse = (lines: OrderLine[], course: number) =>
  lines
    .flatMap(line => dishListOf(line)?.map(dish => ({ menu_nombre: line.nombre, ...dish })) ?? [line])
    .filter(dish => courseOf(dish) === course && stateOf(dish) === 'en_cocina' && !isToBeChosen(dish))

/** The lowest course that waits to be released; undefined when none does. */
export const nextHeldCourse = (lines: OrderLine[]) =>
  lines
    .flatMap(dishesOf)
    .filter(line => stateOf(line) === 'en_espera' && !isToBeChosen(line))
    .map(courseOf)
    .sort((a, b) => a - b)[0]

// ---------------------------------------------------------------- once more

/** A finished order is cooked once more; its cancelled dishes stay cancelled. */
export function reviveOrder(order: SentOrder) {
  const revived = makeMoves(
    order,
    movesOf(order, dish => (isServed(dish) ? 'en_cocina' : undefined)),
  )
  return revived && { ...revived, ...(!hasEnded(order) && { estado: 'en_cocina' }), kds_archivada: false }
}
