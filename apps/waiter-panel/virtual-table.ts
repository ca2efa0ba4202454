/** A table made on the fly for guests who are served standing at the bar. */
import { backendClient } from '../shared/backend/index.ts'
import { fetchData } from './data.ts'
import { handleMesaClick, switchSalon } from './floor.ts'
import { once } from './once.ts'
import { page } from './state.ts'
import { patiently } from './toast.ts'

export const crearMesaVirtual = () => once('virtual-table', make)

async function make() {
  if (!page.restaurantId) return
  const { data: table, error } = await patiently(
    backendClient.rpc('rpc_crear_mesa_virtual', { p_local_id: page.restaurantId }),
  )
  if (!table) {
    console.error('[MesaVirtual] Error creando:', error)
    return alert(`Error creando mesa virtual: ${error?.message ?? 'No se recibió la mesa creada'}`)
  }
  await fetchData()
  if (page.screen !== 'floor') return // the waiter has gone on to other guests
  if (table.salon_id) switchSalon(table.salon_id)
  handleMesaClick(table.id)
}
