/** Frees a table by hand, with the warning that what is unpaid is cancelled. */
import { backendClient } from '../shared/backend/index.ts'
import { formatPrice } from '../shared/currency.ts'
import { isToBePaid, readUnpaidOrders } from './bill.ts'
import { mustWait } from './cart.ts'
import { tellCashiers } from './cashiers.ts'
import { fetchData } from './data.ts'
import { once } from './once.ts'
import { closeViewOf } from './order-view.ts'
import { page, selectedTable } from './state.ts'
import { tableLabel } from './tiles.ts'
import { patiently, waiterToast } from './toast.ts'

/**
 * Reads the table's unpaid orders, puts their number and sum into one question, and calls
 * rpc_liberar_mesa with the mode 'cancelar' only after a yes. A failed read or call ends in a
 * toast and leaves the view open. On success the cashiers are told, the view of the table is
 * closed and the data is loaded afresh. once keeps a second tap from starting it again meanwhile.
 */
export const liberarMesaCamarero = () => once('freeing', free)

async function free() {
  if (!page.tableId) return waiterToast('⚠️ No hay mesa activa.')
  const table = selectedTable()
  if (!table) return waiterToast('⚠️ Mesa no encontrada.')
  if (mustWait(table.id)) return
  const number = tableLabel(table)
  const { data: orders, error: unread } = await patiently(readUnpaidOrders(table.id))
  // without this answer nobody could be warned
  if (unread) return waiterToast(`❌ Error: ${unread.message}`)
  const unpaid = orders.filter(isToBePaid)
  // Orders of 12.50 and 8 make 20.50. The sum starts at 0, so an empty list is no special case.
  const owed = unpaid.reduce((sum, order) => sum + order.total, 0)
  // The number of orders decides, not the sum: one order with a total of 0 still brings the
  // warning.
  const question = unpaid.length
    ? `⚠️ Mesa ${number} tiene ${unpaid.length} comanda(s) sin cobrar por ${formatPrice(owed)}.\n\n` +
      '¿Liberar igualmente? Las comandas se cancelarán.'
    : `¿Liberar Mesa ${number}?`
  if (!confirm(question)) return
  const { error } = await patiently(
    backendClient.rpc('rpc_liberar_mesa', { p_mesa_id: table.id, p_modo: 'cancelar' }),
  )
  if (error) return waiterToast(`❌ Error: ${error.message}`)
  tellCashiers('force_sync', { mesa_id: table.id, source: 'liberar_mesa' })
  waiterToast(`✅ Mesa ${number} liberada`)
  closeViewOf(table.id)
  fetchData()
}
