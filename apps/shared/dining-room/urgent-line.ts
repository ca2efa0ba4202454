/** "Sale Ya": a dish that has been sent goes first in the kitchen, or no longer does. */
import { toggleUrgent } from '../../../domain/orders/line-changes.ts'
import type { SeenLine } from '../../../domain/orders/seen-line.ts'
import { serviceTime } from '../clock.ts'
import { orders } from './live.ts'

/** Answers what there is to say of it; nothing when it could not be marked. */
export async function markUrgent(orderId: string, seen: SeenLine) {
  const now = new Date(serviceTime()).toISOString()
  const { error, done } = await orders.change(orderId, order => toggleUrgent(order, seen, now))
  if (error || !done) return null
  return seen.line.urgente ? '✓ Item ya no es urgente' : '🚨 Item marcado como Sale Ya'
}
