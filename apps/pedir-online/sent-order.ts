/**
 * The order that was sent to be paid. All tabs of the browser know it until the guest has read what became of it: whoever pays and
 * closes the page opens it again somewhere else.
 */
import type { AnswerOf } from '../../domain/http-functions/index.ts'
import { backendClient } from '../shared/backend/index.ts'
import { forget, keep, keptObject } from '../shared/phone-memory.ts'
import { remember, remembered } from '../shared/tab-memory.ts'
import { page, service } from './state.ts'

interface SentOrder {
  /** Sent again after a lost answer, it is the same order. */
  id: string
  /** The order as text. */
  wanted: string
  /** Sent before it, and changed since. Nobody knows whether they have arrived: none of them is to be paid beside it. */
  anteriores: string[]
  sentAt: number
}

/** As long as the cart that it came from. */
const lifetime = 24 * 3_600_000
const mostBefore = 10
/** Apart for each restaurant and service, like the cart. */
const key = () => `zv_pending_order_${page.localId}_${service()}`

const keepSent = (order: SentOrder | null) => (order ? keep(key(), JSON.stringify(order)) : forget(key()))

export function sentOrder() {
  const order = keptObject<SentOrder>(key())
  return order && Date.now() - order.sentAt < lifetime ? order : null
}

/** The order as it is sent now. The same dishes for the same person are the same order, from whichever tab. */
export function sentNow(wanted: string, newId: () => string): SentOrder {
  const before = sentOrder()
  if (before?.wanted === wanted) return before
  const anteriores = before ? [...before.anteriores, before.id].slice(-mostBefore) : []
  const order = { id: newId(), wanted, anteriores, sentAt: Date.now() }
  keepSent(order)
  return order
}

/** Nobody can pay it any more: what is sent next is another order. */
export function dropSent({ anteriores }: SentOrder) {
  const id = anteriores.at(-1)
  keepSent(id ? { id, wanted: '', anteriores: anteriores.slice(0, -1), sentAt: Date.now() } : null)
}

/** Whether this tab may lead to the card page of an order: another one may have sent a newer order meanwhile. */
export function mayPay({ id }: SentOrder) {
  const last = sentOrder()
  if (last && last.id !== id) return false
  // those before it have been closed for it
  if (last) keepSent({ ...last, anteriores: [] })
  remember(tabKey, [id])
  return true
}

const tabKey = 'zv_pending_order'

/** True in the tab that went to the card page, and not in one beside it, where the guest may still be paying. */
export const hasLeftFor = ({ id }: SentOrder) => remembered<string>(tabKey).includes(id)

/** How it stands, as the backend hears it from the card provider. */
export type Standing = AnswerOf<'confirm-order-payment'>

export const askStanding = (order: { session_id: string } | { id: string }) =>
  backendClient.functions.invoke('confirm-order-payment', order, 30_000)

/** Whether the order is settled for good: with a reason it was the restaurant that could not take it, sold out or closed meanwhile. */
export const isDecided = ({ estado, motivo }: Standing) =>
  estado !== 'pendiente' && (estado !== 'cancelado' || motivo !== null)

/** Its guest reads what became of it. False when that was read before, in another tab: what is in the cart by now is not its own. */
export function isToldNow({ id, estado }: Standing) {
  const last = sentOrder()
  const isLast = last?.id === id
  // paid while the next one was on its way, it is the one that counts
  if (estado === 'recibido' && (isLast || last?.anteriores.includes(id))) keepSent(null)
  else if (isLast) dropSent(last)
  else return false
  return true
}
