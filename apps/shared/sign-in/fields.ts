/** The parts of which the forms of the sign-in pages are made. */
import { html, nothing } from 'lit-html'
import { icon } from '../icon.ts'

interface Field {
  name: string
  label: string
  type?: 'text' | 'email' | 'password' | 'tel'
  value?: string
  autocomplete?: string
  placeholder?: string
  required?: boolean
  isWrong?: boolean
}

export const field = ({
  name,
  label,
  type = 'text',
  value = '',
  autocomplete = 'off',
  placeholder = '',
  required,
  isWrong = false,
}: Field) => html`
  <label class="grid gap-2">
    <span class="text-sm font-medium">${label}</span>
    <input
      class="input w-full text-base ${isWrong ? 'input-error' : ''}"
      name=${name}
      type=${type}
      .value=${value}
      autocomplete=${autocomplete}
      placeholder=${placeholder}
      ?required=${required}
      aria-invalid=${isWrong}
      autocapitalize=${type === 'text' ? 'sentences' : 'none'}
    />
  </label>`

interface Choice {
  name?: string
  label: string
  options: (readonly [value: string, label: string])[]
  chosen?: string
  choose?: (value: string) => void
  isWrong?: boolean
}

export const choice = ({ name, label, options, chosen = '', choose, isWrong = false }: Choice) => html`
  <label class="grid min-w-0 content-start gap-2">
    <span class="text-sm font-medium">${label}</span>
    <select
      class="select w-full text-base ${isWrong ? 'select-error' : ''}"
      name=${name ?? nothing}
      aria-invalid=${isWrong}
      @change=${({ target }: Event) => choose?.((target as HTMLSelectElement).value)}
    >
      ${options.map(([value, words]) => html`<option value=${value} .selected=${value === chosen}>${words}</option>`)}
    </select>
  </label>`

/** Errors and good news, where the form's reader looks next. */
export function answerLines({ error = '', notice = '' }) {
  if (error)
    return html`<p class="flex items-center gap-2 rounded-field bg-error/10 p-3 text-sm" role="alert">
      ${icon('error', 'text-error')}<span>${error}</span>
    </p>`
  return notice
    ? html`<p class="rounded-field bg-success/10 p-3 text-sm" role="status">${notice}</p>`
    : nothing
}

/** A button that works keeps its words readable. */
const atWork = 'disabled:bg-primary disabled:text-primary-content'
const aMoment = html`<span class="sr-only">Un momento</span>`

/** The one main button of a form; it turns while the answer is on its way. */
export const sendButton = (
  label: unknown,
  busy: boolean,
  { disabled = busy, meanwhile = aMoment as unknown } = {},
) => html`
  <button class="btn btn-primary btn-lg btn-block ${busy ? atWork : ''}" type="submit" ?disabled=${disabled} aria-busy=${busy}>
    ${busy ? html`<span class="loading loading-spinner"></span> ${meanwhile}` : label}
  </button>`

export const backButton = (back: () => void) => html`
  <button class="btn btn-ghost -my-2 -ml-3 self-start" type="button" @click=${back}>← Volver</button>`

/** The texts of a submitted form; the page stays where it is. */
export function textsOf<Names extends string>(event: SubmitEvent): Record<Names, string> {
  event.preventDefault()
  return Object.fromEntries(new FormData(event.target as HTMLFormElement)) as Record<Names, string>
}
