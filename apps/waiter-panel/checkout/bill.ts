/** The bill of a table, read afresh: other devices may have sent orders since the last load. */
import { inWords } from '../../../domain/orders/named-dishes.ts'
import { leftBehind } from '../../../domain/orders/still-to-come.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { backendClient } from '../../shared/backend/index.ts'

export interface Bill {
  /** The guests whose bill it is. */
  seating: string | null
  orderIds: string[]
  /** Due now: the table's discount and parts that guests have paid at the till are taken off. */
  amount: number
  /** Dishes that its guests would leave behind, in words: one a line. */
  left: string
  /** The member of the club who earns with it. */
  member: TableBill['socio']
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
  const { sesion_id, comandas, pendiente, socio, por_llegar } = data
  const bill: Bill = {
    seating: sesion_id,
    orderIds: comandas.map(order => order.id),
    amount: pendiente,
    // for desserts there is a question of its own
    left: leftBehind({ por_llegar: por_llegar.filter(({ que }) => que !== 'postre') })
      .map(inWords)
      .join('\n'),
    member: socio,
  }
  return { bill, error: null }
}
