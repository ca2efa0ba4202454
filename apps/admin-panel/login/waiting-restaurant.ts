/** The new restaurant that waits, in the browser, until its owner is signed in. */
import { ZV_COUNTRIES } from '../../shared/countries.ts'
import {
  forgetWaitingSignUp,
  isFresh,
  type WaitingSignUp,
  waitingSignUp,
} from '../../shared/sign-in/waiting-sign-up.ts'

export interface WaitingRestaurant {
  nombre?: string
  localidad?: string
  ciudad?: string
  pais?: string
  telefono?: string
  empleados?: string
  moneda_codigo?: string
  moneda_simbolo?: string
  impuesto_nombre?: string
  impuesto_pct?: number
  moneda_decimales?: number
  /** When it was written, and where the visitor seems to be. */
  timestamp?: number
  geo_country?: string
  geo_city?: string
  geo_country_code?: string
}

const key = 'pendingOnboardingData'

/** A record that cannot be read, or whose visitor left an hour ago, is dropped. */
export function waitingRestaurant(): WaitingRestaurant | null {
  const signedUp = waitingSignUp()
  if (signedUp) return fromSignUp(signedUp)
  try {
    const waiting: WaitingRestaurant | null = JSON.parse(localStorage.getItem(key) ?? 'null')
    if (!waiting?.timestamp || isFresh(waiting.timestamp)) return waiting
  } catch {}
  localStorage.removeItem(key)
  return null
}

export function keepWaitingRestaurant(restaurant: WaitingRestaurant) {
  forgetWaitingSignUp()
  localStorage.setItem(key, JSON.stringify(restaurant))
}

export function forgetWaitingRestaurant() {
  forgetWaitingSignUp()
  localStorage.removeItem(key)
}

/**
 * The restaurant for which an account was made, as the account remembers it. Whoever comes back on another day or another
 * device is not asked again.
 */
export function restaurantOfAccount(metadata: Record<string, unknown> = {}): WaitingRestaurant | null {
  const { nombre_restaurante: name, ...place } = metadata
  return typeof name === 'string' && name.trim() ? fromSignUp({ ...place, restaurantName: name }) : null
}

/** The restaurant begins with its country's money and tax. A device in Europe is not believed to be in America. */
function fromSignUp({ restaurantName, ...place }: WaitingSignUp): WaitingRestaurant {
  const money = ZV_COUNTRIES[place.geo_country ?? '']
  const isInEurope = Intl.DateTimeFormat().resolvedOptions().timeZone.startsWith('Europe/')
  const isHere = money && (!isInEurope || ['EUR', 'GBP'].includes(money.code))
  return {
    ...place,
    nombre: restaurantName?.trim(),
    ...(isHere && {
      moneda_codigo: money.code,
      moneda_simbolo: money.symbol,
      impuesto_nombre: money.taxName,
      impuesto_pct: money.taxPct,
      moneda_decimales: money.decimals,
    }),
  }
}
