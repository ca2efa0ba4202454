/** Saves a card on which several people write. Nobody's words take the place of newer ones that the person has not read. */
import { html } from 'lit-html'
import type { BackendError } from '../backend/request.ts'
import { type Form, openDialog } from '../kit/index.ts'
import { asRead, savePageForm } from '../kit/page-form.ts'
import { changesOf } from '../kit/rows.ts'
import { showToast } from '../toast.ts'
import { loadRecipes } from './data.ts'

type Columns = Record<string, unknown>

interface Card<Values> {
  /** Its fields, with what is stored by now. */
  fields: () => Form<Values>
  labels: { [Field in keyof Values]: string }
  /** The columns in which the fields are stored. */
  columns: (values: Values) => Columns
  /** Writes those that were typed, as long as the same is stored in them as the person has `seen`. */
  write: (typed: Columns, seen: Columns) => PromiseLike<{ error: BackendError | null }>
}

export function saveCard<Values extends Record<string, string>>({
  fields,
  labels,
  columns,
  write,
}: Card<Values>) {
  const store = async (typed: Partial<Values>, read: Values): Promise<boolean> => {
    const before = columns(read)
    const written = changesOf(before, columns({ ...read, ...typed }))
    const seen = Object.fromEntries(Object.keys(written).map(column => [column, before[column] ?? null]))
    const { error } = await write(written, seen)
    await loadRecipes()
    if (error?.details === 'changed_meanwhile') {
      const { first } = fields()
      const newer = Object.keys(typed).filter(field => first[field] !== read[field])
      const chosen = await chooseWords(newer.map(field => [labels[field], first[field]]))
      if (chosen === 'own') return store(typed, first)
      if (chosen === 'theirs')
        Object.assign(fields().values, Object.fromEntries(newer.map(field => [field, first[field]])))
      return false
    }
    if (error) showToast(`Error al guardar: ${error.message}`, 'error', 6000)
    return !error
  }
  const form = fields()
  return savePageForm(form, typed => store(typed, asRead(form)), '✓ Receta guardada')
}

const chooseWords = (newer: string[][]) =>
  openDialog<'own' | 'theirs'>(close => ({
    title: 'Alguien ha escrito aquí mientras tanto',
    close: () => close(),
    body: newer.map(
      ([label, words]) => html`<h3 class="font-semibold">${label}</h3>
        <p class="pb-4 wrap-break-word whitespace-pre-line">${words || '—'}</p>`,
    ),
    actions: html`
      <button class="btn btn-lg max-sm:flex-1 max-sm:text-base" @click=${() => close('theirs')}>Dejar lo suyo</button>
      <button class="btn btn-primary btn-lg max-sm:flex-1 max-sm:text-base" @click=${() => close('own')}>Guardar lo mío</button>`,
  }))
