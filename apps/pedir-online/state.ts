/** State of the page for online orders. The cart and what was typed also stand in the phone's storage. */
import {
  type DeliveryZone,
  distanceKm,
  findZoneForDistance,
  type Place,
  type Point,
} from '../../domain/delivery.ts'
import { sumMoney } from '../../domain/money.ts'
import type { Functions } from '../../domain/rows.ts'
import { type Moment, momentOf } from '../../domain/wall-clock.ts'
import { feeOf, leastOrderOf, mostCashback, type WebService } from '../../domain/web-orders.ts'
import { serviceTime } from '../shared/clock.ts'
import { currency } from '../shared/currency.ts'
import { newForm } from '../shared/kit/form.ts'

export type OrderType = 'Domicilio' | 'Para Llevar'
export type Restaurant = Functions['get_public_local']['answer'][number]
export type Category = Functions['get_public_categories']['answer'][number]
export type Product = Functions['get_public_products']['answer'][number]

export interface CartLine {
  id: string
  nombre: string
  precio: number
  imagen_url: string
  qty: number
  /** Paid with so many of the club's points for each. */
  _canje?: true
  _canje_pts?: number
}

/** The member who is signed in to the club. The id is null until the restaurant has a card for the account. */
export interface ClubMember {
  id: string | null
  nombre: string
  puntos: number
  saldo_cashback: number
}

export const page = {
  orderType: 'Para Llevar' as OrderType,
  localId: new URLSearchParams(location.search).get('local') ?? '',
  localData: null as Restaurant | null,
  /** Why there is no menu. */
  failure: '',
  mayRetry: false,
  /** Why nobody can order now; null when they can. It is decided once, as the page opens. */
  motivoCierre: null as string | null,
  categories: [] as Category[],
  products: [] as Product[],
  selectedCat: null as string | null,
  cart: [] as CartLine[],
  cliente: null as ClubMember | null,
  cashbackAmount: 0,
  /** On which day the kitchen opens, as the guest has read it; null when it was open. */
  openingShown: null as string | null,
  delivery: {
    /** From where the restaurant delivers. Without it postcodes decide, not distances. */
    from: null as Point | null,
    zonas: [] as DeliveryZone[],
    picked: null as Place | null,
    /** The guest has seen what the delivery to this address costs. */
    isConfirmed: false,
  },
}

/** The guest's entries on the way to the payment. */
export const form = newForm('pedido', {
  nombre: '',
  telefono: '',
  email: '',
  direccion: '',
  /** Of the house, where the chosen address has none. */
  numero: '',
  cp: '',
  piso: '',
  notas_repartidor: '',
  franjaHoraria: 'asap' as 'asap' | 'programada',
  /** "2027-01-31" and "13:00", of an order for later. */
  fechaProgramada: '',
  horaProgramada: '',
  clubOptIn: false,
})

export const isDelivery = () => page.orderType === 'Domicilio'
export const service = (): WebService => (isDelivery() ? 'domicilio' : 'llevar')

/** Where guests come back to who leave the page for a payment or a mail. */
export const pageAddress = () => `${location.origin}${location.pathname}?local=${page.localId}`

/** The restaurant, on everything that is shown once there is one. */
export const restaurant = () => page.localData as Restaurant

/** On the restaurant's clock, wherever the guest is. */
export const now = (): Moment => momentOf(new Date(serviceTime()), page.localData?.zona_horaria)

/** Nobody chooses options here: these a product has. */
export const optionsOf = (id: string) => page.products.find(product => product.id === id)?.opciones ?? []

// ---------------------------------------------------------------- what the order comes to

export const subtotalCarrito = () => sumMoney(page.cart.map(({ precio, qty }) => precio * qty))

/** The chosen address: how far it is, and in which zone. */
export function whereTo() {
  const { from, picked, zonas } = page.delivery
  const km = from && picked && distanceKm(from, picked)
  return { km, zona: findZoneForDistance(km, zonas) }
}

export const tarifaEnvio = () => feeOf(restaurant(), service(), whereTo().zona, subtotalCarrito())
export const minimoDelivery = () => leastOrderOf(restaurant(), service(), whereTo().zona)

/** Of the member's balance, what this order takes. */
export const usableCashback = () =>
  page.cliente?.id ? mostCashback(page.cliente.saldo_cashback, subtotalCarrito(), currency().code) : 0

/** A choice that the cart has become too small for counts no more. */
export const cashbackSpent = () => (page.cashbackAmount > usableCashback() ? 0 : page.cashbackAmount)

export const total = () => sumMoney([subtotalCarrito(), tarifaEnvio(), -cashbackSpent()])

/** The member's points that are left beside the prizes in the cart. */
export const pointsLeft = () =>
  page.cart.reduce((left, { _canje_pts = 0, qty }) => left - _canje_pts * qty, page.cliente?.puntos ?? 0)
