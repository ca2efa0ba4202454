/** How many sit at the open table. */
import { changeDiners, dinersAt } from '../../shared/dining-room/diners.ts'
import { askDiners } from '../floor/diners.ts'
import { mostrarNotificacion } from '../notice.ts'
import { selectedTable } from '../table-at-hand.ts'

/**
 * Asks for a new number of diners at the selected table, hands it to changeDiners and shows
 * whether that failed, stopping before any change when there is no table, no answer, a zero or the
 * same number.
 */
export async function editCashierMesaPax() {
  const table = selectedTable()
  if (!table) return
  const before = dinersAt(table)
  const diners = await askDiners(table, 'GUARDAR', before)
  if (!diners || diners === before) return
  const error = await changeDiners(table, diners)
  if (error) mostrarNotificacion(`❌ Error al actualizar comensales: ${error.message}`, 'error')
  else mostrarNotificacion(`✓ Comensales actualizados a ${diners}`, 'success')
}
