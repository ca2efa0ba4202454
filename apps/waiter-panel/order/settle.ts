/** When the answer to a send was lost, the page learns of its order as soon as it reads again, and settles the cart. */
import { tableLabel } from '../../../domain/tables.ts'
import type { Cart } from '../../shared/dining-room/cart.ts'
import { unitsIn } from '../../shared/dining-room/cart-lines.ts'
import { orders, tables } from '../../shared/dining-room/live.ts'
import { type StoredCart, settleCart, storedUnder } from '../../shared/dining-room/store-cart.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { takeUrgentMark } from '../../shared/urgent.ts'
import { page } from '../state.ts'
import { waiterToast } from '../toast.ts'
import { putCartsBy } from './kept-carts.ts'

/** Settles the carts whose orders are stored, though no answer has said so. */
export const settleCarts = oneAtATime(async () => {
  const known = new Map<string | null, StoredCart>(orders.all().map(order => [order.idempotency_key, order]))
  const sought = [...page.carts.values()].filter(({ inDoubt, key }) => inDoubt && !known.has(key))
  for (const order of await storedUnder(sought.map(({ key }) => key))) known.set(order.idempotency_key, order)
  for (const [tableId, cart] of page.carts) {
    const order = known.get(cart.key)
    // the answer to a send settles its cart, and a note is first written to its end
    if (order && !cart.sending && !cart.lines.some(line => line === page.noteOf)) tell(tableId, cart, order)
  }
})

function tell(tableId: string, cart: Cart, order: StoredCart) {
  const { inDoubt } = cart
  const units = unitsIn(cart.lines)
  const problem = settleCart(cart, order)
  putCartsBy()
  if (!inDoubt) return // another tab has sent it
  if (order.urgente) takeUrgentMark(cart)
  const table = tables.get(tableId)
  const where = table ? `Mesa ${tableLabel(table)}: ` : ''
  if (problem) alert(where + problem)
  else if (unitsIn(cart.lines) < units) waiterToast(`${where}✅ El pedido sí llegó a cocina`, 4000)
}
