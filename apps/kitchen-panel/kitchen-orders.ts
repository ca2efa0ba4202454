/** Which orders the kitchen has work on, and what a change of one means to it. */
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
} from '../../domain/orders/readers.ts'
import { hasEnded, isCancelled, isDone, stateOf } from '../../domain/orders/states.ts'
import type { Order } from './records.ts'

/** Paid orders too: guests may pay before their dishes are ready. A rider may have come before they are, as well. */
export const kitchenStates = ['en_cocina', 'pagada', 'parcial', 'listo', 'pendiente_pago', 'en_reparto']

/** Older orders were forgotten, not cooked. */
export const longestWait = 18 * 60 * 60_000

export const isForKitchen = (order: Order, now: number) =>
  kitchenStates.includes(order.estado) &&
  // what is taken along and planned for later comes when its hour is near
  (order.tipo === 'Mesa' || order.estado !== 'pendiente_pago') &&
  // what the till has called ready is out of the kitchen, whatever its dishes say
  (order.estado !== 'en_reparto' || !order.listo_el) &&
  !order.kds_archivada &&
  // paid together with others, its dishes stand in the order that took over the bill
  !order.datos_cliente.consolidada_en_master &&
  now - Date.parse(order.creado_el) <= longestWait &&
  // nobody can tell when an order that makes no sense is served, but once it is paid nobody waits for it
  (order.unreadable ? !hasEnded(order) : order.items.some(isUnfinished))

const isUnfinished = (line: OrderLine) =>
  isDish(line) && (line.es_menu && line.sub_items?.length ? line.sub_items : [line]).some(one => !isDone(one))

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
  /** A dish that the kitchen still had to make was marked as cancelled. */
  dishCancelled: boolean
  /** The order has reached the kitchen. */
  incoming: boolean
  /** The places of the lines that were added. */
  added: number[]
  /** The kitchen had nothing to do but wait, and now a held course is released. */
  released: boolean
}

type Standing = Pick<Order, 'estado' | 'items'>

/** `before` is the order as the kitchen knew it, if it did. */
export function newsOf(before: Standing | undefined, after: Standing): News {
  const cooks = after.estado === 'en_cocina'
  const had = before?.items ?? []
  const grown = after.items.length > had.length
  const added = isCancelled(after) ? [] : placesOfAdded(had, after)
  const changes = isCancelled(after) ? [] : changesOf(had, after.items)
  return {
    cancelled: isCancelled(after) && !!before && !isCancelled(before) && unfinishedDishes(had).length > 0,
    removed: changes.flatMap(({ key, dish, removed }) =>
      removed > 0 ? [{ key, dish: { ...dish, cantidad: removed } }] : [],
    ),
    dishCancelled: cooks && changes.some(({ cancelled }) => cancelled > 0),
    incoming: cooks && before?.estado !== 'en_cocina' && !added.length,
    added,
    released:
      cooks &&
      !grown &&
      !added.length &&
      had.some(isUnfinished) &&
      !isAnyActive(had) &&
      isAnyActive(after.items),
  }
}

/** What comes to an order that was sent says so, also in the place of another line and after the guests have paid. */
function placesOfAdded(had: OrderLine[], { estado, items }: Standing) {
  const known = lastAdded(had)
  const wasOpen = estado === 'en_cocina' && had.some(isUnfinished)
  return items.flatMap((line, place) =>
    ((line.anadido ?? 0) > known && stateOf(line) !== 'en_espera') || (wasOpen && place >= had.length)
      ? place
      : [],
  )
}

/** The dishes of a table's order were taken off one by one, the last one too: the guests are still there. */
export const isEmptied = ({ mesa_id, datos_cliente, items }: Order) =>
  !!mesa_id && !datos_cliente.cancelada_fecha && items.every(line => line._cancelled || !isUnfinished(line))

const isAnyActive = (lines: OrderLine[]) =>
  lines.flatMap(dishesOf).some(dish => ['en_cocina', 'en_pase'].includes(stateOf(dish)))

export interface RemovedDish {
  /** Tells it from everything else that is taken off the order. */
  key: string
  /** With the units that are gone. */
  dish: OrderLine
}

/** What became of the dishes that there were. Of each, only units that the kitchen still had to make count. */
function changesOf(before: OrderLine[], after: OrderLine[]) {
  const left = unitsByDish(after)
  return Array.from(unitsByDish(before), ([id, { dish, all, open, off }]) => {
    const now = left.get(id) ?? { all: 0, open: 0, off: 0 }
    return {
      key: `${dish.nombre}|${all}|${dish.creado_el || dish.id || ''}`,
      dish,
      removed: Math.min(all - now.all, open - now.open),
      cancelled: Math.min(now.off - off, open - now.open),
    }
  })
}

/** A dish stays the same one whatever its state, also when the bill tells its units apart. */
function unitsByDish(lines: OrderLine[]) {
  const found = new Map<string, { dish: OrderLine; all: number; open: number; off: number }>()
  for (const dish of lines) {
    // the dessert that the guests choose in the end takes the place of the one left for later: nobody misses that
    if (dish._cancelled || !isDish(dish) || isToBeChosen(dish)) continue
    const id = `${dish.nombre}|${dish.creado_el || dish.id || ''}`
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
