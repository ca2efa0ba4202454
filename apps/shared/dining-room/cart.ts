/** The cart: what has been picked for the guests of a table and not yet sent. */
import { idempotencyKey } from '../idempotency-key.ts'
import type { CartLine } from './cart-lines.ts'

export interface Cart {
  lines: CartLine[]
  /** The guests' seating, as far as it was known: the cart is not for those who come after them. */
  seating: string | null
  /** An order that these guests had before: it tells where they sit once they share a bill with others. */
  order?: string
  /** Stays until the cart is stored, so that a cart sent twice is one order. */
  key: string
  /** The cart was sent and nobody knows whether it was stored. */
  inDoubt: boolean
  /** On its way: a second press waits for the first. */
  sending: boolean
  /** The "Urgente" button's mark when the cart was left; the cart at hand has none. */
  urgent?: boolean
}

export const newCart = (seating: string | null = null): Cart => ({
  lines: [],
  seating,
  key: idempotencyKey(),
  inDoubt: false,
  sending: false,
})
