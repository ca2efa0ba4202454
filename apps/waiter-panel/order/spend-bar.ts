/** How much each diner has spent, against the restaurant's target: the thin bar over the cart. */
import { html, nothing } from 'lit-html'
import { selectedTable, sentOrders } from '../live.ts'
import { page } from '../state.ts'
import { totalOfCart } from './cart-lines.ts'

/**
 * An order in another state, such as pendiente_pago, adds nothing to the bar.
 */
const counted = ['abierta', 'en_cocina', 'listo', 'en_espera']

export function spendBar() {
  const table = selectedTable()
  if (!table) return nothing
  const sent = sentOrders()
    .filter(order => counted.includes(order.estado))
    .reduce((sum, order) => sum + order.total, 0)
  // The cart counts with what was sent, so the bar moves with each pick. With 60 sent, 20 in the
  // cart and capacidad 4, it is 20 each; against a target of 25 that is 80%, still bg-warning.
  const perDiner = (sent + totalOfCart(page.cart.lines)) / (table.capacidad || 1)
  const reached = Math.min(100, (perDiner / page.spendTarget) * 100)
  const colour = reached > 80 ? 'bg-success' : reached > 40 ? 'bg-warning' : 'bg-error'
  return html`<div class="h-1 bg-base-200" role="meter" aria-label="Gasto por comensal" aria-valuenow=${Math.round(reached)}>
    <div class="h-full transition-[width] ${colour}" style="width:${reached}%"></div>
  </div>`
}
