/** The orders as the kitchen has to cook them, whoever changes them; and the cook's own steps. */
import { isForKitchen, longestWait, waitsSince } from '../../domain/orders/kitchen-board.ts'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { dishListOf, isToBeChosen } from '../../domain/orders/readers.ts'
import { withDishes } from '../../domain/orders/seen-line.ts'
import { isDone } from '../../domain/orders/states.ts'
import type { Step } from '../../domain/orders/steps.ts'
import type { Rows } from '../../domain/rows.ts'
import { byNumber } from '../../domain/tables.ts'
import { backendClient } from '../shared/backend/index.ts'
import { serviceTime } from '../shared/clock.ts'
import { derived } from '../shared/derived.ts'
import { redraw } from '../shared/draw.ts'
import { liveRows } from '../shared/live-rows/index.ts'
import { stepOn } from '../shared/take-step.ts'
import { canBeRead } from './kitchen-orders.ts'
import { type Order, type Table, tableColumns } from './records.ts'
import { page } from './state.ts'

/** An order names its table only by the id. */
export const tables = liveRows<'mesas', Table>('mesas', {
  restaurant: () => page.restaurantId,
  read: () => backendClient.from('mesas').select(tableColumns).eq('local_id', page.restaurantId),
  inOrder: byNumber,
  changed: redraw,
})

/** As they are stored. What the kitchen makes of them is `liveOrders`. */
export const orders = liveRows<'comandas', Rows['comandas']>('comandas', {
  restaurant: () => page.restaurantId,
  read: () =>
    backendClient
      .from('comandas')
      .select()
      .eq('local_id', page.restaurantId)
      .eq('kds_archivada', false)
      .eq('por_servir', true)
      .or(['creado_el', 'en_cocina_el'].map(since => `${since}.gte.${longestAgo()}`).join()),
  isFollowed: row => isForKitchen(orderOf(row), serviceTime()),
  inOrder: (one, other) => waitsSince(orderOf(one)) - waitsSince(orderOf(other)),
  changed: redraw,
})

/** To the hour: the same question can be answered with "as before". */
const longestAgo = () => {
  const hour = 3_600_000
  return new Date(Math.floor((serviceTime() - longestWait) / hour) * hour).toISOString()
}

/** Orders on which the kitchen still has work, those that wait longest first. */
export const liveOrders = derived(
  () => [orders.all(), tables.all()],
  (rows, _tables) => rows.map(orderOf),
)

/** Also one that has left the kitchen lately. */
export function orderNow(id: string) {
  const row = orders.get(id)
  return row && orderOf(row)
}

// ---------------------------------------------------------------- what the kitchen makes of an order

/** An order stays the same object until something about it changes: its card is worked out once. */
const made = new WeakMap<Rows['comandas'], Order>()

export function orderOf(row: Rows['comandas']): Order {
  const last = made.get(row)
  const mesas = tables.get(row.mesa_id) ?? null
  if (last && last.mesas?.numero_mesa === mesas?.numero_mesa) return last
  // one order that makes no sense takes nothing away from the others
  const order = canBeRead(row.items)
    ? { ...row, mesas, items: row.items.map(asCooked) }
    : { ...row, mesas, items: [], unreadable: true }
  made.set(row, order)
  return order
}

/** A dessert still to be chosen waits, whatever its line says: the kitchen hears of it when it is chosen. */
function asCooked(line: OrderLine): OrderLine {
  const dishes = dishListOf(line)
  if (dishes) return withDishes(line, dishes.map(asCooked))
  return isToBeChosen(line) && !isDone(line) ? { ...line, estado_item: 'en_espera' } : line
}

// ---------------------------------------------------------------- this screen's own steps

/** A step of the cook is an optimistic update: it stands at once, and is stored when there is a network. */
export const takeStep = (ids: string[], step: Step) => stepOn(orders, ids, step, { patient: true })
