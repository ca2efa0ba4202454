/** The section of the settings in which this till gets more ways of paying. */
import { html } from 'lit-html'
import { methodsEditor } from '../../shared/payment-methods-editor.ts'

export const methodsSection = () => html`
  <section class="grid content-start gap-3">
    <h3 class="text-lg font-semibold">Métodos de Pago</h3>
    <p class="text-sm opacity-75">Estos métodos aparecerán como botones al cobrar una mesa o pedido.</p>
    ${methodsEditor()}
    <p class="text-sm opacity-75">Los cambios se guardan automáticamente en este dispositivo.</p>
  </section>`
