/** How many sit at the open table. */
import { changeDiners } from '../../shared/dining-room/diners.ts'
import { unpaidOrdersOf } from '../../shared/dining-room/live.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { askDiners } from '../floor/diners.ts'
import { mostrarNotificacion } from '../notice.ts'
import { selectedTable } from '../table-at-hand.ts'

/** Their latest order may know it where the table does not. */
export const dinersAt = (table: Table) =>
  table.pax || Number(unpaidOrdersOf(table).at(-1)?.datos_cliente.comensales) || 0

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
