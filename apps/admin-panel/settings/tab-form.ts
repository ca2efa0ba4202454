/** What the forms of the settings have in common: how they are saved, and what stands at their foot. */
import { html, nothing } from 'lit-html'
import type { Changes, Rows } from '../../../domain/rows.ts'
import { busyLabel, type Form, once, submits } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { areRight, isTypedInto, saveTyped } from '../restaurant.ts'

/** Stores what has been typed, says so with `done`, and answers whether it is; `read` and `write` are those of `saveTyped`. */
export const saveTab = <Values extends object>(
  form: Form<Values>,
  read: (row: Rows['locales']) => Values,
  write: (row: Rows['locales'], typed: Partial<Values>) => Changes['locales'],
  done: string,
) =>
  once(form, async () => {
    const isStored = areRight(form) && (await saveTyped(form, read, write))
    if (isStored) showToast(done)
    return isStored
  })

interface Save<Values> {
  form: Form<Values>
  save: () => unknown
  button: string
  id?: string
  /** Whether there is something to save. */
  isChanged?: boolean
}

/**
 * `look` is that of the form: one card, or several below each other. As soon as there is something to save, the button stays in
 * sight, however long the form is.
 */
export const tabForm = <Values extends object>(
  { form, save, button, id, isChanged = isTypedInto(form) }: Save<Values>,
  fields: unknown,
  look = 'card gap-4 bg-base-100 p-5',
) => html`
  <form
    class=${look}
    novalidate
    @submit=${submits(save)}
  >
    ${fields}
    <div
      class="-m-2 flex items-center justify-end gap-3 rounded-box p-2
        ${isChanged ? 'sticky bottom-16 z-5 bg-base-100 shadow-lg lg:bottom-3' : ''}"
    >
      ${isChanged ? html`<p class="min-w-0 flex-1 text-sm opacity-75 sm:text-right">Hay cambios sin guardar.</p>` : nothing}
      <button id=${id ?? nothing} class="btn btn-primary btn-lg ${isChanged ? '' : 'max-sm:grow'}">
        ${busyLabel(form, button, 'Guardando...')}
      </button>
    </div>
  </form>`
