/** The fields of a form. Each draws one of its values under a label, with a hint or with what is wrong. */
import { html, nothing } from 'lit-html'
import { change, check, type Form } from './form.ts'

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
  form.checks.set(name, () => {
    const value = form.values[name] as string | unknown[]
    return (typeof value === 'string' ? value.trim() : value).length ? check?.(value) : required
  })
  const id = `${form.name}-${name}`
  const wrong = form.wrong[name]
  return { id, wrong, note: wrong || hint ? `${id}-note` : nothing, required: Boolean(required) }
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

interface Text extends Field<string> {
  type?: 'text' | 'email' | 'tel' | 'url'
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
  /** The only field, under a title that asks for it: the label is read out only, and the text is ready to be replaced. */
  alone?: boolean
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
  } = field
  const tied = tie(form, name, field)
  form.begins ??= name
  return frame(
    field,
    tied,
    html`<input
      id=${tied.id}
      class="input w-full text-base ${tied.wrong ? 'input-error' : ''} ${secret ? '[-webkit-text-security:disc]' : ''}"
      type=${type}
      inputmode=${keyboard ?? nothing}
      autocomplete=${autocomplete}
      autocapitalize=${capitals ?? nothing}
      placeholder=${placeholder}
      maxlength=${most ?? nothing}
      ?autofocus=${form.begins === name && (alone || noKeysPopUp())}
      aria-required=${tied.required}
      aria-invalid=${Boolean(tied.wrong)}
      aria-describedby=${tied.note}
      .value=${form.values[name] as string}
      @focus=${({ target }: Event) => alone && (target as HTMLInputElement).select()}
      @input=${typed(form, name)}
      @change=${() => check(form, name)}
    />`,
  )
}

/** On a phone the keys would cover half of the form before it has been read. */
const noKeysPopUp = () => matchMedia('(pointer: fine)').matches

/** A text of several lines. */
export function longText<Values>(
  form: Form<Values>,
  name: Holding<Values, string>,
  field: Pick<Text, 'label' | 'hint' | 'required' | 'check' | 'placeholder'>,
) {
  const tied = tie(form, name, field)
  return frame(
    field,
    tied,
    html`<textarea
      id=${tied.id}
      class="textarea w-full text-base ${tied.wrong ? 'textarea-error' : ''}"
      rows="3"
      placeholder=${field.placeholder ?? ''}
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
    change(form, name, (target as HTMLInputElement).value as Values[typeof name])

// ---------------------------------------------------------------- choices

/** Values and the words that stand for them. */
type Options = Record<string, string>

/** One of several. A stored value that is none of them stays on offer, and is not changed by saving the rest. */
export function choice<Values>(
  form: Form<Values>,
  name: Holding<Values, string>,
  field: Field<string> & { options: Options },
) {
  const tied = tie(form, name, field)
  const value = form.values[name] as string
  const options = value in field.options ? field.options : { [value]: value, ...field.options }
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
      ${Object.entries(options).map(
        ([option, words]) => html`<option value=${option} .selected=${option === value}>${words}</option>`,
      )}
    </select>`,
  )
}

/** Any number of a few, kept in the order of the options. */
export function choices<Values>(
  form: Form<Values>,
  name: Holding<Values, string[]>,
  field: Field<string[]> & { options: Options },
) {
  const { id, wrong, note: about, required } = tie(form, name, field)
  const chosen = form.values[name] as string[]
  const turn = (option: string) => {
    const next = Object.keys(field.options).filter(one => chosen.includes(one) !== (one === option))
    change(form, name, next as Values[typeof name])
  }
  return html`<fieldset class="grid gap-1.5" aria-describedby=${about}>
    <legend class="mb-1.5 text-sm font-medium">${field.label}${required ? ' *' : ''}</legend>
    <div class="flex flex-wrap gap-2">
      ${Object.entries(field.options).map(
        ([option, words]) => html`<label
          class="btn relative rounded-full border-base-300 bg-base-100 font-normal has-checked:border-primary has-checked:bg-primary/10
            has-focus-visible:outline-2 has-focus-visible:outline-offset-2"
        >
          <input
            class="sr-only"
            type="checkbox"
            aria-invalid=${Boolean(wrong)}
            .checked=${chosen.includes(option)}
            @change=${() => turn(option)}
          />
          ${words}
        </label>`,
      )}
    </div>
    ${note(id, wrong, field.hint)}
  </fieldset>`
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
