/** The ways of paying that this device offers, to be added to and taken from. */
import { html } from 'lit-html'
import { country } from './currency.ts'
import { redraw } from './draw.ts'
import { iconButton } from './icon.ts'
import { addedMethods, addPaymentMethod, fixedMethods, removePaymentMethod } from './payment-methods.ts'

/** The name that was typed is there already. */
let refused = false

/**
 * What was typed is trimmed first, so a name of spaces counts as empty and sends the person back
 * to the field. The page is not loaded anew, because the default submit is prevented.
 */
function add(event: SubmitEvent) {
  event.preventDefault()
  const field = (event.target as HTMLFormElement).elements.namedItem('method') as HTMLInputElement
  const name = field.value.trim()
  if (!name) return field.focus()
  // The template does not bind the field's value, so no redraw empties it: it is cleared here by
  // hand. A refused name stays in the field to be corrected.
  if (addPaymentMethod(name)) field.value = ''
  else refuse()
}

/**
 * The mark lives outside the template, so it needs one redraw to appear and another, a second
 * later, to go.
 */
function refuse() {
  refused = true
  redraw()
  setTimeout(() => {
    refused = false
    redraw()
  }, 1000)
}

/**
 * Fixed methods get a badge where the added ones get a delete button, so they cannot be taken away
 * here.
 */
export const methodsEditor = () => html`
  <ul class="divide-y divide-base-200 rounded-box border border-base-300">
    ${fixedMethods.map(name => row(name, html`<span class="badge badge-ghost">Fijo</span>`))}
    ${addedMethods().map(name =>
      row(
        name,
        iconButton('delete', `Quitar ${name}`, () => removePaymentMethod(name)),
      ),
    )}
  </ul>
  <form class="flex flex-wrap justify-end gap-2" @submit=${add}>
    <input
      class="input input-lg min-w-0 flex-1 basis-80 text-base ${refused ? 'input-error' : ''}"
      name="method"
      aria-label="Otro método de pago"
      aria-invalid=${refused}
      placeholder=${`Ej: ${country().isVerifactu ? 'Bizum, ' : ''}Transferencia, Cheque...`}
      autocomplete="off"
      maxlength="40"
    />
    <button class="btn btn-lg">Añadir</button>
  </form>`

const row = (name: string, end: unknown) => html`
  <li class="flex min-h-14 items-center gap-3 py-1 pr-2 pl-4">
    <span class="min-w-0 flex-1 wrap-break-word">${name}</span>${end}
  </li>`
