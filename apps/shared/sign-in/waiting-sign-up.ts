/** A new owner's sign-up as it was typed. It waits in the browser until the sign-in makes the restaurant of it. */
import type { ToldCountry } from './country-choice.ts'

export interface WaitingSignUp extends ToldCountry {
  restaurantName?: string
  /** When it was written, in milliseconds. */
  timestamp?: number
  /** Where the visitor seems to be. */
  geo_country?: string
  geo_city?: string
  geo_country_code?: string
}

const key = 'pendingCheckout'

/** A sign-up that was left an hour ago makes no restaurant any more: somebody else may sit at the device. */
export const isFresh = (timestamp: number) => Date.now() - timestamp <= 3_600_000

export function waitingSignUp(): WaitingSignUp | null {
  const waiting = lastSignUp()
  if (waiting.timestamp && isFresh(waiting.timestamp)) return waiting
  forgetWaitingSignUp()
  return null
}

/** The last one however old, for whoever begins again. */
export function lastSignUp(): WaitingSignUp {
  try {
    return JSON.parse(localStorage.getItem(key) ?? '{}') ?? {}
  } catch {
    return {}
  }
}

export const keepWaitingSignUp = (typed: WaitingSignUp) =>
  localStorage.setItem(key, JSON.stringify({ ...lastSignUp(), ...typed, timestamp: Date.now() }))

export const forgetWaitingSignUp = () => localStorage.removeItem(key)
