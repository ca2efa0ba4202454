/** The restaurant's own row, with its settings, and every change of it from the back office. */
import { html } from 'lit-html'
import type { Changes, Rows } from '../../domain/rows.ts'
import { changeRow } from '../shared/backend/change-row.ts'
import { backendClient } from '../shared/backend/index.ts'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { check, type Form } from '../shared/kit/form.ts'
import { askAbout } from '../shared/kit/leaving.ts'
import { showToast } from '../shared/toast.ts'
import { page } from './state.ts'

export const restaurant = {
  /** Null until it has been read. */
  row: null as Rows['locales'] | null,
  /** Why it could not be read. */
  failure: '',
}

export async function loadRestaurant() {
  const { data, error } = await backendClient.from('locales').select().eq('id', page.adminLocalId).single()
  if (data) restaurant.row = data
  restaurant.failure = error?.message ?? ''
  redraw()
}

/**
 * Changes what is stored by now, as others may have changed the rest. Answers whether it is stored; why not is told, and
 * nothing is written where nothing could be read.
 */
export async function changeRestaurant(change: (row: Rows['locales']) => Changes['locales']) {
  const { data, error } = await changeRow('locales', page.adminLocalId, change)
  if (data) restaurant.row = data
  if (error) showToast(`Error al guardar: ${error.message}`, 'error', 6000)
  redraw()
  return !error
}

// ---------------------------------------------------------------- forms that stand open on the page

/** Puts what is stored by now into a form, but for the fields in which somebody has typed something else. */
export function showStored<Values extends object>(form: Form<Values>, stored: Values) {
  form.values = { ...stored, ...typedInto(form) }
  form.first = stored
  askAbout(
    form,
    () => isTypedInto(form),
    () => {
      form.values = { ...form.first }
    },
  )
}

/**
 * Writes what has been typed over what others have stored meanwhile; `read` says what the form shows of a row. Nothing
 * that is typed while it is on its way, or that is refused, gets lost.
 */
export async function saveTyped<Values extends object>(
  form: Form<Values>,
  read: (row: Rows['locales']) => Values,
  write: (row: Rows['locales'], typed: Partial<Values>) => Changes['locales'],
) {
  const sent = { ...form.values }
  const typed = typedInto(form)
  const isStored = await changeRestaurant(row => write(row, typed))
  if (!isStored) return false
  const since = typedInto({ ...form, first: sent })
  form.first = read(restaurant.row as Rows['locales'])
  form.values = { ...form.first, ...since }
  return true
}

/** What differs from what is stored. Something taken away that was never stored does not. */
export const typedInto = <Values extends object>({ values, first }: Form<Values>) =>
  Object.fromEntries(
    Object.entries(values).filter(
      ([field, value]) =>
        JSON.stringify(value ?? null) !== JSON.stringify(first[field as keyof Values] ?? null),
    ),
  ) as Partial<Values>

export const isTypedInto = <Values extends object>(form: Form<Values>) =>
  Object.keys(typedInto(form)).length > 0

/** Looks at every field of a form. What is wrong is told there, and the first such field is where typing goes on. */
export function areRight<Values>(form: Form<Values>) {
  const wrong = [...form.checks.keys()].filter(field => !check(form, field))
  if (wrong.length) {
    const first = document.getElementById(`${form.name}-${String(wrong[0])}`)
    first?.closest('details')?.setAttribute('open', '')
    first?.focus()
  }
  redraw()
  return !wrong.length
}

// ---------------------------------------------------------------- drawing

/** What stands in the place of settings that have not been read yet. */
export function whenRead(draw: () => unknown) {
  if (restaurant.row) return draw()
  if (!restaurant.failure) return html`<div class="skeleton h-64" aria-busy="true"></div>`
  return html`<div class="card items-center gap-3 bg-base-100 px-6 py-12 text-center">
    ${icon('cloud_off', 'text-5xl opacity-50')}
    <p class="text-lg font-medium">No se han podido leer los ajustes.</p>
    <p class="opacity-75">${restaurant.failure}</p>
    <button class="btn" @click=${loadRestaurant}>🔄 Reintentar</button>
  </div>`
}
