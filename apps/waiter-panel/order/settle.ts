/**
 * A cart is settled once its order is stored: what the kitchen has leaves the cart, what it lacks stays for another
 * order. When the answer to a send was lost, the page learns of that order as soon as it reads again.
 */

import { tableLabel } from '../../../domain/tables.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { type Cart, leftBeside, unitsIn } from '../../shared/dining-room/cart-lines.ts'
import { orders, tables } from '../../shared/dining-room/live.ts'
import type { Order } from '../../shared/dining-room/records.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { differencesInWords } from '../../shared/store-order.ts'
import { _consumeUrgenteFlag } from '../../shared/urgent.ts'
import { page } from '../state.ts'
import { waiterToast } from '../toast.ts'
import { putCartsBy } from './kept-carts.ts'

type Stored = Pick<Order, 'items' | 'estado' | 'urgente' | 'idempotency_key'>

/**
 * Gives what the waiter has to know, in words. Dishes that are simply not there yet go without saying, unless the
 * whole cart was meant to be there.
 */
export function settle(cart: Cart, order: Stored, wholeCart = false) {
  const { left, missing, unasked } = leftBeside(cart.lines, order)
  Object.assign(cart, { lines: left, key: idempotencyKey(), inDoubt: false })
  putCartsBy()
  return differencesInWords({ missing: missing.filter(({ instead }) => wholeCart || instead), unasked })
}

/** Settles the carts whose orders are stored, though no answer has said so. */
export const settleCarts = oneAtATime(async () => {
  const known = new Map<string | null, Stored>(orders.all().map(order => [order.idempotency_key, order]))
  const sought = [...page.carts.values()].filter(({ inDoubt, key }) => inDoubt && !known.has(key))
  for (const order of await ordersWith(sought.map(({ key }) => key))) known.set(order.idempotency_key, order)
  for (const [tableId, cart] of page.carts) {
    const order = known.get(cart.key)
    // the answer to a send settles its cart, and a note is first written to its end
    if (order && !cart.sending && !cart.lines.some(line => line === page.noteOf)) tell(tableId, cart, order)
  }
})

/** Also those that have been paid or cancelled since. */
async function ordersWith(keys: string[]): Promise<Stored[]> {
  if (!keys.length) return []
  const { data } = await backendClient
    .from('comandas')
    .select('items, estado, urgente, idempotency_key')
    .eq('local_id', restaurant.id)
    .in('idempotency_key', keys)
  return data ?? []
}

function tell(tableId: string, cart: Cart, order: Stored) {
  const { inDoubt } = cart
  const units = unitsIn(cart.lines)
  const problem = settle(cart, order)
  if (!inDoubt) return // another tab has sent it
  if (order.urgente) _consumeUrgenteFlag()
  const table = tables.get(tableId)
  const where = table ? `Mesa ${tableLabel(table)}: ` : ''
  if (problem) alert(where + problem)
  else if (unitsIn(cart.lines) < units) waiterToast(`${where}✅ El pedido sí llegó a cocina`, 4000)
}
