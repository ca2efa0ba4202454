/** The cart: what has been picked for the open table and not yet sent. */
import { html } from 'lit-html'
import { formatPrice } from '../shared/currency.ts'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { spendBar } from './spend-bar.ts'
import { type CartLine, page } from './state.ts'

/**
 * The first case that fits decides. An override of 0 counts as a price, as ?? passes over null and
 * undefined only. Otherwise the options add to the base: 8.50 with options of 1 and 0.50 makes 10.
 */
export function cartUnitPrice(line: CartLine) {
  if (line.isMenuHeader) return line.priceOverride
  if (line._especial) return line._precio
  return line._precioOverride ?? line.modifiers.reduce((sum, option) => sum + option.precio, line.precio_base)
}

/**
 * Two of a line at 10 and one at 3 make 23; an empty cart gives 0.
 */
export const cartTotal = () => page.cart.reduce((sum, line) => sum + cartUnitPrice(line) * line.quantity, 0)

export function toggleOrderSummary(open: boolean) {
  page.summaryOpen = open
  redraw()
}

export const cartBar = () => html`
  <footer class="border-t border-base-300 bg-base-100">
    ${spendBar()}
    <button class="btn btn-ghost btn-xl w-full justify-between" @click=${() => toggleOrderSummary(true)}>
      ${icon('shopping_basket')} <span class="money">${formatPrice(cartTotal())}</span>
    </button>
  </footer>`
