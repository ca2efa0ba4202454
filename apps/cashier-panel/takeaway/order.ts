/** The order as the database takes it, from what has been typed and picked. */
import type { CustomerBag } from '../../../domain/orders/order-line.ts'
import { wayOfPaying } from '../../../domain/ways-of-paying.ts'
import { serviceTime } from '../../shared/clock.ts'
import { orderLinesOf } from '../../shared/dining-room/cart-lines.ts'
import { orders } from '../../shared/dining-room/live.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { amountIn, percentageIn } from '../../shared/kit/index.ts'
import { wallClock } from './delivery.ts'
import { type Entry, linesOf, type Typed } from './entry.ts'
import { channelOf, figuresOf, hasAddress, isOfPlatform, kmTo, wayAtTheDoor } from './figures.ts'

/**
 * What the two ways of sending add to the entry: payEntry sets isPaidFirst, _submitTakeawayOrder
 * passes the urgent mark.
 */
interface Sent {
  /** The order goes to the kitchen with its payment. */
  isPaidFirst?: boolean
  /**
   * False or left out, the stored order gets no urgente field at all, rather than a false one.
   */
  urgent?: boolean
}

/** The kitchen knows nothing of it yet. */
export const isWaiting = ({ order }: Entry) =>
  !order || (orders.get(order.id) ?? order).estado === 'pendiente_pago'

/**
 * Builds the order without storing anything, so the pre-bill can use it too. A stored order takes
 * its id along, and in visto the lines as they were when it was read.
 */
export function orderOf(entry: Entry, { isPaidFirst = false, urgent }: Sent = {}) {
  const { order } = entry
  // A pick-up time holds the order back, and so does a payment still to come, but only if the
  // kitchen does not have it: paying for one that is being cooked must not set it back to
  // pendiente_pago.
  const waits = pickUpTime(entry.form.values) || (isPaidFirst && isWaiting(entry))
  return {
    ...(order && { id: order.id, visto: order.items }),
    local_id: restaurant.id,
    tipo: entry.type,
    estado: waits ? 'pendiente_pago' : 'en_cocina',
    items: orderLinesOf(linesOf(entry), new Date(serviceTime()).toISOString(), { atTill: true }),
    datos_cliente: customerOf(entry),
    cliente_id: entry.client?.id ?? null,
    ...(urgent && { urgente: true }),
  }
}

/**
 * "2026-07-30T21:30", by the restaurant's clock; null for now. Without a day it is the next such hour: shortly before
 * midnight, a quarter past twelve is tomorrow.
 */
export function pickUpTime({ fecha, hora }: Pick<Typed, 'fecha' | 'hora'>) {
  if (!hora) return null
  const now = wallClock()
  // Only the hours are compared. At 23:50, "00:15" gives 23 − 0 = 23, more than 12, so tomorrow;
  // at 20:00, "19:30" gives 1 and stays today. A typed day goes before both.
  const isTomorrow = Number(now.time.slice(0, 2)) - Number(hora.slice(0, 2)) > 12
  return `${fecha || (isTomorrow ? wallClock(24 * 60).date : now.date)}T${hora}`
}

/**
 * Works on trimmed copies and leaves the form as typed. Without a name the order code serves as
 * one. If the channel is not found, its name is kept from the stored order. Delivery fields are
 * added for Domicilio only, so an address typed before a turn to Para Llevar is not sent.
 */
function customerOf(entry: Entry): CustomerBag {
  const typed = Object.fromEntries(
    Object.entries(entry.form.values).map(([field, value]) => [field, value.trim()]),
  ) as unknown as Typed
  const channel = channelOf(entry)
  return {
    nombre: typed.nombre || typed.codigo,
    telefono: typed.telefono,
    email: typed.email || null,
    codigo_pedido: typed.codigo || null,
    client_id: entry.client?.id ?? null,
    club_member_id: entry.client?.email ? entry.client.id : null,
    metodo_pago: isOfPlatform(entry) ? 'Plataforma' : wayAgreed(entry),
    hora_recogida: pickUpTime(typed),
    canal_reparto: entry.channel,
    canal_nombre: channel?.nombre ?? entry.order?.datos_cliente.canal_nombre ?? null,
    tipo_cobro: isOfPlatform(entry) ? 'plataforma' : 'directo',
    comision_pct: channel?.comision_pct ?? 0,
    notas_pedido: typed.notas_pedido,
    descuento_pct: percentageIn(typed.descuento),
    propina: amountIn(typed.propina),
    ...(entry.type === 'Domicilio' && deliveryOf(entry, typed)),
  }
}

const wayAgreed = (entry: Entry) => (entry.type === 'Domicilio' ? wayAtTheDoor(entry) : 'Efectivo')

function deliveryOf(entry: Entry, typed: Typed): CustomerBag {
  const { zone, fee } = figuresOf(entry)
  const method = wayAtTheDoor(entry)
  const place = hasAddress(entry) ? entry.place : null
  // Null without an address, and then direccion_km is left out; a distance of 0 is still sent. It
  // is rounded to three decimals: 2.34567 becomes 2.346.
  const km = place && kmTo(entry)
  const cash = wayOfPaying(method) === 'cash' ? amountIn(typed.paga_con) : 0
  return {
    direccion: hasAddress(entry) ? addressOf(typed) : '',
    zona_reparto: zone?.id ?? null,
    coste_envio: fee,
    notas_reparto: typed.notas_reparto || null,
    metodo_pago_cliente: method,
    ...(place && {
      direccion_lat: place.lat,
      direccion_lng: place.lng,
      direccion_formato: place.formatted,
    }),
    ...(km !== null && { direccion_km: Math.round(km * 1000) / 1000 }),
    // the change follows from the stored total
    ...(cash > 0 && { cambio_de: cash }),
  }
}

/**
 * Joins only the parts that are filled, so a missing floor leaves no comma behind.
 */
export const addressOf = ({ calle, piso }: Pick<Typed, 'calle' | 'piso'>) =>
  [calle.trim(), piso.trim()].filter(Boolean).join(', ')
