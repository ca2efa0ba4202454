/** The deliveries as they are stored, followed live; and as the phone last knew them, for when there is no signal. */
import { takenAtTheDoor } from '../../domain/ways-of-paying.ts'
import { backendClient } from '../shared/backend/index.ts'
import { serviceTime } from '../shared/clock.ts'
import { redraw } from '../shared/draw.ts'
import { liveRows } from '../shared/live-rows/index.ts'
import type { Order } from './order.ts'
import { page } from './state.ts'

const underWay = ['en_cocina', 'listo', 'en_reparto']

/** An order for later is not, until the kitchen begins with it. */
export const isUnderWay = ({ tipo, estado }: Pick<Order, 'tipo' | 'estado'>) =>
  tipo === 'Domicilio' && underWay.includes(estado)

export const orders = liveRows<'comandas', Order>('comandas', {
  restaurant: () => page.restaurantId,
  read: () => {
    const here = backendClient
      .from('comandas')
      .select()
      .eq('local_id', page.restaurantId)
      .eq('tipo', 'Domicilio')
    return page.askedFor ? here.eq('id', page.askedFor) : here.in('estado', underWay)
  },
  isFollowed: order => (page.askedFor ? order.id === page.askedFor : isUnderWay(order)),
  inOrder: (one, other) => Date.parse(other.creado_el) - Date.parse(one.creado_el),
  changed: () => {
    keepOrders()
    redraw()
  },
})

/** Reads them afresh. Without an answer those that are known stay. */
export async function loadOrders() {
  if (page.start !== 'running') return
  const error = await orders.refresh()
  page.isReached = error?.code !== 'network'
  if (!error) page.readAt = serviceTime()
  page.problem = problemWith(error)
  keepOrders()
  redraw()
}

function problemWith(error: { code: string; message: string } | null) {
  if (!page.askedFor || orders.get(page.askedFor)) return ''
  // an address that was cut short names no order either
  return !error || error.code === '22P02'
    ? 'El pedido solicitado no existe o ya no está disponible.'
    : `Error de conexión: ${error.message}`
}

export async function loadWaysToPay() {
  const { data } = await backendClient
    .from('locales')
    .select('config_servicio')
    .eq('id', page.restaurantId)
    .maybeSingle()
  if (data) page.waysToPay = takenAtTheDoor(data.config_servicio)
  redraw()
}

export function followOrders() {
  const filter = page.askedFor ? `id=eq.${page.askedFor}` : `local_id=eq.${page.restaurantId}`
  backendClient
    .channel(`rider-orders-${Date.now()}`)
    .onChange({ table: 'comandas', event: '*', filter }, orders.hear)
    // changes may have been missed until now
    .join(status => status === 'SUBSCRIBED' && loadOrders())
  setInterval(loadOrders, 10_000)
}

// ---------------------------------------------------------------- on this phone

const key = 'zv_rider_orders'
const whose = () => `${page.restaurantId} ${page.employeeId}`

/** Kept orders go with the tab, as its session does: no addresses stay behind on a phone that others use. */
function keepOrders() {
  try {
    const known = { whose: whose(), readAt: page.readAt, orders: orders.all() }
    sessionStorage.setItem(key, JSON.stringify(known))
  } catch {}
}

export function recallOrders() {
  const kept = JSON.parse(sessionStorage.getItem(key) ?? 'null')
  if (kept?.whose !== whose()) return
  page.readAt = kept.readAt
  for (const order of kept.orders) orders.take(order)
}
