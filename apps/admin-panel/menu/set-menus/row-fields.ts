/** The small fields of courses, dishes, rules and hours: there are many in one form, each belongs to its row. */
import { html, nothing } from 'lit-html'
import { currency } from '../../../shared/currency.ts'
import { redraw } from '../../../shared/draw.ts'
import { icon } from '../../../shared/icon.ts'
import { check, type Form } from '../../../shared/kit/form.ts'
import { numberIn } from '../../../shared/kit/index.ts'
import type { Draft } from './draft.ts'

export type MenuForm = Form<Draft>

/** Does something to a row of the form, and shows it. */
export const edit = (work: () => void) => (): void => {
  work()
  redraw()
}

/** With a comma or a point; an empty one is 0. */
export const wrongAmount = (typed: string) =>
  numberIn(typed) >= 0 && numberIn(typed) < 1e6 ? undefined : 'Escribe un importe.'

interface RowField {
  /** Names it within the whole form. */
  id: string
  /** Read out; it is not shown. */
  label: string
  value: string
  typed: (text: string) => void
  placeholder?: string
  check?: (text: string) => string | undefined
  look?: string
  isAmount?: boolean
  /** Where the Enter key leads. */
  next?: () => void
}

export function rowText(
  form: MenuForm,
  { id, label, value, typed, placeholder, check: wrongIn, look = '', isAmount, next }: RowField,
) {
  form.checks.set(id, () => wrongIn?.(value))
  const wrong = form.wrong[id]
  const input = html`<input
    id=${id}
    class=${isAmount ? 'min-w-0 text-right' : `input w-full text-base ${wrong ? 'input-error' : ''}`}
    inputmode=${isAmount ? 'decimal' : nothing}
    autocomplete="off"
    aria-label=${label}
    aria-invalid=${Boolean(wrong)}
    placeholder=${placeholder ?? ''}
    enterkeyhint=${next ? 'next' : nothing}
    .value=${value}
    @input=${({ target }: Event) => {
      typed((target as HTMLInputElement).value)
      if (wrong) form.wrong[id] = wrongIn?.((target as HTMLInputElement).value)
      redraw()
    }}
    @change=${() => check(form, id)}
    @keydown=${({ key, isComposing }: KeyboardEvent) => key === 'Enter' && !isComposing && next?.()}
  />`
  return html`<span class="grid min-w-0 gap-1 ${look}">
    ${
      isAmount
        ? html`<label class="input w-full gap-1 px-2.5 text-base ${wrong ? 'input-error' : ''}">
            <span class="opacity-60">+</span>${input}<span class="opacity-60">${currency().symbol}</span>
          </label>`
        : input
    }
    ${wrong ? html`<small class="text-sm text-error">${wrong}</small>` : nothing}
  </span>`
}

/** Typing goes on in the name of this course or dish, as soon as it is drawn. */
export const typeName = ({ id }: { id: string }) =>
  requestAnimationFrame(() => requestAnimationFrame(() => document.getElementById(`${id}-name`)?.focus()))

/** A surcharge. */
export const rowAmount = (form: MenuForm, field: Omit<RowField, 'check' | 'isAmount'>) =>
  rowText(form, { look: 'w-25', placeholder: '0', ...field, check: wrongAmount, isAmount: true })

/** A sign that does something to a row, and does not send the form. */
export const rowButton = (sign: string, words: string, use: () => void, closed = false) => html`<button
  class="btn btn-ghost btn-square"
  type="button"
  title=${words}
  aria-label=${words}
  ?disabled=${closed}
  @click=${use}
>${icon(sign, 'opacity-70')}</button>`

/** A part of the form under its own heading. */
export const section = (title: string, inside: unknown) => html`
  <section class="grid gap-3 rounded-box border border-base-300 p-4">
    <h3 class="text-lg font-semibold">${title}</h3>
    ${inside}
  </section>`

export const addButton = (words: string, add: () => void, { sign = 'add', look = '' } = {}) => html`<button
  class="btn justify-self-start ${look}"
  type="button"
  @click=${add}
>${icon(sign)} ${words}</button>`
