/** A form: its values, what is wrong with them, and the dialog in which it is filled in and sent. */
import { html, nothing } from 'lit-html'
import type { BackendError } from '../backend/request.ts'
import { redraw } from '../draw.ts'
import { icon } from '../icon.ts'
import { idempotencyKey } from '../idempotency-key.ts'
import { openDialog } from '../modal.ts'
import { busyLabel, isBusy, once } from './busy.ts'
import { agreesToLose, askAbout } from './leaving.ts'

/** One with more values than `Values` can be given wherever a form of those is asked for. */
export interface Form<Values> {
  /** Begins the ids of its fields: `emp-nombre`. */
  name: string
  /** Of the row. A new one has it from the start: it is stored once, also when an answer is lost on the way. */
  id: string
  values: Values
  /** As they were when the form was opened. */
  first: Values
  /** What stands under a field that is not right. */
  wrong: Record<string, string | undefined>
  /** Why the backend did not take the whole. */
  refusal: string
  /** The first text, where typing begins. */
  begins?: string
  /** What the fields that are drawn now have to say to their values. */
  checks: Map<string, () => string | undefined>
  /** What has to reach the backend before the values do, such as a new picture. Each says what went wrong. */
  uploads: Map<string, () => Promise<string | undefined>>
}

interface Refused {
  error: BackendError | null
}

/** `blank` has every value of the form. Those that `row` holds take its place. */
export function newForm<Values extends object>(
  name: string,
  blank: Values,
  row: { id?: string } & { [Field in keyof Values]?: Values[Field] | null } = {},
): Form<Values> {
  const { id = idempotencyKey() } = row
  const fields = Object.keys(blank) as (keyof Values)[]
  const first = Object.fromEntries(fields.map(field => [field, row[field] ?? blank[field]])) as Values
  const values = { ...first }
  return { name, id, first, values, wrong: {}, refusal: '', checks: new Map(), uploads: new Map() }
}

const isChanged = <Values>({ values, first }: Form<Values>) =>
  JSON.stringify(values) !== JSON.stringify(first)

/** Takes what has been typed. A message that is there already goes as soon as it is no longer true. */
export function change<Values, Field extends keyof Values & string>(
  form: Form<Values>,
  field: Field,
  value: Values[Field],
) {
  form.values[field] = value
  if (form.wrong[field]) check(form, field)
  redraw()
}

export function check(form: Form<unknown>, field: string) {
  form.wrong[field] = form.checks.get(field)?.() || undefined
  redraw()
  return !form.wrong[field]
}

/** For a form that stands on the page, which stays where it is. */
export const submits = (save: () => unknown) => (event: Event) => {
  event.preventDefault()
  save()
}

// ---------------------------------------------------------------- in a dialog

interface FormDialog {
  title: string
  /** The fields, drawn anew after every change. */
  fields: () => unknown
  /**
   * Stores the values. An error keeps the form open and is shown at the field that it speaks of; so does null, when the
   * person has been told otherwise.
   */
  save?: () => PromiseLike<Refused | null>
  /** Little is lost by leaving it: nobody is asked. */
  quick?: boolean
  /** The words on its main button, before it works and while it does. */
  button?: string
  doing?: string
  /** The word on the button that leaves it, and what that does more than the cross. */
  leave?: string
  back?: () => void
  /** On a phone the main button has a row of its own, above the one that leaves. */
  stacked?: boolean
  size?: 'small' | 'medium' | 'large' | 'wide' | 'screen'
}

/** Answers true once the values are right and stored, and nothing when the person leaves the form. */
export function openForm<Values>(
  form: Form<Values>,
  {
    title,
    fields,
    save,
    quick = !save,
    button = 'Guardar',
    doing = 'Guardando…',
    leave = 'Cancelar',
    back,
    stacked,
    size,
  }: FormDialog,
) {
  const letGo = askAbout(form, () => !quick && isChanged(form))
  return openDialog<true>(close => ({
    title,
    size,
    close: async () => {
      if (!isBusy(form) && (quick || !isChanged(form) || (await agreesToLose()))) close()
    },
    body: html`<form
      id=${form.name}
      class="grid gap-4 pb-2"
      novalidate
      @keydown=${(event: KeyboardEvent) => form.checks.size > 1 && stayOnEnter(event)}
      @submit=${async (event: SubmitEvent) => (await send(form, event, save)) && close(true)}
    >
      ${drawFields(form, fields)}
    </form>`,
    actions: html`
      ${
        form.refusal
          ? html`<p class="flex w-full items-center gap-2 rounded-field bg-error/10 p-3" role="alert">
              ${icon('error', 'text-error')}<span class="min-w-0 wrap-break-word">${form.refusal}</span>
            </p>`
          : nothing
      }
      <button
        class="btn btn-ghost btn-lg ${stacked ? 'max-sm:order-last max-sm:h-11 max-sm:w-full max-sm:text-base' : ''}"
        type="button"
        @click=${() => {
          if (isBusy(form)) return
          back?.()
          close()
        }}
      >${leave}</button>
      <button class="btn btn-primary btn-lg ${stacked ? 'max-sm:basis-full' : ''} max-sm:h-auto max-sm:min-h-(--size) max-sm:flex-1 max-sm:py-2 max-sm:text-base max-sm:leading-tight" form=${form.name} aria-busy=${isBusy(form)}>
        ${busyLabel(form, button, doing)}
      </button>`,
  })).finally(letGo)
}

/** Fields that are not shown are not checked. */
function drawFields<Values>(form: Form<Values>, fields: () => unknown) {
  form.checks.clear()
  return fields()
}

/** In a long form the key would send what is only half filled in. */
function stayOnEnter(event: KeyboardEvent) {
  if (event.key === 'Enter' && (event.target as Element).matches('input:not([type=file])'))
    event.preventDefault()
}

async function send<Values>(form: Form<Values>, event: SubmitEvent, save: FormDialog['save']) {
  event.preventDefault()
  const element = event.target as HTMLFormElement
  const stored = await once(form, async () => {
    form.refusal = ''
    const wrong = [...form.checks.keys()].filter(field => !check(form, field))
    if (wrong.length) return false
    if (!(await storeUploads(form))) return false
    const answer = save ? await save() : { error: null }
    return answer?.error ? refuse(form, answer.error) : answer !== null
  })
  if (stored === false)
    requestAnimationFrame(() => element.querySelector<HTMLElement>('[aria-invalid=true]')?.focus())
  return stored
}

/** To be done before the values are stored. Answers whether all of it has arrived; why not stands at its field. */
export async function storeUploads(form: Form<unknown>) {
  for (const [field, upload] of form.uploads) {
    form.wrong[field] = await upload()
    if (form.wrong[field]) return false
    form.uploads.delete(field)
  }
  return true
}

/** Whatever its language, the database puts the columns that it refuses in brackets: "Key (pin)…". */
function refuse<Values>(form: Form<Values>, { message, details }: BackendError) {
  const named = details?.match(/\((.+?)\)/)?.[1].split(', ') ?? []
  const field = [...form.checks.keys()].find(one => named.includes(one))
  if (field) form.wrong[field] = message
  else form.refusal = `Error al guardar: ${message}`
  return false
}
