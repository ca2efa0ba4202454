/**
 * From a cart to the kitchen, once. A cart is settled when its order is stored: what the kitchen has leaves the cart, what
 * it lacks stays for another order.
 */
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import type { NewRows } from '../../../domain/rows.ts'
import { dishOfLine, isOffItsMenu } from '../../../domain/set-menus/index.ts'
import { tableLabel } from '../../../domain/tables.ts'
import { backendClient } from '../backend/index.ts'
import { serviceTime } from '../clock.ts'
import { idempotencyKey } from '../idempotency-key.ts'
import { differencesInWords, storeOrder } from '../store-order.ts'
import { returnUrgentMark, takeUrgentMark } from '../urgent.ts'
import type { Cart } from './cart.ts'
import { type CartLine, isProduct, leftBeside, orderLinesOf, type Writing } from './cart-lines.ts'
import { orders, tables } from './live.ts'
import type { Order, Table } from './records.ts'
import { productWith, restaurant } from './restaurant.ts'

// ---------------------------------------------------------------- for whom

/** Read afresh: a colleague may have moved, charged or freed the table while the order was being taken. */
export async function guestsHaveLeft(cart: Cart, table: Table) {
  if (!cart.seating) return false
  const { data } = await backendClient
    .from('mesas')
    .select('sesion_actual_id')
    .eq('id', table.id)
    .maybeSingle()
  return cart.seating !== (data ?? table).sesion_actual_id
}

/** Where a colleague has moved them; undefined once they have left. */
export function tableOfGuests({ seating, order }: Cart) {
  const theirs = orders.get(order ?? null)?.sesion_id ?? seating
  return tables.all().find(({ sesion_actual_id }) => theirs && sesion_actual_id === theirs)
}

/** `now` is where they sit by now. */
export const askForNewGuests = (table: Table, now?: Table) =>
  now
    ? `Los clientes están ahora en la mesa ${tableLabel(now)}.\n\n¿Enviar el pedido allí?`
    : `⚠️ Los clientes para los que era este pedido ya no están en la mesa ${tableLabel(table)}.\n\n¿Enviarlo a esta mesa igualmente?`

/** Asks about what the kitchen ran out of while it waited in the cart, or the card has no more; nothing when all is there. */
export function askForSoldOut(lines: CartLine[]) {
  const names = [...new Set(lines.flatMap(soldOutIn))]
  return names.length ? `⚠️ Agotado en cocina: ${names.join(', ')}.\n\n¿Enviar el pedido igualmente?` : null
}

export function soldOutIn(line: CartLine) {
  if (line.isMenuHeader) return line.subItems.filter(isDishGone).map(({ nombre }) => nombre)
  return isProduct(line) && isProductGone(line.product.id) ? [line.product.nombre] : []
}

function isDishGone(dish: OrderLine) {
  const menu = restaurant.menus.find(({ id }) => id === dish.menu_id)
  // one that was taken from another course does not name its product
  return (
    isOffItsMenu(menu, dish) ||
    isProductGone(dish.producto_id ?? (menu && dishOfLine(menu, dish)?.producto_id))
  )
}

const isProductGone = (id: string | null | undefined) =>
  !!id && restaurant.products.length > 0 && !productWith(id)?.activo

// ---------------------------------------------------------------- storing

/** Stores what the cart holds as one order; what is picked meanwhile stays in it. `problem` is for the person, in words. */
export async function storeCart(cart: Cart, order: Partial<NewRows['comandas']>, writing: Writing) {
  const items = orderLinesOf(cart.lines, new Date(serviceTime()).toISOString(), writing)
  const urgente = takeUrgentMark(cart)
  cart.inDoubt = true
  const stored = await storeOrder({
    ...order,
    local_id: restaurant.id,
    estado: 'en_cocina',
    items,
    urgente,
    idempotency_key: cart.key,
  })
  if (stored.error) {
    if (urgente) returnUrgentMark(cart)
    cart.inDoubt = stored.error.inDoubt === true
    return stored
  }
  orders.take(stored.order)
  const problem = settleCart(cart, stored.order, { ...writing, wholeCart: stored.missing.length > 0 })
  return { order: stored.order, problem, error: null }
}

export type StoredCart = Pick<Order, 'id' | 'items' | 'estado' | 'urgente' | 'idempotency_key'>

/**
 * Gives what the person has to know, in words. Dishes that are simply not there yet go without saying, unless the whole
 * cart was meant to be there.
 */
export function settleCart(
  cart: Cart,
  order: StoredCart,
  { wholeCart = false, ...writing }: Writing & { wholeCart?: boolean } = {},
) {
  const { left, missing, unasked } = leftBeside(cart.lines, order, writing)
  Object.assign(cart, { lines: left, key: idempotencyKey(), inDoubt: false })
  return differencesInWords({ missing: missing.filter(({ instead }) => wholeCart || instead), unasked })
}

/** The orders of these carts, as far as they are stored; also those that have been paid or cancelled since. */
export async function storedUnder(keys: string[]): Promise<StoredCart[]> {
  if (!keys.length) return []
  const { data } = await backendClient
    .from('comandas')
    .select('id, items, estado, urgente, idempotency_key')
    .eq('local_id', restaurant.id)
    .in('idempotency_key', keys)
  return data ?? []
}
