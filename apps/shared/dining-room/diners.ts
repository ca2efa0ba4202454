/** How many sit at a table, after it has been opened. */
import { orders, tables, unpaidOrdersOf } from './live.ts'
import type { Table } from './records.ts'

/** The table's orders say it too: the kitchen reads it there. */
export async function changeDiners(table: Table, diners: number) {
  const { error } = await tables.change(table.id, () => ({ pax: diners }))
  if (error) return error
  for (const { id } of unpaidOrdersOf(table))
    orders.change(id, ({ datos_cliente }) => ({ datos_cliente: { ...datos_cliente, comensales: diners } }))
  return null
}
