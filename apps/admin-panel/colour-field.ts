/** Picks a colour, as "#8b5cf6". */
import { html } from 'lit-html'
import type { Holding } from '../shared/kit/fields.ts'
import { change, type Form } from '../shared/kit/index.ts'

/**
 * Listens to `input` and not to `change`, so the form follows while the colour is still being
 * picked. Browsers give the value of such a field as "#" and six hexadecimal digits.
 */
export const colourField = <Values>(form: Form<Values>, name: Holding<Values, string>, label: string) => html`
  <label class="grid content-start gap-1.5">
    <span class="text-sm font-medium">${label}</span>
    <input
      class="input w-full cursor-pointer p-1"
      type="color"
      .value=${form.values[name] as string}
      @input=${({ target }: Event) =>
        change(form, name, (target as HTMLInputElement).value as Values[typeof name])}
    />
  </label>`
