/** Discount and tip, wherever they are agreed. */
import { html } from 'lit-html'
import { currency } from '../../shared/currency.ts'
import { change, type Form, numberInput, percentageIn } from '../../shared/kit/index.ts'

/**
 * Both stay text as typed, so a field can be empty or half written; figuresOf turns them into
 * numbers only when it reckons.
 */
export interface Extras {
  descuento: string
  propina: string
}

/**
 * A button counts as pressed when the typed text reads as its percentage, so typing 10 by hand
 * lights up 10% too. Pressing a lit one empties the discount.
 */
export const extrasFields = (form: Form<Extras>) => html`
  <div class="flex items-end gap-2">
    ${[5, 10].map(percent => {
      const isOn = percentageIn(form.values.descuento) === percent
      return html`<button
        class="btn money h-12 px-3 max-lg:min-w-11 ${isOn ? 'btn-primary' : ''}"
        type="button"
        aria-pressed=${isOn}
        aria-label="Descuento ${percent}%"
        @click=${() => change(form, 'descuento', isOn ? '' : String(percent))}
      >${percent}%</button>`
    })}
    ${field(form, 'descuento', 'Descuento (%)')} ${field(form, 'propina', `Propina (${currency().symbol})`)}
  </div>`

/**
 * The same name picks the value shown and the one changed.
 */
const field = (form: Form<Extras>, name: keyof Extras, words: string) => html`
  <label class="min-w-0 flex-1 text-xs font-medium">
    ${words}
    ${numberInput({ look: 'mt-1 h-12 w-full text-lg', value: form.values[name], typed: text => change(form, name, text) })}
  </label>`
