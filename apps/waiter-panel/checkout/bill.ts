/** What a table owes, read afresh: other devices may have sent orders since the last load. */
import { sumMoney } from '../../../domain/money.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { currency } from '../../shared/currency.ts'
import type { Order, Table } from '../records.ts'

export interface Bill {
  /** The guests whose bill it is. */
  seating: string | null
  orderIds: string[]
  /** Still to be paid: parts that guests have paid at the till are taken off. */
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

/** The empty order of a table just opened is no bill. */
export const isToBePaid = ({ items, total }: Pick<Order, 'items' | 'total'>) =>
  items.length > 0 || total !== 0

export async function readBill({ id, sesion_actual_id }: Pick<Table, 'id' | 'sesion_actual_id'>) {
  const orders = await readUnpaidOrders(id)
  if (!orders.data) return { bill: null, error: orders.error }
  const owed = orders.data.filter(isToBePaid)
  // the guests may have changed since the page was loaded
  const seating = owed[0]?.sesion_id ?? sesion_actual_id
  const parts = seating && owed.length ? await readPaidParts(seating) : { data: [] }
  if (!parts.data) return { bill: null, error: parts.error }
  const amounts = [...owed.map(order => order.total), ...parts.data.map(part => -part.importe)]
  // a discount may be worth more than what was ordered
  const amount = Math.max(0, sumMoney(amounts, currency().decimals))
  return { bill: { seating, orderIds: owed.map(order => order.id), amount } satisfies Bill, error: null }
}

const readPaidParts = (seating: string) =>
  backendClient
    .from('pagos')
    .select('importe')
    .eq('mesa_sesion_id', seating)
    .eq('tipo_pago', 'parcial_por_partes')
    .eq('estado', 'confirmado')
    .is('comanda_id', null)
