/**
 * The steps of dishes from the held course to the table, as pure changes of an order for `changeRow`:
 * `changeRow('comandas', id, order => moveDish(order, seen, 'en_pase'))`. Each gives the columns to write, or null
 * when there is nothing to do. None brings back an order that is paid or cancelled.
 */
import type { LineState, OrderLine } from './order-line.ts'
import { courseOf, dishesOf, dishListOf, isDish, isToBeChosen } from './readers.ts'
import { changeSeen, type SeenLine, withDishes } from './seen-line.ts'
import { hasEnded, isAllServed, isCancelled, isServed, type Order, stateOf } from './states.ts'

type Lines = { items: OrderLine[]; estado?: string }

/** Nobody cooks for a cancelled order, and a dessert still to be chosen cannot be cooked yet. */
const canMove = (order: Order, dish: OrderLine) => !isCancelled(order) && isDish(dish) && !isToBeChosen(dish)

/** Moves the dishes for which there is another state, a set menu's own ones included. */
function moveDishes(order: Order, next: (dish: OrderLine) => LineState | undefined): Lines | null {
  let moved = false
  const move = (dish: OrderLine) => {
    const estado_item = canMove(order, dish) ? next(dish) : undefined
    if (!estado_item || estado_item === stateOf(dish)) return dish
    moved = true
    return { ...dish, estado_item }
  }
  const items = order.items.map(line => {
    const dishes = dishListOf(line)
    return dishes ? withDishes(line, dishes.map(move)) : move(line)
  })
  return moved ? { items } : null
}

/** Takes one dish on from the state in which it was seen; a dish moved meanwhile stays where it is. */
export function moveDish(order: Order, seen: SeenLine, estado_item: LineState): Lines | null {
  if (!canMove(order, seen.line)) return null
  const items = changeSeen(order.items, seen, dish =>
    stateOf(dish) === stateOf(seen.line) ? { ...dish, estado_item } : dish,
  )
  return items && { items }
}

/** Serves a dish that waits at the pass. With its last one the order is complete. */
export function serveDish(order: Order, seen: SeenLine): Lines | null {
  const served = stateOf(seen.line) === 'en_pase' ? moveDish(order, seen, 'servido') : null
  return served && isComplete(order, served.items) ? { ...served, estado: 'listo' } : served
}

const previous: Partial<Record<LineState, LineState>> = { servido: 'en_pase', en_pase: 'en_cocina' }

/** Takes one dish a step back: from the table to the pass, from the pass to the kitchen. */
export function takeBackDish(order: Order, seen: SeenLine) {
  const state = previous[stateOf(seen.line)]
  return state ? moveDish(order, seen, state) : null
}

/** Serves every dish at the pass, or those that are meant. */
export const servePass = (order: Order, isMeant: (dish: OrderLine) => boolean = () => true) =>
  moveDishes(order, dish => (stateOf(dish) === 'en_pase' && isMeant(dish) ? 'servido' : undefined))

/** Sends every dish that is still cooking to the pass. */
export const passAll = (order: Order) =>
  moveDishes(order, dish => (stateOf(dish) === 'en_cocina' ? 'en_pase' : undefined))

/**
 * The kitchen starts a held course, all of it; what is left of the courses before it counts as served, as far as it is
 * meant: other cooks may still be at it. When the course is not held any more, somebody has started it already, and
 * nothing is served once again.
 */
export function marchCourse(
  order: Order,
  course: number,
  isMeant: (dish: OrderLine) => boolean = () => true,
) {
  const isHeld = (dish: OrderLine) => courseOf(dish) === course && stateOf(dish) === 'en_espera'
  if (!order.items.flatMap(dishesOf).some(dish => isHeld(dish) && canMove(order, dish))) return null
  return moveDishes(order, dish => {
    if (isHeld(dish)) return 'en_cocina'
    const isLeft = courseOf(dish) < course && ['en_cocina', 'en_pase'].includes(stateOf(dish))
    return isLeft && isMeant(dish) ? 'servido' : undefined
  })
}

/** The dishes of a course that the kitchen is cooking, each with the name of its set menu. */
export const cookingInCourse = (lines: OrderLine[], course: number) =>
  lines
    .flatMap(line => dishListOf(line)?.map(dish => ({ menu_nombre: line.nombre, ...dish })) ?? [line])
    .filter(dish => courseOf(dish) === course && stateOf(dish) === 'en_cocina' && !isToBeChosen(dish))

