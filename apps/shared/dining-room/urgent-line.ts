/** "Sale Ya": a dish that has been sent goes first in the kitchen, or no longer does. */
import type { SeenLine } from '../../../domain/orders/seen-line.ts'
import { stepOn } from '../take-step.ts'
import { orders } from './live.ts'

/** Answers what there is to say of it; nothing when it could not be marked. */
export async function markUrgent(orderId: string, seen: SeenLine) {
  const urgente = seen.line.urgente !== true
  const plato = { ...seen, comanda_id: orderId }
  const { error, done } = await stepOn(orders, [orderId], { que: 'urgente', urgente, plato })
  if (error || !done) return null
  return urgente ? '🚨 Item marcado como Sale Ya' : '✓ Item ya no es urgente'
}
