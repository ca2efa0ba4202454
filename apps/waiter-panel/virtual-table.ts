/** A table made on the fly for guests who are served standing at the bar. */
import { backendClient } from '../shared/backend/index.ts'
import { fetchData } from './data.ts'
import { handleMesaClick, switchSalon } from './floor.ts'
import { page } from './state.ts'
import { patiently } from './toast.ts'

/** The table is being made: a second tap waits for the first. */
let making = false

export async function crearMesaVirtual() {
  if (!page.restaurantId || making) return
  making = true
  const { data: table, error } = await patiently(
    backendClient.rpc('rpc_crear_mesa_virtual', { p_local_id: page.restaurantId }),
  )
  making = false
  if (!table) {
    console.error('[MesaVirtual] Error creando:', error)
    return alert(`Error creando mesa virtual: ${error?.message ?? 'No se recibió la mesa creada'}`)
  }
  await fetchData()
  if (page.screen !== 'floor') return // the waiter has gone on to other guests
  if (table.salon_id) switchSalon(table.salon_id)
  handleMesaClick(table.id)
}
