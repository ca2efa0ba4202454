/** The button at the foot of the menu that opens the cart. */
import { html, nothing } from 'lit-html'
import { formatPrice } from '../shared/currency.ts'
import { icon } from '../shared/icon.ts'
import { once } from '../shared/kit/busy.ts'
import { patiently } from '../shared/toast.ts'
import { bringOrdering } from './later.ts'
import { page, subtotalCarrito } from './state.ts'

/**
 * Counts units, not lines: two of one dish and one of another show 3. An empty cart has no button.
 * The full-width wrapper lets taps through to the dishes beneath, and the button takes them back
 * for itself.
 */
export function cartButton() {
  const units = page.cart.reduce((sum, { qty }) => sum + qty, 0)
  if (!units) return nothing
  return html`<div class="pointer-events-none fixed inset-x-0 bottom-0 z-10 mx-auto max-w-3xl p-4 pb-[max(1rem,env(safe-area-inset-bottom))]">
    <button class="btn btn-primary pointer-events-auto h-14 w-full justify-between px-4 text-base shadow-lg" @click=${openCart}>
      <span class="grid h-8 min-w-8 place-items-center rounded-full bg-base-100 px-2 text-primary tabular-nums">${units}</span>
      <span class="flex items-center gap-2">${icon('shopping_bag')}Ver carrito</span>
      <span class="tabular-nums">${formatPrice(subtotalCarrito())}</span>
    </button>
  </div>`
}

const openCart = () =>
  once('cart', async () => {
    // The sheet is reached through this awaited call instead of an import at the top, so the menu
    // can be drawn without it.
    const { openCartSheet } = await patiently(bringOrdering())
    // Not awaited, so the task given to once ends when the sheet opens, not when the guest closes
    // it.
    openCartSheet()
  })
