/** What a table owes, read afresh: other devices may have sent orders since the last load. */
import { sumMoney } from '../../domain/money.ts'
import { backendClient } from '../shared/backend/index.ts'
import { currency } from '../shared/currency.ts'
import type { Table } from './records.ts'

export interface Bill {
  orderIds: string[]
  /** Still to be paid: parts that guests have paid at the till are taken off. */
  amount: number
}

export async function readBill({ id, sesion_actual_id }: Pick<Table, 'id' | 'sesion_actual_id'>) {
  const [orders, parts] = await Promise.all([
    backendClient
      .from('comandas')
      .select('id, total, items')
      .eq('mesa_id', id)
      .eq('pagado', false)
      .not('estado', 'in', ['cancelada', 'pagada'])
      .order('creado_el'),
    sesion_actual_id
      ? backendClient
          .from('pagos')
          .select('importe')
          .eq('mesa_sesion_id', sesion_actual_id)
          .eq('tipo_pago', 'parcial_por_partes')
          .eq('estado', 'confirmado')
          .is('comanda_id', null)
      : { data: [], error: null },
  ])
  const error = orders.error ?? parts.error
  if (!orders.data || !parts.data) return { bill: null, error }
  // the empty order of a table just opened is no bill
  const owed = orders.data.filter(order => order.items.length || order.total)
  const amounts = [...owed.map(order => order.total), ...parts.data.map(part => -part.importe)]
  const bill: Bill = { orderIds: owed.map(order => order.id), amount: sumMoney(amounts, currency().decimals) }
  return { bill, error: null }
}
