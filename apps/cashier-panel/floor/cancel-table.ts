/** Cancels all that a table has not paid, and tells the kitchen's screens at once what not to cook. */
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import type { Answer } from '../../shared/backend/rows.ts'
import { fetchData } from '../../shared/dining-room/data.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { tellOthers } from '../../shared/dining-room/sync.ts'
import { patiently } from '../../shared/toast.ts'

export async function cancelTable(table: Table, bill: TableBill) {
  const { data: cancelled, error } = await patiently(cancelOrders(table, bill))
  if (error) return error
  const { id, items } = cancelled ?? { id: `cancel-${Date.now()}`, items: [] }
  tellKitchen({ local_id: restaurant.id, mesa_num: table.numero_mesa ?? '', comanda_id: id, items })
  tellOthers('force_sync', { mesa_id: table.id, source: 'cancelar_comanda' })
  fetchData()
  return null
}

type Cancelled = Rows['comandas'] | null

/** Gives the order that now holds all that was cancelled; none when nothing had been ordered. */
async function cancelOrders(table: Table, bill: TableBill): Promise<Answer<Cancelled>> {
  const orders = bill.comandas.map(({ id }) => id)
  const answer = await backendClient.rpc('rpc_cancelar_mesa', {
    p_mesa_id: table.id,
    p_sesion_id: table.sesion_actual_id,
    p_comandas: orders,
  })
  if (!answer.error?.inDoubt) return answer
  // it may be done all the same, and the kitchen still has to hear of it
  await new Promise(resolve => setTimeout(resolve, 2000))
  const first = await backendClient.from('comandas').select().in('id', orders.slice(0, 1)).maybeSingle()
  return first.data?.estado === 'cancelada' ? first : cancelOrders(table, bill)
}

let kitchen: ReturnType<typeof backendClient.channel> | undefined

function tellKitchen(cancellation: object) {
  kitchen ??= backendClient.channel(`kds-cancel-broadcast-${restaurant.id}`).join()
  kitchen.send('comanda-cancelada', cancellation)
}
