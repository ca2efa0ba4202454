/** The cart of the table at hand: products go in and out of it, and its bar under the product grid. */
import { html } from 'lit-html'
import { sumMoney } from '../../../domain/money.ts'
import { formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { isBeingPaid } from '../checkout/payment.ts'
import { sentOrders, tables } from '../live.ts'
import type { Product, Table } from '../records.ts'
import { page } from '../state.ts'
import { onSwipe } from '../swipe.ts'
import { waiterToast } from '../toast.ts'
import { type Cart, lineOf, newCart, type Option, totalOfCart, unitsIn } from './cart-lines.ts'
import { openModifierSheet } from './modifiers.ts'
import { spendBar } from './spend-bar.ts'
import { askWeight } from './weight.ts'

/** What was left unsent at a table is still there when the waiter comes back, but not for its next guests. */
export function cartAt({ id, sesion_actual_id }: Pick<Table, 'id' | 'sesion_actual_id'>): Cart {
  const left = page.carts.get(id)
  if (left) left.seating ??= sesion_actual_id
  if (left?.seating === sesion_actual_id) return left
  const cart = newCart(sesion_actual_id)
  page.carts.set(id, cart)
  return cart
}

/** Something was picked for the guests at this table and has not been sent. */
export const hasUnsentCart = ({ id, sesion_actual_id }: Pick<Table, 'id' | 'sesion_actual_id'>) => {
  const cart = page.carts.get(id)
  return !!cart?.lines.length && (cart.seating ?? sesion_actual_id) === sesion_actual_id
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
  const others = cartAt(target)
  cart.lines.unshift(...others.lines)
  if (others.inDoubt) Object.assign(cart, { key: others.key, inDoubt: true })
  cart.seating = target.sesion_actual_id
  page.carts.set(toId, cart)
  page.carts.delete(fromId)
}

// ---------------------------------------------------------------- handlers

export function addToCart(productId: string, change: 1 | -1) {
  const product = page.products.find(({ id }) => id === productId)
  if (!product) return
  if (change > 0) {
    if (product.precio_tipo === 'peso') return askWeight(product)
    const groups = page.modifiers.filter(({ id }) => product.modificadores_ids.includes(id))
    if (groups.length)
      return openModifierSheet(product, groups, options => changeCartQty(product, 1, options))
  }
  changeCartQty(product, change)
}

export function changeCartQty(product: Product, change: 1 | -1, modifiers: Option[] = []) {
  const { course } = page
  const { lines } = page.cart
  const line = lineOf(lines, product.id, course, modifiers)
  if (line) {
    line.quantity += change
    if (!line.quantity) lines.splice(lines.indexOf(line), 1)
  } else if (change > 0) lines.push({ product, quantity: 1, course, modifiers })
  else waiterToast('Quítalo en el pedido: lleva opciones o peso')
  redraw()
}

export function toggleOrderSummary(open: boolean) {
  Object.assign(page, { summaryOpen: open, summaryPull: 0, noteOf: null })
  redraw()
}

// ---------------------------------------------------------------- the bar

const swipeUp = onSwipe((_right, down) => {
  if (down < -50) toggleOrderSummary(true)
})

/** What the table's guests have ordered and not yet paid. */
export const sentTotal = () => sumMoney(sentOrders().map(order => order.total))

export function cartBar() {
  const sent = sentTotal()
  const { lines } = page.cart
  const cart = totalOfCart(lines)
  const words = lines.length
    ? `${unitsIn(lines)} en carrito · ${formatPrice(sent)} enviado`
    : sent
      ? `${formatPrice(sent)} ya enviado`
      : '0 productos'
  return html`<footer class="border-t border-base-300 bg-base-100 pb-[env(safe-area-inset-bottom)]">
    ${spendBar()}
    <button
      class="flex min-h-21 w-full items-center gap-3 p-3 text-left"
      @click=${() => toggleOrderSummary(true)}
      @touchstart=${swipeUp.start}
      @touchend=${swipeUp.end}
    >
      ${icon('shopping_basket', 'ml-1 max-[24rem]:hidden')}
      <span class="min-w-0 flex-1 leading-tight">
        <b class="block text-sm">${words}</b>
        <small class="opacity-70">Pulsa para revisar pedido</small>
      </span>
      <span class="btn btn-lg pointer-events-none ${lines.length ? 'btn-primary' : 'btn-soft'}">
        <span class="money">${formatPrice(sent + cart)}</span> ${icon('keyboard_arrow_up')}
      </span>
    </button>
  </footer>`
}
