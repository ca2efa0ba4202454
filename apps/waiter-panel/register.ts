/** Whether the cash register is open: no orders are taken while it is closed. */
import { backendClient } from '../shared/backend/index.ts'
import { restaurant } from '../shared/dining-room/restaurant.ts'

/** When the register cannot be asked, the waiter goes on working. */
export async function _waiterCheckCajaAbierta() {
  if (!restaurant.id) return false
  const { data, error } = await backendClient
    .from('apertura_caja')
    .select('id')
    .eq('local_id', restaurant.id)
    .eq('activa', true)
    .limit(1)
  if (error) console.error('[Waiter] Error comprobando caja:', error)
  if (error || data.length) return true
  alert(
    '🔒 LA CAJA ESTÁ CERRADA\n\n' +
      'No se pueden tomar comandas hasta que el cajero abra la caja del día.\n\n' +
      'Avisa al cajero para que realice la apertura.',
  )
  return false
}
