/** Frees a table by hand, with the warning that what is unpaid is cancelled. */
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { tableLabel } from '../../../domain/tables.ts'
import { confirmDelete } from '../../shared/confirm.ts'
import { formatPrice } from '../../shared/currency.ts'
import { freeTable } from '../../shared/dining-room/free-table.ts'
import { once } from '../../shared/kit/index.ts'
import { mustWait } from '../order/cart.ts'
import { closeViewOf } from '../order/open.ts'
import { page } from '../state.ts'
import { selectedTable } from '../table-at-hand.ts'
import { waiterToast } from '../toast.ts'

/**
 * Runs one attempt at a time under the key 'freeing-table'. It needs a table at hand that is
 * loaded and for which mustWait holds nothing back. freeTable then gets two callbacks: isAgreed
 * puts the question that fits the bill, and refused shows an error for longer. The success toast
 * and the closing of that table's view follow only when freeTable answers with a truthy value.
 */
export const liberarMesaCamarero = () =>
  once('freeing-table', async () => {
    if (!page.tableId) return waiterToast('⚠️ No hay mesa activa.')
    const table = selectedTable()
    if (!table) return waiterToast('⚠️ Mesa no encontrada.')
    if (mustWait(table.id)) return
    const isFree = await freeTable(table, {
      isAgreed: bill => isAgreed(tableLabel(table), bill),
      refused: error => waiterToast(`❌ Error: ${error.message}`, 4000),
    })
    if (!isFree) return
    waiterToast(`✅ Mesa ${tableLabel(table)} liberada`)
    closeViewOf(table.id)
  })

/** Orders are not thrown away by one wrong tap. */
async function isAgreed(number: string, { comandas, pendiente, pagado, saldada }: TableBill) {
  // No orders and pagado 20 frees without a question; with pagado 0 the plain question below is
  // asked.
  if (!comandas.length && pagado > 0) return true
  // Also for orders that are settled: the warning about cancelling is kept for a bill with
  // something left to pay.
  if (!comandas.length || saldada) return confirm(`¿Liberar Mesa ${number}?`)
  return confirmDelete(
    `Mesa ${number} tiene ${comandas.length} comanda(s) sin cobrar por ${formatPrice(pendiente)}.\n\n` +
      '¿Liberar igualmente? Las comandas se cancelarán.',
    '⚠️',
    'Liberar',
  )
}
