/** The kitchen's work on an order, and what a change of one means to it. */
import { hasCome, isUnfinished } from '../../domain/orders/kitchen-board.ts'
import type { LineState, OrderLine } from '../../domain/orders/order-line.ts'
import {
  dishesOf,
  dishesToCook,
  dishListOf,
  isDish,
  isToBeChosen,
  lastAdded,
  noteOf,
  optionNames,
  wantedAs,
} from '../../domain/orders/readers.ts'
import { isCancelled, isDone, stateOf } from '../../domain/orders/states.ts'
import type { Order } from './records.ts'

/** The dishes on which the kitchen still has work; held ones too. */
export const unfinishedDishes = (lines: OrderLine[]) => dishesToCook(lines).filter(dish => !isDone(dish))

const lineStates: LineState[] = [
  ...(['en_espera', 'en_cocina', 'en_pase'] as const),
  ...(['servido', 'cancelado', 'listo', 'entregado'] as const),
]

/** Whether every line says what the kitchen has to know, in a way that it understands. */
export const canBeRead = (lines: OrderLine[]): boolean =>
  lines.every(line => {
    try {
      const words = [line.nombre, ...optionNames(line), noteOf(line)]
      return (
        !!line.nombre &&
        words.every(word => typeof word === 'string') &&
        lineStates.includes(stateOf(line)) &&
        canBeRead(dishListOf(line) ?? [])
      )
    } catch {
      return false
    }
  })

// ---------------------------------------------------------------- what a change means

export interface News {
  /** The whole order was cancelled, with dishes that the kitchen still had to make. */
  cancelled: boolean
  /** Dishes that were taken off the order before they were served. */
  removed: RemovedDish[]
  /** The order has reached the kitchen, or comes back to it. */
  incoming: boolean
  /** The places of the lines that were added. */
  added: number[]
  /** Those of dishes that were there before and are wanted otherwise by now: without nuts. */
  changed: number[]
  /** The kitchen had nothing to do but wait, and now a held course is released. */
  released: boolean
}

type Standing = Pick<Order, 'tipo' | 'estado' | 'items'>

/** `before` is the order as the kitchen knew it, if it did. */
export function newsOf(before: Standing | undefined, after: Standing): News {
  const had = before && hasCome(before) ? before.items : []
  const isOver = isCancelled(after) && !after.items.some(isUnfinished)
  const added = isOver || !had.length ? [] : placesOfAdded(had, after.items)
  return {
    cancelled: isOver && unfinishedDishes(had).length > 0,
    removed: isOver ? [] : removedFrom(had, after.items),
    incoming: hasCome(after) && !had.some(isUnfinished) && after.items.some(isUnfinished) && !added.length,
    added,
    changed: isOver ? [] : placesOfChanged(had, after.items),
    released: !added.length && had.some(isUnfinished) && !isAnyActive(had) && isAnyActive(after.items),
  }
}

/** Lines added to an order that was sent say so, also in the place of another line and after the guests have paid. */
function placesOfAdded(had: OrderLine[], items: OrderLine[]) {
  const known = lastAdded(had)
  const wasOpen = had.some(isUnfinished)
  return items.flatMap((line, place) =>
    !isDone(line) &&
    (((line.anadido ?? 0) > known && stateOf(line) !== 'en_espera') ||
      // the bill may tell units apart that were sent together
      (wasOpen && place >= had.length && !had.some(other => isSameDish(other, line))))
      ? place
      : [],
  )
}

const placesOfChanged = (had: OrderLine[], items: OrderLine[]) =>
  items.flatMap((line, place) => {
    const same = had.filter(other => isSameDish(other, line))
    return isUnfinished(line) && same.length && !same.some(other => idOf(other) === idOf(line)) ? place : []
  })

/** The dishes of a table's order were taken off one by one, the last one too: the guests are still there. */
export const isEmptied = ({ mesa_id, datos_cliente }: Order) => !!mesa_id && !datos_cliente.cancelada_fecha

const isAnyActive = (lines: OrderLine[]) =>
  lines.flatMap(dishesOf).some(dish => ['en_cocina', 'en_pase'].includes(stateOf(dish)))

export interface RemovedDish {
  /** Tells it from everything else that is taken off the order. */
  key: string
  /** With the units that are gone. */
  dish: OrderLine
}

/**
 * Of each dish only units that the kitchen still had to make count. They may stand on as cancelled ones. What is only wanted otherwise
 * is not gone.
 */
function removedFrom(before: OrderLine[], after: OrderLine[]): RemovedDish[] {
  const left = unitsByDish(after)
  const unitsLike = (lines: OrderLine[], dish: OrderLine) =>
    lines.reduce((sum, line) => sum + (isSameDish(line, dish) ? line.cantidad || 1 : 0), 0)
  return Array.from(unitsByDish(before)).flatMap(([id, { dish, all, open, off }]) => {
    const now = left.get(id) ?? { all: 0, open: 0, off: 0 }
    const missing = unitsLike(after, dish) < unitsLike(before, dish) ? all - now.all : 0
    const cantidad = Math.min(now.off - off + missing, open - now.open)
    return cantidad > 0 ? { key: `${open}|${id}`, dish: { ...dish, cantidad } } : []
  })
}

/** A dish is known again by its name and its time as long as its order lives. */
export const isSameDish = (one: OrderLine, other: OrderLine) =>
  one.nombre === other.nombre && (one.creado_el || one.id) === (other.creado_el || other.id)

/** The same, told from others of its name: one of them has the allergy. */
export const idOf = (dish: OrderLine) => [dish.nombre, wantedAs(dish), dish.creado_el || dish.id].join('|')

/** A dish stays the same one whatever its state, also when the bill tells its units apart. */
function unitsByDish(lines: OrderLine[]) {
  const found = new Map<string, { dish: OrderLine; all: number; open: number; off: number }>()
  for (const dish of lines) {
    // the dessert that the guests choose in the end takes the place of the one left for later: nobody misses that
    if (dish._cancelled || !isDish(dish) || isToBeChosen(dish)) continue
    const id = idOf(dish)
    const { all, open, off } = found.get(id) ?? { all: 0, open: 0, off: 0 }
    const units = dish.cantidad || 1
    const isOpen = isUnfinished(dish)
    found.set(id, {
      dish: isOpen ? dish : (found.get(id)?.dish ?? dish),
      all: all + units,
      open: open + (isOpen ? units : 0),
      off: off + (stateOf(dish) === 'cancelado' ? units : 0),
    })
  }
  return found
}
