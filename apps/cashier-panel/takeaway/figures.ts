/** The cost of an order as it has been typed, and where it goes. The database works out the same. */
import { distanceKm, findZoneForDistance, isFree, zoneFor } from '../../../domain/delivery.ts'
import { roundMoney, sumMoney } from '../../../domain/money.ts'
import { balanceOf } from '../../../domain/orders/balance.ts'
import { takenAtTheDoor, wayOfPaying } from '../../../domain/ways-of-paying.ts'
import { currency } from '../../shared/currency.ts'
import { totalOfCart } from '../../shared/dining-room/cart-lines.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { amountIn, percentageIn } from '../../shared/kit/index.ts'
import { delivery } from './delivery.ts'
import { type Entry, linesOf } from './entry.ts'

export function channelOf({ channel, order }: Pick<Entry, 'channel' | 'order'>) {
  const known = delivery.channels.find(({ id }) => id === channel)
  const bag = order?.datos_cliente
  if (known || !bag || bag.canal_reparto !== channel || bag.tipo_cobro !== 'plataforma') return known
  // deleted since: it still collects for its orders, and asks for no more than it gave
  const { codigo_pedido: codigo, nombre, telefono, email, direccion } = bag
  const given = Object.entries({ codigo, nombre, telefono, email, direccion }).filter(([, text]) => text)
  return {
    nombre: bag.canal_nombre,
    tipo_cobro: bag.tipo_cobro,
    comision_pct: bag.comision_pct,
    campos_requeridos: given.map(([field]) => field),
  }
}

export type Asked = 'codigo' | 'nombre' | 'telefono' | 'email' | 'direccion'

/** Fields that the customer is asked for: all but the code, unless the channel says otherwise. */
export const isAsked = (entry: Entry, field: Asked) =>
  channelOf(entry)?.campos_requeridos?.includes(field) ?? field !== 'codigo'

/** The platform takes the money, and pays the restaurant later. */
export const isOfPlatform = (entry: Pick<Entry, 'channel' | 'order'>) =>
  channelOf(entry)?.tipo_cobro === 'plataforma'

/** Otherwise what was paid for the stored order goes back. */
const hasSamePayer = (entry: Entry) =>
  isOfPlatform(entry) === (entry.order?.datos_cliente.tipo_cobro === 'plataforma')

export const isPaid = (entry: Entry) => entry.order?.pagado === true && hasSamePayer(entry)

export const paidFor = (entry: Entry) =>
  entry.order && hasSamePayer(entry) ? balanceOf(entry.order).paid : 0

/** In a straight line; null while nobody knows where the street is. */
export const kmTo = ({ place }: Pick<Entry, 'place'>) =>
  place && delivery.point ? distanceKm(delivery.point, place) : null

/** A platform that brings the order itself says nothing of the address. */
export const hasAddress = (entry: Entry) => entry.type === 'Domicilio' && isAsked(entry, 'direccion')

const zoneOf = (entry: Entry) => (hasAddress(entry) ? zoneFor(delivery.zones, kmTo(entry), entry.zone) : null)

/** The address is known to lie beyond all zones. */
export function isTooFar(entry: Entry) {
  const km = hasAddress(entry) ? kmTo(entry) : null
  return km !== null && delivery.zones.length > 0 && !findZoneForDistance(km, delivery.zones)
}

/** The delivery fee of a stored order where no zone tells: the postcodes' fee, or that of a zone which is gone. */
const agreedFee = (entry: Entry) =>
  hasAddress(entry) &&
  entry.order?.tipo === 'Domicilio' &&
  entry.zone === (entry.order.datos_cliente.zona_reparto ?? null)
    ? (entry.order.datos_cliente.coste_envio ?? 0)
    : 0

/** Free delivery that an order was taken with stays: a dish may have run out since, and the customer has changed nothing. */
const staysFree = ({ order }: Entry, zone: { id: string }) =>
  order?.tipo === 'Domicilio' &&
  order.datos_cliente.zona_reparto === zone.id &&
  order.datos_cliente.coste_envio === 0

export function figuresOf(entry: Entry) {
  const { decimals } = currency()
  const products = totalOfCart(linesOf(entry))
  const zone = zoneOf(entry)
  const goesFree = zone !== null && (isFree(zone, products) || staysFree(entry, zone))
  const fee = goesFree ? 0 : zone ? zone.coste_envio : agreedFee(entry)
  // a changed order keeps what came off it otherwise
  const {
    cashback_consumido = 0,
    descuento_cobro = 0,
    descuento_cobro_parte = 1,
  } = entry.order?.datos_cliente ?? {}
  const share = 1 - percentageIn(entry.form.values.descuento) / 100
  const discounted = roundMoney(Math.max(0, products * share - cashback_consumido), decimals)
  const tip = amountIn(entry.form.values.propina)
  const inFull = sumMoney([discounted, tip, fee], decimals)
  return {
    products,
    zone,
    fee,
    tip,
    off: roundMoney(products - discounted, decimals),
    isFree: goesFree,
    total: roundMoney(
      inFull - Math.min(descuento_cobro, roundMoney(inFull * descuento_cobro_parte, decimals)),
      decimals,
    ),
  }
}

// ---------------------------------------------------------------- at the door

/** The way of paying agreed for a stored order still holds. */
export const waysAtTheDoor = ({ order, paysRider }: Entry) => [
  ...new Set([...takenAtTheDoor(restaurant.services), ...(order ? [paysRider] : [])]),
]

export function wayAtTheDoor(entry: Entry) {
  const ways = waysAtTheDoor(entry)
  return ways.includes(entry.paysRider) ? entry.paysRider : ways[0]
}

/** Change from the note that the customer has named; below zero, what it lacks. Null when there is nothing to reckon. */
export function changeFor(entry: Entry) {
  const owed = figuresOf(entry).total - paidFor(entry)
  const given = wayOfPaying(wayAtTheDoor(entry)) === 'cash' ? amountIn(entry.form.values.paga_con) : 0
  return given && owed > 0 ? roundMoney(given - owed, currency().decimals) : null
}
