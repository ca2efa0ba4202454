/** "Sale Ya": a dish that has been sent goes first in the kitchen, or no longer does. */
import { placeOf, type SeenLine } from '../../../domain/orders/seen-line.ts'
import { stepOn } from '../take-step.ts'
import { orders } from './live.ts'

/** Returns words about the change; null when the line could not be marked. */
export async function markUrgent(orderId: string, seen: SeenLine) {
  const urgente = seen.line.urgente !== true
  const plato = { ...seen, comanda_id: orderId }
  const { error } = await stepOn(orders, [orderId], { que: 'urgente', urgente, plato })
  const items = orders.get(orderId)?.items ?? []
  // a colleague may have been first: it is as the person wants it
  const isUrgent = items[placeOf(items, seen)]?.urgente === true
  if (error || isUrgent !== urgente) return null
  return urgente ? '🚨 Item marcado como Sale Ya' : '✓ Item ya no es urgente'
}
