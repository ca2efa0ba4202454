/** How many sit at the open table. */
import { tableLabel } from '../../../domain/tables.ts'
import { changeDiners } from '../../shared/dining-room/diners.ts'
import { unpaidOrdersOf } from '../../shared/dining-room/live.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { _cashierAskPax } from '../floor/diners.ts'
import { mostrarNotificacion } from '../notice.ts'
import { selectedTable } from '../table-at-hand.ts'

/** Their latest order may know it where the table does not. */
export const dinersAt = (table: Table) =>
  table.pax || Number(unpaidOrdersOf(table).at(-1)?.datos_cliente.comensales) || 0

export async function editCashierMesaPax() {
  const table = selectedTable()
  if (!table) return
  const before = dinersAt(table)
  const diners = await _cashierAskPax({
    titulo: `Mesa ${tableLabel(table)}`,
    salon: restaurant.rooms.find(({ id }) => id === table.salon_id)?.nombre,
    label: 'GUARDAR',
    initial: before || undefined,
  })
  if (!diners || diners === before) return
  const error = await changeDiners(table, diners)
  if (error) mostrarNotificacion(`❌ Error al actualizar comensales: ${error.message}`, 'error')
  else mostrarNotificacion(`✓ Comensales actualizados a ${diners}`, 'success')
}
