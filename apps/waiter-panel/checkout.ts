/** Takes the payment of a whole table: cash, or one of the card terminals that the restaurant has switched on. */
import { html } from 'lit-html'
import { redraw } from '../shared/draw.ts'
import { modal } from '../shared/modal.ts'
import { page } from './state.ts'

export function openPaymentTerminalModal() {
  page.dialog = 'checkout'
  redraw()
}

export const checkoutDialog = () =>
  modal({
    title: 'Cobrar Mesa',
    close: () => {
      page.dialog = null
      redraw()
    },
    body: html`<p class="opacity-70">Selecciona el método</p>`,
  })
