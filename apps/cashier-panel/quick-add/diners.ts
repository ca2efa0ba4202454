/** How many sit at a table for which something is ordered. */
import { unpaidOrdersOf } from '../../shared/dining-room/live.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { isVirtual } from '../../shared/dining-room/restaurant.ts'
import { askDiners } from '../floor/diners.ts'

/**
 * The table's own number, else that of its oldest order, else what the cashier answers; null when the question is left. Who stands at
 * the bar is mostly alone.
 */
export async function _resolveMesaPaxForInsert(table: Table, mayAsk = true): Promise<number | null> {
  const known = table.pax || unpaidOrdersOf(table)[0]?.datos_cliente.comensales
  if (known) return known
  return mayAsk ? askDiners(table, 'ABRIR MESA', isVirtual(table) ? 1 : undefined) : 1
}
