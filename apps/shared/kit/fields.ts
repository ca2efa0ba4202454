/** The fields of a form. Each draws one of its values under a label, with a hint or with what is wrong. */
import { html, nothing } from 'lit-html'
import { change, check, type Form } from './form.ts'
import { less, more } from './step.ts'

export interface Field<Value> {
  label: string
  hint?: string
  /** What it says when it is left empty. */
  required?: string
  /** Says what is wrong with a value. */
  check?: (value: Value) => string | undefined
}

/** The names of a form's values of one kind. */
export type Holding<Values, Value> = keyof {
  [Name in keyof Values as Values[Name] extends Value ? Name : never]: unknown
} &
  string

/** What a control needs to belong to its label and its message; from now on the field is checked. */
export function tie<Values>(form: Form<Values>, name: keyof Values & string, field: Field<never>) {
  const { required, check, hint } = field as Field<unknown>
  const id = `${form.name}-${name}`
  form.checks.set(name, () => {
    if (isHalfTyped(document.getElementById(id))) return 'Falta una parte'
    const value = form.values[name] as string | unknown[]
    return (typeof value === 'string' ? value.trim() : value).length ? check?.(value) : required
  })
  const wrong = form.wrong[name]
  return { id, wrong, note: wrong || hint ? `${id}-note` : nothing, required: Boolean(required) }
}

/** A date or a time of which a part is missing has no value yet. Until it has one, what is there of it is left alone. */
export function isHalfTyped(field: EventTarget | null) {
  const input = field as HTMLInputElement | null
  // one that is switched off does not count
  return Boolean(input?.willValidate && input.validity.badInput)
}

/** The label over a control, and what there is to say under it. */
const frame = (
  { label, hint, alone }: Field<never> & { alone?: boolean },
  { id, wrong, required }: ReturnType<typeof tie>,
  control: unknown,
) => html`
  <div class="grid min-w-0 content-start gap-1.5">
    <label class="text-sm font-medium ${alone ? 'sr-only' : ''}" for=${id}>${label}${required ? ' *' : ''}</label>
    ${control} ${note(id, wrong, hint)}
  </div>`

export const note = (id: string, wrong?: string, hint?: string) =>
  wrong || hint
    ? html`<p id="${id}-note" class="text-sm ${wrong ? 'text-error' : 'opacity-75'}">${wrong ?? hint}</p>`
    : nothing

// ---------------------------------------------------------------- texts

export interface Text extends Field<string> {
  type?: 'text' | 'email' | 'tel' | 'url' | 'date' | 'time' | 'password'
  /** The keys that a phone shows, where the type does not say it. */
  keyboard?: 'numeric' | 'decimal'
  autocomplete?: AutoFill
  /** Which letters a phone writes large. */
  capitals?: 'none' | 'sentences' | 'words' | 'characters'
  placeholder?: string
  /** The most letters that it takes. */
  most?: number
  /** Dots in place of letters. It is no password to the browser, which would offer to keep it, or fill in its own. */
  secret?: boolean
  /**
   * Typing begins here as soon as the form is there, also on a phone, where the keys cover half of it; false for a field that
   * is one of many things on its page.
   */
  atOnce?: boolean
  /** The only field, under a title that asks for it: the label is read out only, and the text is ready to be replaced. */
  alone?: boolean
  /** It is there to be read. */
  isFixed?: boolean
  /** What else its input needs, as a directive. */
  held?: unknown
}

export function text<Values>(form: Form<Values>, name: Holding<Values, string>, field: Text) {
  const {
    type = 'text',
    keyboard,
    autocomplete = 'off',
    capitals,
    placeholder = '',
    most,
    secret,
    alone,
    atOnce = alone,
    isFixed = false,
  } = field
  const tied = tie(form, name, field)
  if (!isFixed) form.begins ??= name
  return frame(
    field,
    tied,
    html`<input
      id=${tied.id}
      class="input w-full text-base ${tied.wrong ? 'input-error' : ''} ${secret ? '[-webkit-text-security:disc]' : ''} ${isFixed ? 'bg-base-200' : ''}"
      ?readonly=${isFixed}
      type=${type}
      inputmode=${keyboard ?? nothing}
      autocomplete=${autocomplete}
      autocapitalize=${capitals ?? nothing}
      placeholder=${placeholder}
      maxlength=${most ?? nothing}
      ?autofocus=${form.begins === name && (atOnce ?? noKeysPopUp())}
      aria-required=${tied.required}
      aria-invalid=${Boolean(tied.wrong)}
      aria-describedby=${tied.note}
      .value=${form.values[name] as string}
      @focus=${({ target }: Event) => alone && (target as HTMLInputElement).select()}
      @input=${typed(form, name)}
      @change=${({ target }: Event) => isHalfTyped(target) || check(form, name)}
      ${field.held ?? nothing}
    />`,
  )
}

/** On a phone the keys would cover half of the form before it has been read. */
const noKeysPopUp = () => matchMedia('(pointer: fine)').matches

/** A text of several lines. */
export function longText<Values>(
  form: Form<Values>,
  name: Holding<Values, string>,
  field: Pick<Text, 'label' | 'hint' | 'required' | 'check' | 'placeholder' | 'most' | 'atOnce'>,
) {
  const tied = tie(form, name, field)
  form.begins ??= name
  return frame(
    field,
    tied,
    html`<textarea
      id=${tied.id}
      class="textarea w-full text-base ${tied.wrong ? 'textarea-error' : ''}"
      rows="3"
      placeholder=${field.placeholder ?? ''}
      maxlength=${field.most ?? nothing}
      ?autofocus=${form.begins === name && (field.atOnce || noKeysPopUp())}
      aria-required=${tied.required}
      aria-invalid=${Boolean(tied.wrong)}
      aria-describedby=${tied.note}
      .value=${form.values[name] as string}
      @input=${typed(form, name)}
      @change=${() => check(form, name)}
    ></textarea>`,
  )
}

