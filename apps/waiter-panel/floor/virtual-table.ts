/** A table made on the fly for guests who are served standing at the bar. */

import { backendClient } from '../../shared/backend/index.ts'
import { tables } from '../../shared/dining-room/live.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { once } from '../../shared/kit/index.ts'
import { patiently } from '../../shared/toast.ts'
import { _waiterCheckCajaAbierta } from '../register.ts'
import { page } from '../state.ts'
import { askDiners } from './diners.ts'

export const crearMesaVirtual = () => once('virtual-table', make)

/** The table that this waiter was given last. Nobody else gets it for ten minutes. */
let given = { id: '', at: 0 }
const stillOurs = 5 * 60_000

async function make() {
  if (!restaurant.id || !(await patiently(_waiterCheckCajaAbierta()))) return
  // whoever went back without opening it gets it again: no number is used up
  const known = tables.get(given.id)
  if (known?.estado === 'libre' && Date.now() - given.at < stillOurs) return askDiners(known)

  const { data: table, error } = await patiently(
    backendClient.rpc('rpc_crear_mesa_virtual', { p_local_id: restaurant.id }),
  )
  if (!table) {
    console.error('[MesaVirtual] Error creando:', error)
    return alert(`Error creando mesa virtual: ${error?.message ?? 'No se recibió la mesa creada'}`)
  }
  given = { id: table.id, at: Date.now() }
  tables.take(table)
  // the waiter may have gone on to other guests
  if (page.screen === 'floor') askDiners(table)
}
