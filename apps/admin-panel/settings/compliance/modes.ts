/** The choice of the rules by which the tickets are issued. */
import { html } from 'lit-html'
import { country } from '../../../shared/currency.ts'
import { change, type Form } from '../../../shared/kit/index.ts'
import { type Issuer, modesIn } from './issuer.ts'

/**
 * Draws one radio for each mode that `modesIn` gives for the current country, below a title that
 * depends on that country too. The form's `modo` value decides which radio is checked, and picking
 * one hands its key to `change`.
 */
export const modesTitle = () => (country().isVerifactu ? 'Modo Verifactu' : 'Tickets fiscales')

/**
 * The country is asked again at each draw, so the title and the modes stay in step.
 */
export const modeChoice = (form: Form<Issuer>) => html`
  <div class="grid gap-2" role="radiogroup" aria-label=${modesTitle()}>
    ${Object.entries(modesIn(country())).map(
      ([mode, { label, about }]) => html`<label
        class="flex cursor-pointer gap-3 rounded-field border border-base-300 p-3 has-checked:border-primary has-checked:bg-primary/10"
      >
        <input
          class="radio radio-primary mt-0.5 shrink-0"
          type="radio"
          name="issuer-modo"
          .checked=${form.values.modo === mode}
          @change=${() => change(form, 'modo', mode)}
        />
        <span class="min-w-0">
          <span class="font-medium">${label}</span>
          <span class="block text-sm opacity-75">${about}</span>
        </span>
      </label>`,
    )}
  </div>`
