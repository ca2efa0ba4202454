/** The tables and their orders as they stand now, whoever changes them. */
import { groupBy } from '../../../domain/group-by.ts'
import { totalOf } from '../../../domain/orders/prices.ts'
import { isClosed, isLiveAtTable, isToBeServed } from '../../../domain/orders/states.ts'
import { byNumber } from '../../../domain/tables.ts'
import { backendClient } from '../backend/index.ts'
import { serviceTime } from '../clock.ts'
import { derived } from '../derived.ts'
import { redraw } from '../draw.ts'
import { liveRows } from '../live-rows/index.ts'
import type { Order, Table } from './records.ts'
import { isVirtual, restaurant } from './restaurant.ts'

/** All tables, by number. */
export const tables = liveRows<'mesas', Table>('mesas', {
  restaurant: () => restaurant.id,
  read: () =>
    backendClient
      .from('mesas')
      .select(
        `id, salon_id, numero_mesa, capacidad, pos_x, pos_y, forma, estado, sesion_actual_id, pax, llamada_camarero,
        cliente_id, descuento_aplicado, valor_descuento_actual, pagado_en_partes, version`,
      )
      .eq('local_id', restaurant.id),
  inOrder: byNumber,
  changed: redraw,
})

const liveStates = [
  'abierta',
  'en_cocina',
  'listo',
  'pendiente_pago',
  'en_espera',
  'parcial',
  'en_reparto',
  'entregado',
]

/** After so long nobody brings a dish any more to guests who have paid. */
const servedFor = 60 * 60_000

/** Its guests have paid before they had everything. */
const isStillServed = ({ tipo, estado, por_servir, kds_archivada, pagado_el }: Order) =>
  tipo === 'Mesa' &&
  estado === 'pagada' &&
  por_servir === true &&
  !kds_archivada &&
  Date.parse(pagado_el ?? '') > serviceTime() - servedFor

/** To ten minutes: the same question can be answered with "as before". */
const lately = () => {
  const step = 10 * 60_000
  return new Date(Math.floor((serviceTime() - servedFor) / step) * step).toISOString()
}

/**
 * The orders on which somebody has still to work, the oldest first: those of tables, takeaway and deliveries that are neither
 * paid nor cancelled, and those of guests who have paid and wait for a dish.
 */
export const orders = liveRows<'comandas', Order>('comandas', {
  restaurant: () => restaurant.id,
  read: () =>
    backendClient
      .from('comandas')
      .select(
        `id, mesa_id, sesion_id, tipo, estado, pagado, total, items, datos_cliente, urgente, idempotency_key,
        creado_el, pagado_el, por_servir, kds_archivada, impresa, version`,
      )
      .eq('local_id', restaurant.id)
      .or(
        `estado.in.(${liveStates}),and(tipo.eq.Mesa,estado.eq.pagada,por_servir.eq.true,kds_archivada.eq.false,pagado_el.gte.${lately()})`,
      ),
  isFollowed: order => liveStates.includes(order.estado) || isStillServed(order),
  inOrder: (one, other) => Date.parse(one.creado_el) - Date.parse(other.creado_el),
  workedOut: ({ items }) => ({ total: totalOf(items), por_servir: isToBeServed(items) }),
  changed: redraw,
})

// ---------------------------------------------------------------- look-ups

const unpaidByTable = derived(
  () => [orders.all()],
  all =>
    groupBy(
      all.filter(order => !isClosed(order)),
      order => order.mesa_id,
    ),
)

/** Orders that the guests of a table have not yet paid. */
export const unpaidOrdersOf = ({ id }: Pick<Table, 'id'>): Order[] => unpaidByTable().get(id) ?? []

/** Orders that they have paid and are still to get. */
export const paidOrdersOf = ({ id, sesion_actual_id }: Pick<Table, 'id' | 'sesion_actual_id'>) =>
  orders
    .all()
    .filter(order => order.mesa_id === id && order.sesion_id === sesion_actual_id && isStillServed(order))

/** Orders that earlier guests of the table have paid, and that are still to come to them there. A virtual one had none. */
export const ordersOfEarlierGuests = (table: Pick<Table, 'id' | 'salon_id' | 'sesion_actual_id'>) =>
  orders
    .all()
    .filter(
      order =>
        order.mesa_id === table.id &&
        order.sesion_id !== table.sesion_actual_id &&
        isStillServed(order) &&
        !isVirtual(table),
    )

/** Unpaid orders of this evening, as the map counts them. */
export const liveOrdersOf = (table: Table) =>
  unpaidOrdersOf(table).filter(order => isLiveAtTable(order, table, serviceTime()))

/** All orders of this evening, paid or not, and what is taken along or delivered, until it has left. */
export const liveOrders = () =>
  orders.all().filter(order => {
    if (isStillServed(order)) return true
    if (['en_reparto', 'entregado'].includes(order.estado)) return false
    const table = tables.get(order.mesa_id)
    return !table || isLiveAtTable(order, table, serviceTime())
  })
