/** The tables and their orders as they stand now, whoever changes them. */
import { groupBy } from '../../domain/group-by.ts'
import { sumMoney } from '../../domain/money.ts'
import { totalOf } from '../../domain/orders/prices.ts'
import { isClosed, isLiveAtTable } from '../../domain/orders/states.ts'
import { byNumber } from '../../domain/tables.ts'
import { backendClient } from '../shared/backend/index.ts'
import { serviceTime } from '../shared/clock.ts'
import { derived } from '../shared/derived.ts'
import { redraw } from '../shared/draw.ts'
import { liveRows } from '../shared/live-rows.ts'
import type { Order, Table } from './records.ts'
import { page } from './state.ts'

/** All tables, by number. */
export const tables = liveRows<'mesas', Table>('mesas', {
  read: () =>
    backendClient
      .from('mesas')
      .select(
        `id, salon_id, numero_mesa, capacidad, forma, estado, sesion_actual_id, pax, llamada_camarero,
        descuento_aplicado, valor_descuento_actual, version`,
      )
      .eq('local_id', page.restaurantId),
  inOrder: byNumber,
  changed: redraw,
})

const liveStates = ['abierta', 'en_cocina', 'listo', 'pendiente_pago', 'en_espera', 'parcial']

/** The orders that are neither paid nor cancelled, the oldest first: those of tables, takeaway and deliveries. */
export const orders = liveRows<'comandas', Order>('comandas', {
  read: () =>
    backendClient
      .from('comandas')
      .select(
        `id, mesa_id, sesion_id, tipo, estado, pagado, total, items, datos_cliente, urgente, idempotency_key,
        creado_el, version`,
      )
      .eq('local_id', page.restaurantId)
      .in('estado', liveStates),
  isFollowed: ({ estado }) => liveStates.includes(estado),
  inOrder: (one, other) => Date.parse(one.creado_el) - Date.parse(other.creado_el),
  workedOut: ({ items }) => ({ total: totalOf(items) }),
  changed: redraw,
})

// ---------------------------------------------------------------- look-ups

/** The table at hand, or undefined when it is not loaded. */
export const selectedTable = () => tables.get(page.tableId)

const unpaidByTable = derived(
  () => [orders.all()],
  all =>
    groupBy(
      all.filter(order => !isClosed(order)),
      order => order.mesa_id,
    ),
)

/** What the guests of a table have ordered and not yet paid. */
export const unpaidOrdersOf = ({ id }: Pick<Table, 'id'>): Order[] => unpaidByTable().get(id) ?? []

/** What the table at hand has been sent. An order that is still being stored stands in the cart until that is done. */
export function sentOrders(): Order[] {
  const table = selectedTable()
  return table ? unpaidOrdersOf(table).filter(order => order.idempotency_key !== page.cart.key) : []
}

export const sentTotal = () => sumMoney(sentOrders().map(order => order.total))

/** Those of this evening, as the map counts them. */
export const liveOrdersOf = (table: Table) =>
  unpaidOrdersOf(table).filter(order => isLiveAtTable(order, table, serviceTime()))

/** All orders of this evening, and what is taken along or delivered. */
export const liveOrders = () =>
  orders.all().filter(order => {
    const table = tables.get(order.mesa_id)
    return !table || isLiveAtTable(order, table, serviceTime())
  })
