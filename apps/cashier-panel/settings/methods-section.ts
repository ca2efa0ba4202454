/** The section of the settings in which this till gets more ways of paying. */
import { html } from 'lit-html'
import { redraw } from '../../shared/draw.ts'
import { iconButton } from '../../shared/icon.ts'
import {
  addedMethods,
  addPaymentMethod,
  fixedMethods,
  removePaymentMethod,
} from '../../shared/payment-methods.ts'

/** The name that was typed is there already. */
let refused = false

function add(event: SubmitEvent) {
  event.preventDefault()
  const field = (event.target as HTMLFormElement).elements.namedItem('method') as HTMLInputElement
  const name = field.value.trim()
  if (!name) return
  if (addPaymentMethod(name)) field.value = ''
  else refuse()
}

function refuse() {
  refused = true
  redraw()
  setTimeout(() => {
    refused = false
    redraw()
  }, 1000)
}

export const methodsSection = () => html`
  <section class="grid content-start gap-3">
    <h3 class="text-lg font-semibold">Métodos de Pago</h3>
    <p class="text-sm opacity-75">Estos métodos aparecerán como botones al cobrar una mesa o pedido.</p>
    <ul class="divide-y divide-base-200 rounded-box border border-base-300">
      ${fixedMethods.map(name => row(name, html`<span class="badge badge-ghost">Fijo</span>`))}
      ${addedMethods().map(name =>
        row(
          name,
          iconButton('delete', `Quitar ${name}`, () => removePaymentMethod(name)),
        ),
      )}
    </ul>
    <form class="flex gap-2" @submit=${add}>
      <input
        class="input input-lg min-w-0 flex-1 text-base ${refused ? 'input-error' : ''}"
        name="method"
        aria-label="Otro método de pago"
        aria-invalid=${refused}
        placeholder="Ej: Bizum, Transferencia..."
        autocomplete="off"
        maxlength="40"
      />
      <button class="btn btn-lg">Añadir</button>
    </form>
    <p class="text-sm opacity-75">Los cambios se guardan automáticamente en este dispositivo.</p>
  </section>`

const row = (name: string, end: unknown) => html`
  <li class="flex min-h-14 items-center gap-3 py-1 pr-2 pl-4">
    <span class="min-w-0 flex-1 wrap-break-word">${name}</span>${end}
  </li>`
