/** A table made on the fly for guests who are served standing at the bar. */
import { backendClient } from '../backend/index.ts'
import { remember, remembered } from '../tab-memory.ts'
import { patiently } from '../toast.ts'
import { tables } from './live.ts'
import { restaurant } from './restaurant.ts'

const memory = 'zv_virtual_table'

/** The table that this device was given last, as it was then. Nobody else gets it for ten minutes. */
let [given = { id: '', version: 0, at: 0 }] = remembered<{ id: string; version: number; at: number }>(memory)
const stillOurs = 5 * 60_000

/** A table that nobody has opened since is given again, also after a reload: no number is used up. */
export async function takeVirtualTable() {
  const known = tables.get(given.id)
  if (known?.version === given.version && Date.now() - given.at < stillOurs)
    return { table: known, isNew: false }

  const { data: table, error } = await patiently(
    backendClient.rpc('rpc_crear_mesa_virtual', { p_local_id: restaurant.id }),
  )
  if (!table) {
    console.error('[MesaVirtual] Error creando:', error)
    return { table: null, problem: error?.message ?? 'No se recibió la mesa creada' }
  }
  given = { id: table.id, version: table.version, at: Date.now() }
  remember(memory, [given])
  tables.take(table)
  return { table, isNew: true }
}
