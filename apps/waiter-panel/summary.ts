/** The order summary: the cart's lines above those already sent, with the buttons to send and to charge. */
import { html } from 'lit-html'
import { formatPrice } from '../shared/currency.ts'
import { modal } from '../shared/modal.ts'
import { cartTotal, toggleOrderSummary } from './cart.ts'
import { openPaymentTerminalModal } from './checkout.ts'
import { ordersOf, selectedTable } from './state.ts'

export function orderSummary() {
  const table = selectedTable()
  const sent = table ? ordersOf(table).flatMap(order => order.items) : []
  return modal({
    title: `Comanda ${table?.numero_mesa ?? '--'}`,
    close: () => toggleOrderSummary(false),
    body: html`<ul>${sent.map(line => html`<li>${line.cantidad ?? 1}x ${line.nombre}</li>`)}</ul>
      <p>Total Comanda <b class="money">${formatPrice(cartTotal())}</b></p>`,
    actions: html`<button class="btn btn-success btn-lg btn-block" @click=${openPaymentTerminalModal}>COBRAR MESA</button>`,
  })
}
