/** How many sit at a table, after it has been opened. */
import { stepOn } from '../take-step.ts'
import { orders, tables, unpaidOrdersOf } from './live.ts'
import type { Table } from './records.ts'

/** How many sit at a table, 0 when nobody has said. Their latest order may know it where the table does not. */
export const dinersAt = (table: Table) =>
  table.pax || Number(unpaidOrdersOf(table).at(-1)?.datos_cliente.comensales) || 0

/** The table's orders say it too: the kitchen reads it there. Others may sit at it since the person was asked. */
export async function changeDiners(table: Table, diners: number) {
  const { error, done } = await tables.change(table.id, ({ sesion_actual_id }) =>
    sesion_actual_id === table.sesion_actual_id ? { pax: diners } : null,
  )
  if (error) return error
  if (!done) return { message: 'los clientes ya no están en la mesa' }
  const ids = unpaidOrdersOf(table).map(({ id }) => id)
  if (ids.length) void stepOn(orders, ids, { que: 'comensales', comensales: diners })
  return null
}
