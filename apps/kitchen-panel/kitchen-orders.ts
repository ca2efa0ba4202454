/** Which orders the kitchen has work on, and what a change of one means to it. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { dishesOf, isDish, isToBeChosen } from '../../domain/orders/readers.ts'
import { isCancelled, isDone, stateOf } from '../../domain/orders/states.ts'
import type { Order } from './records.ts'

/** Paid orders too: guests may pay before their dishes are ready. */
export const kitchenStates = ['en_cocina', 'pagada', 'parcial', 'listo', 'servido', 'pendiente_pago']

/** Older orders were forgotten, not cooked. */
export const longestWait = 18 * 60 * 60_000

export const isForKitchen = (order: Order, now: number) =>
  kitchenStates.includes(order.estado) &&
  !order.kds_archivada &&
  // paid together with others, its dishes stand in the order that took over the bill
  !order.datos_cliente.consolidada_en_master &&
  now - Date.parse(order.creado_el) <= longestWait &&
  order.items.some(isUnfinished)

const isUnfinished = (line: OrderLine) =>
  isDish(line) && (line.es_menu && line.sub_items?.length ? line.sub_items : [line]).some(one => !isDone(one))

// ---------------------------------------------------------------- what a change means

export interface News {
  /** The whole order was cancelled. */
  cancelled: boolean
  /** Dishes that were taken off the order. */
  removed: RemovedDish[]
  /** A dish was marked as cancelled. */
  dishCancelled: boolean
  /** The order has reached the kitchen. */
  incoming: boolean
  /** The place of the first line that was added; null when none was. */
  addedFrom: number | null
  /** The kitchen had nothing to do but wait, and now a held course is released. */
  released: boolean
}

type Standing = Pick<Order, 'estado' | 'items'>

/** `before` is the order as the kitchen knew it, if it did. */
export function newsOf(before: Standing | undefined, after: Standing): News {
  const cooks = after.estado === 'en_cocina'
  const had = before?.items ?? []
  const grown = after.items.length > had.length
  return {
    // what was never sent is cancelled whenever its table is freed, and nobody cooks it
    cancelled: isCancelled(after) && !!before && !isCancelled(before) && had.length > 0,
    removed: isCancelled(after) ? [] : removedDishes(had, after.items),
    dishCancelled: cooks && !!before && after.items.some(isOff) && !had.some(isOff),
    incoming: cooks && before?.estado !== 'en_cocina',
    addedFrom: cooks && had.some(isUnfinished) && grown ? had.length : null,
    released: cooks && !grown && had.some(isUnfinished) && !isAnyActive(had) && isAnyActive(after.items),
  }
}

const isOff = (line: OrderLine) => stateOf(line) === 'cancelado'
const isAnyActive = (lines: OrderLine[]) =>
  lines.flatMap(dishesOf).some(dish => ['en_cocina', 'en_pase'].includes(stateOf(dish)))

export interface RemovedDish {
  /** Tells it from everything else that is taken off the order. */
  key: string
  /** With the units that are gone. */
  dish: OrderLine
}

function removedDishes(before: OrderLine[], after: OrderLine[]): RemovedDish[] {
  const left = unitsByDish(after)
  return Array.from(unitsByDish(before), ([id, { dish, units }]) => ({
    key: `${dish.nombre}|${units}|${dish.creado_el || dish.id || ''}`,
    dish: { ...dish, cantidad: units - (left.get(id)?.units ?? 0) },
  })).filter(({ dish }) => dish.cantidad > 0)
}

/** A dish stays the same one whatever its state, also when the bill tells its units apart. */
function unitsByDish(lines: OrderLine[]) {
  const found = new Map<string, { dish: OrderLine; units: number }>()
  for (const dish of lines) {
    // the dessert that the guests choose in the end takes the place of the one left for later: nobody misses that
    if (dish._cancelled || !isDish(dish) || isToBeChosen(dish)) continue
    const id = `${dish.nombre}|${dish.creado_el || dish.id || ''}`
    found.set(id, { dish, units: (found.get(id)?.units ?? 0) + (dish.cantidad || 1) })
  }
  return found
}
