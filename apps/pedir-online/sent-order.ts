/** The order that was sent to be paid. It is known in this tab until the guest has read what became of it. */
import type { AnswerOf } from '../../domain/http-functions/index.ts'
import { backendClient } from '../shared/backend/index.ts'

const key = 'zv_pending_order'

interface SentOrder {
  /** Sent again after a lost answer, it is the same order. */
  id: string
  /** What was ordered, as text. */
  wanted: string
  /** Sent before it, and changed since: nobody is to pay both. */
  anterior: string | null
}

export function keepSent(order: SentOrder | null) {
  try {
    if (order) sessionStorage.setItem(key, JSON.stringify(order))
    else sessionStorage.removeItem(key)
  } catch {
    // a closed storage: the backend knows the order all the same
  }
}

export function sentOrder(): SentOrder | null {
  try {
    return JSON.parse(sessionStorage.getItem(key) ?? 'null')
  } catch {
    return null
  }
}

/** How it stands, as the backend hears it from the card provider. */
export type Standing = AnswerOf<'confirm-order-payment'>

export const askStanding = (order: { session_id: string } | { id: string }) =>
  backendClient.functions.invoke('confirm-order-payment', order, 30_000)
