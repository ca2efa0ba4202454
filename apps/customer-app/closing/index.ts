/** How a visit ends: the bill was paid, or the restaurant cancelled the order. */
import { html } from 'lit-html'
import { icon } from '../../shared/icon.ts'

export { followClosing } from './farewell.ts'
export { paidScreen } from './paid.ts'

export const cancelledScreen = () => html`<div class="waiting">
  <p class="grid size-24 place-items-center rounded-full bg-error/15">${icon('cancel', 'text-6xl text-error')}</p>
  <h1 class="text-2xl font-bold">Comanda cancelada</h1>
  <p>La comanda ha sido cancelada por el restaurante. Escanea el QR para hacer un nuevo pedido.</p>
</div>`
