/** Frees a table by hand, with the warning that what is unpaid is cancelled. */
import { tableLabel } from '../../../domain/tables.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { confirmDelete } from '../../shared/confirm.ts'
import { formatPrice } from '../../shared/currency.ts'
import { fetchData } from '../../shared/dining-room/data.ts'
import { tables } from '../../shared/dining-room/live.ts'
import type { Order, Table } from '../../shared/dining-room/records.ts'
import { tellOthers } from '../../shared/dining-room/sync.ts'
import { once } from '../../shared/kit/index.ts'
import { patiently } from '../../shared/toast.ts'
import { isToBePaid, readUnpaidOrders } from '../checkout/bill.ts'
import { mustWait } from '../order/cart.ts'
import { closeViewOf } from '../order/open.ts'
import { page } from '../state.ts'
import { selectedTable } from '../table-at-hand.ts'
import { waiterToast } from '../toast.ts'

export const liberarMesaCamarero = () =>
  once('freeing-table', async () => {
    if (!page.tableId) return waiterToast('⚠️ No hay mesa activa.')
    const table = selectedTable()
    if (!table) return waiterToast('⚠️ Mesa no encontrada.')
    if (!mustWait(table.id)) await free(table)
  })

async function free(table: Table): Promise<void> {
  const { data: orders, error: unread } = await patiently(readUnpaidOrders(table.id))
  // without this answer nobody could be warned
  if (unread) return waiterToast(`❌ Error: ${unread.message}`)
  const unpaid = orders.filter(isToBePaid)
  if (!(await isAgreed(tableLabel(table), unpaid))) return
  const { error } = await patiently(
    backendClient.rpc('rpc_liberar_mesa', {
      p_mesa_id: table.id,
      p_modo: 'cancelar',
      p_comandas: unpaid.map(({ id }) => id),
      p_sesion_id: table.sesion_actual_id,
    }),
  )
  if (error) {
    waiterToast(`❌ Error: ${error.message}`, 4000)
    return (await hasOthers(table.id, unpaid)) ? free(tables.get(table.id) ?? table) : undefined
  }
  tellOthers('force_sync', { mesa_id: table.id, source: 'liberar_mesa' })
  waiterToast(`✅ Mesa ${tableLabel(table)} liberada`)
  closeViewOf(table.id)
  fetchData()
}

/** An order that came in while the question was open is not cancelled by its answer: the question is asked anew. */
async function hasOthers(tableId: string, asked: { id: string }[]) {
  const { data } = await readUnpaidOrders(tableId)
  return !!data?.some(order => isToBePaid(order) && !asked.some(({ id }) => id === order.id))
}

/** What has been ordered is not thrown away by one wrong tap. */
async function isAgreed(number: string, unpaid: Pick<Order, 'total'>[]) {
  if (!unpaid.length) return confirm(`¿Liberar Mesa ${number}?`)
  const owed = unpaid.reduce((sum, order) => sum + order.total, 0)
  return confirmDelete(
    `Mesa ${number} tiene ${unpaid.length} comanda(s) sin cobrar por ${formatPrice(owed)}.\n\n` +
      '¿Liberar igualmente? Las comandas se cancelarán.',
    '⚠️',
    'Liberar',
  )
}
