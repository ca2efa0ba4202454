/**
 * A form that stands open on a page, over a part of what is stored. Others may change the rest meanwhile: only what has been
 * typed here is written, and the fields that nobody has touched show what is stored by now.
 *
 *   const save = () =>
 *     savePageForm(form, typed => changeRestaurant(row => ({ config_alertas: { ...row.config_alertas, ...typed } })), 'Guardado ✓')
 *
 *   pageForm(form, { stored: alertsOf(row), save, button: 'Guardar', fields: () => text(form, 'email', { label: 'Email' }) })
 */
import { html, nothing } from 'lit-html'
import { redraw } from '../draw.ts'
import { showToast } from '../toast.ts'
import { busyLabel, isBusy, once } from './busy.ts'
import { check, type Form, newForm, submits } from './form.ts'
import { agreesToLose, askAbout } from './leaving.ts'

/** What was stored in the fields that have been typed into, when that began. */
const before = new WeakMap<object, object>()

/** What the person has read of what is stored: a field that is being typed into shows nothing newer. */
export const asRead = <Values extends object>(form: Form<Values>): Values => ({
  ...form.first,
  ...before.get(form),
})

/** Puts what is stored by now into a form, but for the fields in which somebody has typed something else. */
export function showStored<Values extends object>(form: Form<Values>, stored: Values) {
  const typed = typedInto(form)
  const read = asRead(form)
  before.set(form, Object.fromEntries(Object.keys(typed).map(field => [field, read[field as keyof Values]])))
  form.values = { ...stored, ...typed }
  form.first = stored
  askAbout(
    form,
    () => isTypedInto(form),
    () => {
      form.values = { ...form.first }
    },
  )
}

/** What differs from what is stored. Something taken away that was never stored does not. */
export const typedInto = <Values extends object>({ values, first }: Form<Values>) =>
  Object.fromEntries(
    Object.entries(values).filter(
      ([field, value]) =>
        JSON.stringify(value ?? null) !== JSON.stringify(first[field as keyof Values] ?? null),
    ),
  ) as Partial<Values>

export const isTypedInto = (form: Form<object>) => Object.keys(typedInto(form)).length > 0

/** Looks at every field of a form. What is wrong is told there, and the first such field is where typing goes on. */
export function areRight(form: Form<unknown>) {
  const wrong = [...form.checks.keys()].filter(field => !check(form, field))
  if (wrong.length) {
    const first = document.getElementById(`${form.name}-${wrong[0]}`)
    first?.closest('details')?.setAttribute('open', '')
    first?.focus()
  }
  redraw()
  return !wrong.length
}

// ---------------------------------------------------------------- saving

/** Stores what has been typed; answers whether it is stored, and has told why not. */
type Store<Values> = (typed: Partial<Values>) => Promise<boolean>

const trimmed = <Values extends object>(typed: Values) =>
  Object.fromEntries(
    Object.entries(typed).map(([field, value]) => [field, typeof value === 'string' ? value.trim() : value]),
  ) as Values

/** Nothing that is typed while it is on its way, or that is refused, gets lost. */
export async function storeTyped<Values extends object>(form: Form<Values>, store: Store<Values>) {
  const typed = typedInto(form)
  const written = trimmed(typed)
  if (!(await store(written))) return false
  // what has been typed since is different from it, and stays
  form.first = { ...form.first, ...typed }
  before.set(form, written)
  redraw()
  return true
}

/** Checks the form, stores what has been typed and says `done`. Answers whether it is stored. */
export const savePageForm = <Values extends object>(form: Form<Values>, store: Store<Values>, done = '') =>
  once(form, async () => {
    const isStored = areRight(form) && (await storeTyped(form, store))
    if (!isStored) return false
    if (done) showToast(done)
    saved.add(form)
    setTimeout(() => {
      saved.delete(form)
      redraw()
    }, 2000)
    return true
  })

/** Forms that have been saved a moment ago. */
const saved = new Set<Form<object>>()

// ---------------------------------------------------------------- drawing

interface PageForm<Values> {
  /** What the form shows of what is stored now. */
  stored: Values
  save: () => unknown
  fields: () => unknown
  button: string
  id?: string
  /** Something else than the fields waits to be saved, such as a new picture. */
  isChanged?: boolean
  /** One card, or several below each other. */
  look?: string
}

/** The button of the support chat may float over the window's corner. */
const besideSupport = 'lg:pr-9'

/** As soon as there is something to save, the button stays in sight, however long the form is. */
export function pageForm<Values extends object>(
  form: Form<Values>,
  {
    stored,
    save,
    fields,
    button,
    id,
    isChanged = false,
    look = 'card gap-4 bg-base-100 p-5',
  }: PageForm<Values>,
) {
  showStored(form, stored)
  // fields that are not shown are not checked
  form.checks.clear()
  const waits = isChanged || isTypedInto(form)
  return html`
  <form class=${look} novalidate @submit=${submits(save)}>
    ${fields()}
    <div
      ?data-at-foot=${waits}
      class="-m-2 flex items-center justify-end gap-3 rounded-box p-2 ${besideSupport}
        ${waits ? 'sticky bottom-16 z-5 bg-base-100 shadow-lg lg:bottom-3' : ''}"
    >
      ${waits ? html`<p class="min-w-0 flex-1 text-sm opacity-75 sm:text-right">Hay cambios sin guardar.</p>` : nothing}
      <button id=${id ?? nothing} class="btn btn-primary btn-lg ${waits ? '' : 'max-sm:grow'}">
        ${busyLabel(form, button, 'Guardando...')}
      </button>
    </div>
  </form>`
}

// ---------------------------------------------------------------- one of many

/** To be asked before another row takes the place of this one: what has been typed into it goes. */
export async function mayLeaveForm(form: Form<object>) {
  if (isTypedInto(form) && !(await agreesToLose())) return false
  form.values = { ...form.first }
  return true
}

const smallForms = new Map<string, Form<object>>()

/** The form of one row of a list on the page. To be called with what is stored each time that it is drawn. */
export function smallForm<Values extends object>(name: string, stored: Values) {
  const form = (smallForms.get(name) ?? newForm(name, stored)) as Form<Values>
  smallForms.set(name, form)
  showStored(form, stored)
  return form
}

interface Words {
  label: string
  doing?: string
  done?: string
  look?: string
}

/** It stands out while there is something to save, and says when that is done. */
export function saveButton(
  form: Form<object>,
  { label, doing = 'Guardando...', done = '¡Guardado!', look = '' }: Words,
) {
  const isDone = saved.has(form) && !isBusy(form)
  const colour = isDone ? 'btn-success' : isTypedInto(form) ? 'btn-primary' : ''
  return html`<button class="btn ${colour} ${look}">${isDone ? done : busyLabel(form, label, doing)}</button>`
}