/** The waiter releases a held course: its waiting lines go to the kitchen. */
export function releaseCourse(order: Order, course: number, now: string) {
  if (isCancelled(order)) return null
  const isHeld = (line: OrderLine) => courseOf(line) === course && stateOf(line) === 'en_espera'
  if (!order.items.some(isHeld)) return null
  return {
    items: order.items.map(line => (isHeld(line) ? { ...line, estado_item: 'en_cocina' as const } : line)),
    ...(!hasEnded(order) && { estado: 'en_cocina' }),
    ultimo_pase_marchado: course,
    ultimo_pase_marchado_el: now,
  }
}

/** The lowest course that waits to be released; undefined when none does. */
export const nextHeldCourse = (lines: OrderLine[]) =>
  lines
    .filter(line => stateOf(line) === 'en_espera')
    .map(courseOf)
    .sort((a, b) => a - b)[0]

/** Brings a finished order back to the kitchen; its cancelled dishes stay cancelled. */
export function reviveOrder(order: Order): Lines | null {
  const step = moveDishes(order, dish => (isServed(dish) ? 'en_cocina' : undefined))
  return hasEnded(order) ? step : { items: order.items, ...step, estado: 'en_cocina' }
}

// ---------------------------------------------------------------- steps of the kitchen display

/** What a step does to one dish: `line` is the dish after it. */
export interface Move extends SeenLine {
  from: LineState
}

/** The moves that lead from an order's lines to the same lines after a step. */
export function movesBetween(before: OrderLine[], after: OrderLine[]): Move[] {
  return after.flatMap((line, position) => {
    const was = before[position]
    const dishes = dishListOf(line)
    if (!dishes) return stateOf(was) === stateOf(line) ? [] : [{ position, line, from: stateOf(was) }]
    const wereDishes = dishListOf(was) ?? []
    return dishes.flatMap((dish, place) =>
      stateOf(wereDishes[place]) === stateOf(dish)
        ? []
        : [{ position, dish: place, line: dish, from: stateOf(wereDishes[place]) }],
    )
  })
}

/**
 * Makes the moves that a cook has seen on the screen. Dishes that somebody else has moved since stay where they are,
 * and so does every line that came later. With its last dish served the order is complete; when a served dish comes
 * back it is not any more, and stands as `before`.
 */
export function makeMoves(order: Order, moves: Move[], before = 'en_cocina'): Lines | null {
  if (isCancelled(order)) return null
  const move = (lines: OrderLine[], { from, ...seen }: Move) =>
    changeSeen(lines, seen, dish =>
      stateOf(dish) === from ? { ...dish, estado_item: stateOf(seen.line) } : dish,
    ) ?? lines
  const items = moves.reduce(move, order.items)
  if (items === order.items) return null
  if (isComplete(order, items)) return { items, estado: 'listo' }
  const comesBack = order.estado === 'listo' && moves.some(({ from }) => from === 'servido')
  return comesBack ? { items, estado: before } : { items }
}

/** The moves that take others back. */
export const reversed = (moves: Move[]): Move[] =>
  moves.map(move => ({
    ...move,
    line: { ...move.line, estado_item: move.from },
    from: stateOf(move.line),
  }))

/** The kitchen is through with the order, whatever its dishes say. */
export const markReady = (order: Order) =>
  isWithKitchen(order) && order.estado !== 'listo' ? { estado: 'listo' } : null

const isComplete = (order: Order, items: OrderLine[]) => isWithKitchen(order) && isAllServed(items)

/** Once handed over, an order is no longer the kitchen's. */
const isWithKitchen = (order: Order) =>
  !hasEnded(order) && !['en_reparto', 'entregado'].includes(order.estado ?? '')

// ---------------------------------------------------------------- whose step it was

/** Signs the dishes that a step has moved: a screen that got no answer finds out by it whether its step is stored. */
export const signMoved = (before: OrderLine[], after: OrderLine[], step: string) =>
  movesBetween(before, after).reduce(
    (lines, moved) => changeSeen(lines, moved, dish => ({ ...dish, _paso: step })) ?? lines,
    after,
  )

export const isSigned = (lines: OrderLine[], step: string) =>
  lines.flatMap(dishesOf).some(dish => dish._paso === step)
