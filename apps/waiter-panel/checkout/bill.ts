/** What a table owes, read afresh: other devices may have sent orders since the last load. */
import { backendClient } from '../../shared/backend/index.ts'

export interface Bill {
  /** The guests whose bill it is. */
  seating: string | null
  orderIds: string[]
  /** Due now: the table's discount and parts that guests have paid at the till are taken off. */
  amount: number
}

/** The table's unpaid orders as they are stored now, in the order in which they were sent. */
export const readUnpaidOrders = (tableId: string) =>
  backendClient
    .from('comandas')
    .select('id, sesion_id, total, items')
    .eq('mesa_id', tableId)
    .eq('pagado', false)
    .not('estado', 'in', ['cancelada', 'pagada'])
    .order('creado_el')

export async function readBill(tableId: string) {
  const { data, error } = await backendClient.rpc('rpc_cuenta_mesa', { p_mesa_id: tableId })
  if (!data) return { bill: null, error }
  const orderIds = data.comandas.map(order => order.id)
  return { bill: { seating: data.sesion_id, orderIds, amount: data.pendiente } satisfies Bill, error: null }
}
