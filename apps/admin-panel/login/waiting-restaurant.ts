/** The new restaurant that waits, in the browser, until its owner is signed in. */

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
  /** Left by the registration page: when it was written, and where the visitor seems to be. */
  timestamp?: number
  geo_country?: string
  geo_city?: string
  geo_country_code?: string
}

const key = 'pendingOnboardingData'
const oneHour = 3_600_000

/** A record that cannot be read, or whose visitor left an hour ago, is dropped. */
export function waitingRestaurant(): WaitingRestaurant | null {
  try {
    const waiting: WaitingRestaurant | null = JSON.parse(localStorage.getItem(key) ?? 'null')
    if (!waiting?.timestamp || Date.now() - waiting.timestamp <= oneHour) return waiting
  } catch {}
  forgetWaitingRestaurant()
  return null
}

export const keepWaitingRestaurant = (restaurant: WaitingRestaurant) =>
  localStorage.setItem(key, JSON.stringify(restaurant))

export const forgetWaitingRestaurant = () => localStorage.removeItem(key)
