/** The new restaurant that waits, in the browser, until its owner is signed in. */
import { firstChoice, type ToldCountry, toldBy } from '../../shared/sign-in/country-choice.ts'
import {
  forgetWaitingSignUp,
  isFresh,
  type WaitingSignUp,
  waitingSignUp,
} from '../../shared/sign-in/waiting-sign-up.ts'

export interface WaitingRestaurant extends ToldCountry {
  nombre?: string
  localidad?: string
  ciudad?: string
  telefono?: string
  empleados?: string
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

/** Accounts of earlier versions did not tell the country; then it is the device's. */
const fromSignUp = ({ restaurantName, ...told }: WaitingSignUp): WaitingRestaurant => ({
  ...told,
  ...toldBy(firstChoice(told)),
  nombre: restaurantName?.trim(),
})
