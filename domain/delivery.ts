/** Where a restaurant delivers, for how much, and from which amount on: rings around it, by distance in a straight line. */
import { type Country, postcodeForm } from './countries.ts'
import { sumMoney } from './money.ts'
import type { Rows } from './rows.ts'

export interface Point {
  lat: number
  lng: number
}

/** A place that the maps service knows. */
export interface Place extends Point {
  /** Its address as the service writes it. */
  formatted: string
  place_id: string | null
  /** Only of a place that was chosen while typing. */
  name?: string | null
}

/** As everybody may read it. */
export type DeliveryZone = Omit<Rows['zonas_reparto'], 'local_id' | 'activo'>

/** The bounds and prices of a zone. A missing bound is 0. */
type Ring = Partial<Pick<Rows['zonas_reparto'], 'km_min' | 'km_max'>>
type ZoneTerms = Pick<Rows['zonas_reparto'], 'coste_envio' | 'pedido_minimo' | 'envio_gratis_desde'>

/** Whether the restaurant brings orders to its customers. Nobody has said so until one of the office's two switches is on. */
export const bringsOrders = ({
  reparto_activo,
  config_servicio,
}: Pick<Rows['locales'], 'reparto_activo' | 'config_servicio'>) =>
  reparto_activo ?? config_servicio.delivery === true

/** From where the restaurant delivers; null until that has been set. */
export function pointOf(restaurant: {
  delivery_lat: number | null
  delivery_lng: number | null
}): Point | null {
  const { delivery_lat: lat, delivery_lng: lng } = restaurant
  return lat && lng ? { lat, lng } : null
}

const earthRadius = 6371
const radians = (degrees: number) => (degrees * Math.PI) / 180

export function haversineKm(latA: number, lngA: number, latB: number, lngB: number) {
  const a =
    Math.sin(radians(latB - latA) / 2) ** 2 +
    Math.cos(radians(latA)) * Math.cos(radians(latB)) * Math.sin(radians(lngB - lngA) / 2) ** 2
  return 2 * earthRadius * Math.asin(Math.min(1, Math.sqrt(a)))
}

export const distanceKm = (from: Point, to: Point) => haversineKm(from.lat, from.lng, to.lat, to.lng)

/** The first zone that holds the distance; both of its ends belong to it. Null is outside the delivery area. */
export function findZoneForDistance<Zone extends Ring>(
  km: number | null | undefined,
  zones: readonly Zone[] | null | undefined,
): Zone | null {
  if (typeof km !== 'number' || !Number.isFinite(km) || !Array.isArray(zones)) return null
  return zones.find(zone => Number(zone.km_min ?? 0) <= km && km <= Number(zone.km_max ?? 0)) ?? null
}

/** The delivery zone of an order: that of its distance, else the one that was chosen by hand. */
export const zoneFor = <Zone extends Ring & { id: string }>(
  zones: readonly Zone[],
  km: number | null,
  chosen: string | null,
) => findZoneForDistance(km, zones) ?? zones.find(({ id }) => id === chosen) ?? null

/** Delivery costs nothing once the products reach the zone's amount for it. */
export const isFree = (
  { envio_gratis_desde: from }: Pick<ZoneTerms, 'envio_gratis_desde'>,
  products: number,
) => from !== null && from > 0 && products >= from

export const deliveryFee = (zone: ZoneTerms | null, products: number) =>
  !zone || isFree(zone, products) ? 0 : zone.coste_envio

/** How much the products are short of the zone's least order; 0 when it is reached. */
export const shortOfMinimum = (zone: Pick<ZoneTerms, 'pedido_minimo'> | null, products: number) =>
  Math.max(0, sumMoney([zone?.pedido_minimo ?? 0, -products]))

/** How much more makes the delivery free; 0 when it is, or never will be. */
export const shortOfFree = (zone: Pick<ZoneTerms, 'envio_gratis_desde'> | null, products: number) =>
  Math.max(0, sumMoney([zone?.envio_gratis_desde ?? 0, -products]))

/**
 * Whether a text still means the place that was chosen: floor and door may follow the street and its number, which stand
 * before the postcode. An empty field says nothing of another place.
 */
export function isStillPlace(text: string, { formatted }: Pick<Place, 'formatted'>, country: Country) {
  const street = formatted.split(new RegExp(`,\\s*${postcodeForm(country)}\\b`))[0]
  return !text || (text.startsWith(street) && !/^\d/.test(text.slice(street.length)))
}

/**
 * Street and floor, which stand behind each other in one text. What the map wrote is the street, whatever commas it has; of an
 * address typed by hand its number and its town belong there too: "Calle Mayor, 12, 3º B".
 */
export function addressIn(
  address: string | null | undefined,
  formatted: string | null | undefined,
  country: Country,
) {
  const whole = address ?? ''
  const end = formatted && whole.startsWith(formatted) ? formatted.length : typedStreet(whole, country)
  return { calle: whole.slice(0, end).trim(), piso: whole.slice(end).replace(/^[,\s]+/, '') }
}

/** How many letters of an address are the street. */
function typedStreet(address: string, country: Country) {
  const [street] = address.split(',')
  let end = street.length
  const take = (part: RegExp) => {
    end += part.exec(address.slice(end))?.[0].length ?? 0
  }
  const hasNumber = /\d\s*[a-z]?\s*$/i.test(street)
  if (!hasNumber) take(/^,\s*(n\D{0,7})?\d+\s*[a-z]?\s*(?=,|$)/i)
  // its postcode and town
  take(new RegExp(`^,\\s*${postcodeForm(country)}\\b.*`))
  return end
}

const houseAtEnd = /(?:^|\W)(s\/n|\d[\d/ -]*(?:[a-z]|bis)?)\s*$/i

/** The house number in an address, "12" or "s/n": it ends the street, or stands behind it. */
export const houseIn = (address: string) =>
  address
    .split(',')
    .map(part => houseAtEnd.exec(part)?.[1])
    .find(Boolean)

/** The map may know the street alone: "Calle Ancha, 12, 11540 Sanlúcar". */
export function withHouse(formatted: string, number: string) {
  if (!number.trim() || houseIn(formatted)) return formatted
  const [street, ...town] = formatted.split(',')
  return [street, ` ${number.trim()}`, ...town].join()
}

/** The minutes that the kitchen needs, as they were typed: within four hours, and 15 where there are none. */
export const preparationTime = (typed: string) => Math.min(240, Math.max(0, Number.parseInt(typed, 10) || 15))
