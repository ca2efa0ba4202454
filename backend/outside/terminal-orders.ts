/** Orders to a card terminal, real or on trial, and what comes of them. */
import type { FastifyInstance } from 'fastify'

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
  /** The routes of a trial terminal's page; a real one has none. */
  page?: (app: FastifyInstance) => Promise<void>
}
