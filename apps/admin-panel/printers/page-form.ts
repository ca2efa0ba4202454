/** The forms of this page, one for each card. Only what was typed is written; the rest may have been changed elsewhere. */
import { html } from 'lit-html'
import { redraw } from '../../shared/draw.ts'
import { busyLabel, type Form, isBusy, newForm, once } from '../../shared/kit/index.ts'
import { isTypedInto, showStored, typedInto } from '../restaurant.ts'

const forms = new Map<string, unknown>()

/** To be called with what is stored each time that the form is drawn. */
export function pageForm<Values extends object>(name: string, stored: Values): Form<Values> {
  const form = (forms.get(name) ?? newForm(name, stored)) as Form<Values>
  forms.set(name, form)
  showStored(form, stored)
  return form
}

const trimmed = <Values extends object>(typed: Values) =>
  Object.fromEntries(
    Object.entries(typed).map(([field, value]) => [field, typeof value === 'string' ? value.trim() : value]),
  ) as Values

/** Hands over what was typed; `store` answers whether it is stored, and tells why not. */
export const savePageForm = <Values extends object>(
  form: Form<Values>,
  store: (typed: Partial<Values>) => Promise<boolean>,
) =>
  once(form, async () => {
    const sent = { ...form.values }
    if (!(await store(trimmed(typedInto(form))))) return false
    // what has been typed since then is different from it, and stays
    form.first = sent
    saved.add(form)
    setTimeout(() => {
      saved.delete(form)
      redraw()
    }, 2000)
    return true
  })

const saved = new Set<unknown>()

interface Words {
  label: string
  doing?: string
  done?: string
  look?: string
}

/** It stands out while there is something to save, and says when that is done. */
export function saveButton<Values extends object>(
  form: Form<Values>,
  { label, doing = 'Guardando...', done = '¡Guardado!', look = '' }: Words,
) {
  const isDone = saved.has(form) && !isBusy(form)
  const colour = isDone ? 'btn-success' : isTypedInto(form) ? 'btn-primary' : ''
  return html`<button class="btn ${colour} ${look}">${isDone ? done : busyLabel(form, label, doing)}</button>`
}
