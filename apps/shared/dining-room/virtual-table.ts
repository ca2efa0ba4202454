/** A table made on the fly for guests who are served standing at the bar. */
import { backendClient } from '../backend/index.ts'
import { patiently } from '../toast.ts'
import { tables } from './live.ts'
import { restaurant } from './restaurant.ts'

/** The table that this device was given last. Nobody else gets it for ten minutes. */
let given = { id: '', at: 0 }
const stillOurs = 5 * 60_000

/** A table that was left without being opened is given again: no number is used up. */
export async function takeVirtualTable() {
  const known = tables.get(given.id)
  if (known?.estado === 'libre' && Date.now() - given.at < stillOurs) return { table: known, isNew: false }

  const { data: table, error } = await patiently(
    backendClient.rpc('rpc_crear_mesa_virtual', { p_local_id: restaurant.id }),
  )
  if (!table) {
    console.error('[MesaVirtual] Error creando:', error)
    return { table: null, problem: error?.message ?? 'No se recibió la mesa creada' }
  }
  given = { id: table.id, at: Date.now() }
  tables.take(table)
  return { table, isNew: true }
}
