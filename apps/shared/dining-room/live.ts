/** The tables and their orders as they stand now, whoever changes them. */
import { groupBy } from '../../../domain/group-by.ts'
import { longestWait } from '../../../domain/orders/kitchen-board.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { totalOf } from '../../../domain/orders/prices.ts'
import { isDish } from '../../../domain/orders/readers.ts'
import {
  hasEnded,
  isClosed,
  isDone,
  isHeld,
  isLiveAtTable,
  isToBeServed,
} from '../../../domain/orders/states.ts'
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
        cliente_id, descuento_aplicado, valor_descuento_actual, pagado_en_partes, ultima_sesion_id, version`,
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

/** After so long nobody brings any more what was cooked for guests who have paid. */
const servedFor = 60 * 60_000

const isServedNow = ({ pagado_el, ultimo_plato_el }: Order) =>
  [pagado_el, ultimo_plato_el].some(moment => Date.parse(moment ?? '') > serviceTime() - servedFor)

/**
 * Its guests have paid before they had everything, and may have their money back. What is held for them, and a dessert that they
 * are still to choose, cannot have been served.
 */
const isStillServed = (order: Order) =>
  order.tipo === 'Mesa' &&
  hasEnded(order) &&
  order.por_servir === true &&
  !order.kds_archivada &&
  Date.parse(order.creado_el) > serviceTime() - longestWait &&
  (order.en_espera === true || isServedNow(order))

/** So many milliseconds ago, to ten minutes: the same question can be answered with "as before". */
const ago = (time: number) => {
  const step = 10 * 60_000
  return new Date(Math.floor((serviceTime() - time) / step) * step).toISOString()
}

const stillServed = () => {
  const lately = ['pagado_el', 'ultimo_plato_el'].map(moment => `${moment}.gte.${ago(servedFor)}`)
  return `and(tipo.eq.Mesa,por_servir.eq.true,kds_archivada.eq.false,creado_el.gte.${ago(longestWait)},or(en_espera.eq.true,${lately}))`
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
        creado_el, pagado_el, por_servir, en_espera, ultimo_plato_el, listo_el, kds_archivada, impresa, version`,
      )
      .eq('local_id', restaurant.id)
      .or(`estado.in.(${liveStates}),${stillServed()}`),
  isFollowed: order => liveStates.includes(order.estado) || isStillServed(order),
  inOrder: (one, other) => Date.parse(one.creado_el) - Date.parse(other.creado_el),
  workedOut: ({ items }, before) => ({
    total: totalOf(items),
    por_servir: isToBeServed(items),
    en_espera: items.some(isHeld),
    ...(items.filter(isHeld).length < before.items.filter(isHeld).length && {
      ultimo_plato_el: new Date(serviceTime()).toISOString(),
    }),
  }),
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

/**
 * Orders that earlier guests of the table have paid, and that are still to come to them there. Only the last of them may still get
 * what was held. A virtual table had none.
 */
export const ordersOfEarlierGuests = (table: Table) =>
  orders
    .all()
    .filter(
      order =>
        order.mesa_id === table.id &&
        order.sesion_id !== table.sesion_actual_id &&
        isStillServed(order) &&
        (order.sesion_id === table.ultima_sesion_id || isServedNow(order)) &&
        !isVirtual(table),
    )

/** When the kitchen last said on its displays that it had cooked all of a table's order. */
let lastCooked = 0
orders.onNews((_before, now) => {
  if (now?.tipo === 'Mesa' && now.listo_el) lastCooked = Math.max(lastCooked, Date.parse(now.listo_el))
})

/** Where nobody marks dishes, they were served half an hour after the kitchen had got the last of them. */
const isCooking = ({ creado_el, ultimo_plato_el }: Order) =>
  lastCooked > serviceTime() - 6 * 60 * 60_000 ||
  [creado_el, ultimo_plato_el].some(moment => Date.parse(moment ?? '') > serviceTime() - 30 * 60_000)

/** A dish of an order that was paid, and that somebody still brings. */
export const isStillBrought = (order: Order, dish: OrderLine) =>
  isDish(dish) && !isDone(dish) && (isHeld(dish) || (isServedNow(order) && isCooking(order)))

/** Unpaid orders of this evening, as the map counts them. */
export const liveOrdersOf = (table: Table) =>
  unpaidOrdersOf(table).filter(order => isLiveAtTable(order, table, serviceTime()))

/** All orders of this evening, paid or not, and what is taken along or delivered, until it has left. */
export const liveOrders = () =>
  orders.all().filter(order => {
    if (isStillServed(order)) return isServedNow(order)
    if (['en_reparto', 'entregado'].includes(order.estado)) return false
    const table = tables.get(order.mesa_id)
    return !table || isLiveAtTable(order, table, serviceTime())
  })
