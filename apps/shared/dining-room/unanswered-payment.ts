/** Shown in place of the ways to pay while nobody knows what became of a payment. */
import { html } from 'lit-html'

export const unansweredPayment = html`
  <p class="mb-6 flex items-center gap-4 rounded-field bg-warning/20 p-4" role="status">
    <span class="loading loading-spinner shrink-0"></span>
    <span>
      <b>Sin respuesta: no se sabe si el cobro se ha registrado.</b> No cobres otra vez. Se sigue preguntando, y el
      resultado saldrá aquí.
    </span>
  </p>`
