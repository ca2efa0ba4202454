/** The restaurants' card terminals, reached over the service that drives them; or a trial terminal, or none. */
import type { FastifyInstance } from 'fastify'
import type { CardService, Settings } from '../server/settings.ts'
import { trialTerminal } from './card-terminal-trial.ts'

export interface CardOrder {
  /** Its name at the terminal. It is put there once. */
  reference: string
  amount: number
  currency: string
  /** Which terminal of which shop, and on whose account. */
  tid: string
  storeId: string
  apiUser: string
}

export interface Outcome {
  /** "unknown": the terminal never heard of the order. */
  state: 'waiting' | 'approved' | 'declined' | 'unknown'
  authCode?: string
  transactionId?: string
  /** Why it was declined. */
  error?: string
}

export interface CardTerminal {
  /** Puts an amount on the terminal. When this fails, it may be there all the same: the outcome tells. */
  order(order: CardOrder): Promise<void>
  outcome(reference: string): Promise<Outcome>
  /** What the page of a trial terminal asks; a real one has none. */
  page?: (app: FastifyInstance) => Promise<void>
}

export const openCardTerminal = ({ cardService, trialPrinters }: Settings): CardTerminal | null =>
  cardService ? overService(cardService) : trialPrinters ? trialTerminal() : null

/** Orders are posted to `/charges`, and `/charges/<reference>` says how one stands. */
function overService({ url, key }: CardService): CardTerminal {
  const ask = (path: string, how: RequestInit = {}) =>
    fetch(`${url.replace(/\/$/, '')}/charges${path}`, {
      ...how,
      headers: { authorization: `Bearer ${key}`, 'content-type': 'application/json' },
      signal: AbortSignal.timeout(10_000),
    })
  return {
    async order(order) {
      const reply = await ask('', { method: 'POST', body: JSON.stringify(order) })
      if (!reply.ok) throw new Error(`The card service did not take the order (${reply.status})`)
    },
    async outcome(reference) {
      const reply = await ask(`/${encodeURIComponent(reference)}`)
      if (reply.status === 404) return { state: 'unknown' }
      if (!reply.ok) throw new Error(`The card service does not say how an order stands (${reply.status})`)
      return (await reply.json()) as Outcome
    },
  }
}
