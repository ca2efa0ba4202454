/** A form that stands open on the page over the one row that a restaurant has in a table of settings. */
import { html } from 'lit-html'
import type { NewRows, Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { type Form, once } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { areRight, showStored, typedInto } from '../restaurant.ts'
import { page } from '../state.ts'
import { failed } from './failed.ts'

type Table = 'config_marketing' | 'config_segmentos'

interface Source<Name extends Table, Values extends object> {
  table: Name
  form: Form<Values>
  /** What the form shows of the row; there may be none yet. */
  read: (row: Partial<Rows[Name]>) => Values
  write: (typed: Partial<Values>) => Partial<Rows[Name]>
  done: string
  failed: string
}

export function storedForm<Name extends Table, Values extends object>(source: Source<Name, Values>) {
  const { form, table } = source
  const state = { isRead: false, failure: '' }

  async function load() {
    const { data, error } = await backendClient
      .from(table as 'config_marketing')
      .select()
      .eq('local_id', page.adminLocalId)
      .maybeSingle()
    state.failure = error?.message ?? ''
    if (!error) {
      showStored(form, source.read((data ?? {}) as Partial<Rows[Name]>))
      state.isRead = true
    }
    redraw()
  }

  /** Writes only what has been changed here: a colleague may be changing the rest. */
  const store = (typed: Partial<Values>) =>
    once(form, async () => {
      const sent = Object.entries(form.values).filter(([field]) => field in typed)
      const row = { local_id: page.adminLocalId, ...source.write(typed) }
      const { error } = await backendClient
        .from(table as 'config_marketing')
        .upsert(row as NewRows['config_marketing'], { onConflict: 'local_id' })
      if (error) {
        showToast(`${source.failed}: ${error.message}`, 'error', 6000)
        return false
      }
      // what has been typed since stays; the rest is shown as it was stored
      form.first = { ...form.first, ...Object.fromEntries(sent) }
      await load()
      showToast(source.done)
      return true
    })

  return {
    load,
    store,
    save: () => areRight(form) && store(typedInto(form)),
    /** What cannot be read is not offered for changing. */
    whenRead: (draw: () => unknown) => html`
      ${failed('No se han podido leer los ajustes.', state.failure, load)}
      ${state.isRead ? draw() : state.failure ? '' : html`<div class="skeleton h-64" aria-busy="true"></div>`}`,
  }
}
