/** The bar under the product grid: what has been picked and sent, and how much each diner has spent. */
import { html, nothing } from 'lit-html'
import { asMuchAs } from '../../../domain/countries.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { totalOfCart, unitsIn } from '../../shared/dining-room/cart-lines.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { icon } from '../../shared/icon.ts'
import { onSwipe } from '../../shared/swipe.ts'
import { page } from '../state.ts'
import { openStates, selectedTable, sentOrders, sentTotal } from '../table-at-hand.ts'
import { toggleOrderSummary } from './summary.ts'

/**
 * Draws the footer from the cart and the orders already sent, and opens the summary by a tap or a
 * swipe up. The large figure is sent plus cart, while the words tell the two apart. Above it a
 * thin meter sets the spending per place at the table against a target. Nothing is stored here:
 * each drawing works the sums out again.
 */
const swipeUp = onSwipe((_right, down) => {
  // down is negative on the way up: -60 opens the summary, -50 does not. Sideways movement is
  // ignored.
  if (down < -50) toggleOrderSummary(true)
})

export function cartBar() {
  const sent = sentTotal()
  const { lines } = page.cart
  const cart = totalOfCart(lines)
  // With lines in the cart the sent sum is named even when it is 0. Without them it is named only
  // when there is one.
  const words = lines.length
    ? `${unitsIn(lines)} en carrito · ${formatPrice(sent)} enviado`
    : sent
      ? `${formatPrice(sent)} ya enviado`
      : '0 productos'
  // The price is a span that only looks like a button, since HTML allows no button inside another.
  // Taps on it reach the button around it.
  return html`<footer class="border-t border-base-300 bg-base-100 pb-[env(safe-area-inset-bottom)]">
    ${spendBar()}
    <button
      class="flex min-h-21 w-full items-center gap-3 p-3 short:min-h-16 short:py-2 text-left"
      @click=${() => toggleOrderSummary(true)}
      @touchstart=${swipeUp.start}
      @touchend=${swipeUp.end}
    >
      ${icon('shopping_basket', 'ml-1 @max-[24rem]:hidden')}
      <span class="min-w-0 flex-1 leading-tight">
        <b class="block text-sm">${words}</b>
        <small class="opacity-70 @max-[19rem]:sr-only">Pulsa para revisar pedido</small>
      </span>
      <span class="btn btn-lg pointer-events-none short:h-12 ${lines.length ? 'btn-primary' : 'btn-soft'}">
        <span class="money">${formatPrice(sent + cart)}</span> ${icon('keyboard_arrow_up')}
      </span>
    </button>
  </footer>`
}

/**
 * A target that is missing, 0 or not a number falls through to the default, which asMuchAs works
 * out from 25 for the currency in use.
 */
const spendTarget = () => Number(restaurant.business.average_spend_target) || asMuchAs(25, currency().code)

/** Against the restaurant's target. */
function spendBar() {
  const table = selectedTable()
  if (!table) return nothing
  const sent = sentOrders()
    .filter(order => openStates.includes(order.estado))
    .reduce((sum, order) => sum + order.total, 0)
  // A capacidad of 0 or null counts as 1, which avoids a division by zero.
  const perDiner = (sent + totalOfCart(page.cart.lines)) / (table.capacidad || 1)
  // Sent 60 and cart 20 at a capacidad of 4 make 20 each; against a target of 25 that is 80. The
  // cap at 100 keeps the bar within its track.
  const reached = Math.min(100, (perDiner / spendTarget()) * 100)
  // Both limits are exclusive: exactly 80 is still bg-warning, and exactly 40 still bg-error.
  const colour = reached > 80 ? 'bg-success' : reached > 40 ? 'bg-warning' : 'bg-error'
  return html`<div class="h-1 bg-base-200" role="meter" aria-label="Gasto por comensal" aria-valuenow=${Math.round(reached)}>
    <div class="h-full transition-[width] ${colour}" style="width:${reached}%"></div>
  </div>`
}