const typed =
  <Values>(form: Form<Values>, name: Holding<Values, string>) =>
  ({ target }: Event) =>
    isHalfTyped(target) || change(form, name, (target as HTMLInputElement).value as Values[typeof name])

// ---------------------------------------------------------------- choices

/** Values and the words that stand for them. */
type Options = Record<string, string>

/**
 * One of several, which may stand in groups. A stored value that is none of them stays on offer, and is not changed by
 * saving the rest.
 */
export function choice<Values>(
  form: Form<Values>,
  name: Holding<Values, string>,
  field: Field<string> & { options: Record<string, string | Options> },
) {
  const tied = tie(form, name, field)
  const value = form.values[name] as string
  const isKnown = Object.entries(field.options).some(
    ([option, words]) => option === value || (typeof words === 'object' && value in words),
  )
  const entry = ([option, words]: [string, string | Options]): unknown =>
    typeof words === 'string'
      ? html`<option value=${option} .selected=${option === value}>${words}</option>`
      : Object.keys(words).length
        ? html`<optgroup label=${option}>${Object.entries(words).map(entry)}</optgroup>`
        : nothing
  return frame(
    field,
    tied,
    html`<select
      id=${tied.id}
      class="select w-full text-base ${tied.wrong ? 'select-error' : ''}"
      aria-required=${tied.required}
      aria-invalid=${Boolean(tied.wrong)}
      aria-describedby=${tied.note}
      @change=${typed(form, name)}
    >
      ${isKnown ? nothing : entry([value, value])} ${Object.entries(field.options).map(entry)}
    </select>`,
  )
}

interface Choices extends Field<string & string[]> {
  /** In their order; what stands for them may be markup. */
  options: Record<string, unknown>
  /** Side by side in two columns, for long names; below each other where letters are large. */
  even?: boolean
}

/** All of a few at a glance. Any number can be chosen where the value is a list, else one. */
export function choices<Values>(
  form: Form<Values>,
  name: Holding<Values, string | string[]>,
  field: Choices,
) {
  const { id, wrong, note: about, required } = tie(form, name, field)
  const chosen = form.values[name] as string | string[]
  const many = Array.isArray(chosen)
  const turn = (option: string) => {
    // a fast second tap comes before the page is drawn again
    const before = form.values[name] as string | string[]
    const next = many
      ? Object.keys(field.options).filter(one => before.includes(one) !== (one === option))
      : option
    change(form, name, next as Values[typeof name])
  }
  return html`<fieldset class="grid gap-1.5" aria-describedby=${about}>
    <legend class="mb-1.5 text-sm font-medium">${field.label}${required ? ' *' : ''}</legend>
    <div class=${field.even ? 'grid grid-cols-[repeat(auto-fill,minmax(max(8.5rem,40%),1fr))] gap-2' : 'flex flex-wrap gap-2'}>
      ${Object.entries(field.options).map(
        ([option, words]) => html`<label
          class="btn relative border-base-300 bg-base-100 font-normal has-checked:border-primary has-checked:bg-primary/10
            has-focus-visible:outline-2 has-focus-visible:outline-offset-2
            ${field.even ? 'h-auto min-h-12 flex-nowrap justify-between px-3 py-1 text-left leading-tight' : 'rounded-full'}"
        >
          <input
            class="sr-only"
            type=${many ? 'checkbox' : 'radio'}
            name=${id}
            aria-invalid=${Boolean(wrong)}
            .checked=${many ? chosen.includes(option) : chosen === option}
            @change=${() => turn(option)}
          />
          ${words}
        </label>`,
      )}
    </div>
    ${note(id, wrong, field.hint)}
  </fieldset>`
}

/** One of the `choices`, with a line that says what it means. */
export const explained = (name: string, line: string) => html`<span class="grid py-1">
  <b class="font-semibold">${name}</b><span class="text-sm opacity-75">${line}</span>
</span>`

/** A small number, one up or down at a time. */
export function amount<Values>(
  form: Form<Values>,
  name: Holding<Values, number>,
  { label, least = 1 }: Pick<Field<number>, 'label'> & { least?: number },
) {
  const value = form.values[name] as number
  const set = (next: number) => () => change(form, name, next as Values[typeof name])
  return html`<div class="grid content-start gap-1.5" role="group" aria-label=${label}>
    <span class="text-sm font-medium" aria-hidden="true">${label}</span>
    <div class="flex items-center gap-2">
      ${less({ words: 'Menos', take: set(value - 1), closed: value <= least })}
      <output class="money w-7 text-center text-xl">${value}</output>
      ${more({ words: 'Más', take: set(value + 1) })}
    </div>
  </div>`
}

/** On or off. */
export function toggle<Values>(
  form: Form<Values>,
  name: Holding<Values, boolean>,
  { label, hint }: Pick<Field<boolean>, 'label' | 'hint'>,
) {
  const id = `${form.name}-${name}`
  return html`<label class="flex min-h-11 items-center gap-3">
    <span class="min-w-0 flex-1">
      <span class="font-medium">${label}</span>
      ${note(id, form.wrong[name], hint)}
    </span>
    <input
      id=${id}
      class="toggle toggle-primary"
      type="checkbox"
      role="switch"
      .checked=${form.values[name] as boolean}
      @change=${({ target }: Event) =>
        change(form, name, (target as HTMLInputElement).checked as Values[typeof name])}
    />
  </label>`
}
