/** The one row that a restaurant has in a table of settings. There may be none yet: its first change makes it. */
import type { NewRows, Rows } from '../../domain/rows.ts'
import { backendClient } from '../shared/backend/index.ts'
import { redraw } from '../shared/draw.ts'
import { oneRow } from '../shared/kit/one-row.ts'
import { showToast } from '../shared/toast.ts'
import { page } from './state.ts'

type Table = 'config_marketing' | 'config_segmentos' | 'ai_config'

/** `failed` begins what is told about a change that is not stored. */
export function settingsRow<Name extends Table>(table: Name, failed: string) {
  type Settings = Partial<Rows[Name]>
  // all of them belong to a restaurant, which the compiler cannot tell of a table it does not know yet
  const rows = () => backendClient.from(table as 'config_marketing')
  const stored = oneRow<Settings>(async () => {
    const { data, error } = await rows().select().eq('local_id', page.adminLocalId).maybeSingle()
    return error ? { data: null, error } : { data: (data ?? {}) as Settings, error }
  })

  /** Writes only what is named: a colleague may be changing the rest. Answers whether it is stored. */
  async function change(changes: Settings) {
    const row = { ...changes, local_id: page.adminLocalId } as NewRows['config_marketing']
    const { data, error } = await rows().upsert(row, { onConflict: 'local_id' }).select().single()
    if (data) stored.row = data as unknown as Settings
    if (error) showToast(`${failed}: ${error.message}`, 'error', 6000)
    redraw()
    return !error
  }
  return Object.assign(stored, { change })
}
