/** The carts of the tables: products go in and out of the one at hand, and it follows its guests. */
import type { KeptOption } from '../../../domain/orders/order-line.ts'
import { type Cart, newCart } from '../../shared/dining-room/cart.ts'
import { linesLike, lineWithNote } from '../../shared/dining-room/cart-lines.ts'
import { tables, unpaidOrdersOf } from '../../shared/dining-room/live.ts'
import { openModifierSheet } from '../../shared/dining-room/modifiers.ts'
import type { Product, Table } from '../../shared/dining-room/records.ts'
import { optionsOf, productWith } from '../../shared/dining-room/restaurant.ts'
import { tableOfGuests } from '../../shared/dining-room/store-cart.ts'
import { askWeight } from '../../shared/dining-room/weight.ts'
import { redraw } from '../../shared/draw.ts'
import { passUrgentMark } from '../../shared/urgent.ts'
import { isBeingPaid } from '../checkout/payment.ts'
import { page } from '../state.ts'
import { waiterToast } from '../toast.ts'

/** A cart left unsent at a table is still there when the waiter comes back. It goes with its guests, and is not for the next ones. */
export function cartAt({ id, sesion_actual_id }: Pick<Table, 'id' | 'sesion_actual_id'>): Cart {
  const left = page.carts.get(id)
  if (left) left.seating ??= sesion_actual_id
  if (left?.seating === sesion_actual_id) return left
  const cart: Cart = { ...newCart(sesion_actual_id), order: unpaidOrdersOf({ id })[0]?.id }
  page.carts.set(id, cart)
  const now = left?.lines.length ? tableOfGuests(left) : undefined
  if (left && now) putCart(left, now)
  return page.carts.get(id) ?? cart
}

/** From now on products are picked for these guests. What is urgent for others is not for them. */
export function takeUpCart(table: Table) {
  const [left, cart] = [page.cart, cartAt(table)]
  if (cart === left) return
  passUrgentMark(left, cart)
  left.urgent &&= left.lines.length > 0
  page.cart = cart
}

/** While an order or a payment is on its way, its guests neither move nor leave nor order more. */
export function mustWait(tableId: string) {
  const work = page.carts.get(tableId)?.sending
    ? 'enviando un pedido'
    : isBeingPaid(tableId) && 'registrando el cobro'
  if (work) waiterToast(`⚠️ Se está ${work} de esta mesa. Espera un momento.`, 3000)
  return !!work
}

/** Guests who have moved take along what was picked for them. */
export function moveCart(fromId: string, toId: string) {
  const cart = page.carts.get(fromId)
  const target = tables.get(toId)
  if (!cart || !target) return
  page.carts.delete(fromId)
  putCart(cart, target)
}

function putCart(cart: Cart, table: Table) {
  const others = cartAt(table)
  cart.lines.unshift(...others.lines)
  if (others.inDoubt) Object.assign(cart, { key: others.key, inDoubt: true })
  cart.seating = table.sesion_actual_id
  page.carts.set(table.id, cart)
}

// ---------------------------------------------------------------- in and out

/** A dish that is weighed or has options asks for them first. */
export async function addToCart(productId: string, change: 1 | -1) {
  const product = productWith(productId)
  if (!product) return
  if (change < 0) return changeCartQty(product, change)
  if (product.precio_tipo === 'peso') return addWeighed(product)
  const groups = optionsOf(product)
  const options = groups.length ? await openModifierSheet(product, groups) : []
  if (options) changeCartQty(product, 1, options)
}

/** Every weighing is a line of its own. */
async function addWeighed(product: Product) {
  const { course } = page
  const weighed = await askWeight(product)
  if (!weighed) return
  const { grams: _pesoGramos, price: _precioOverride } = weighed
  page.cart.lines.push({ product, quantity: 1, course, modifiers: [], _pesoGramos, _precioOverride })
}

/** A note is for the dishes that it was written for: one more comes without it, and one less is a plain one while there are any. */
function changeCartQty(product: Product, change: 1 | -1, modifiers: KeptOption[] = []) {
  const { course } = page
  const { lines } = page.cart
  const alike = linesLike(lines, product, course, modifiers)
  const line = lineWithNote(alike) ?? (change < 0 ? alike.at(-1) : undefined)
  if (line) {
    line.quantity += change
    if (!line.quantity) lines.splice(lines.indexOf(line), 1)
  } else if (change > 0) lines.push({ product, quantity: 1, course, modifiers })
  else waiterToast('Quítalo en el pedido: lleva opciones o peso')
  redraw()
}
