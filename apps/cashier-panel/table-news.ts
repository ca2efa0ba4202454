/** Messages from other devices about the open table. */
import { tableLabel } from '../../domain/tables.ts'
import { formatPrice } from '../shared/currency.ts'
import { joinTable, type TableMessages } from '../shared/dining-room/sync.ts'
import { mostrarNotificacion } from './notice.ts'
import { page } from './state.ts'
import { forgetLocks, hearLock, tellPicked } from './table/locked-lines.ts'
import { selectedTable } from './table-at-hand.ts'

/**
 * The table joined last, or null when no panel was open at that time.
 */
let followed: string | null = null

/** Listens to the table whose panel is open, whoever has opened it. */
export function followOpenTable() {
  // Makes repeated calls harmless: while the same table stays open, its locks are not forgotten
  // and it is not joined again.
  if (page.tableId === followed) return
  followed = page.tableId
  tellPicked([])
  forgetLocks()
  // `followed` is null once the panel has been closed, and joinTable is called with that as well.
  joinTable(followed, {
    item_locked: hearLock,
    sync_table_status: tellStatus,
    table_settled: () => mostrarNotificacion('💸 Cuenta saldada por completo.', 'success'),
  })
}

/**
 * Only tells the cashier; it changes no bill or order. A message that is not about a new order and
 * has an amount of 0 shows nothing.
 */
function tellStatus({ payment_data: { type, amount } }: TableMessages['sync_table_status']) {
  const table = selectedTable()
  if (type === 'new_order' && table)
    mostrarNotificacion(`🍽️ Nuevo pedido recibido en Mesa ${tableLabel(table)}`)
  else if (amount > 0)
    mostrarNotificacion(`💰 Pago de ${formatPrice(amount)} confirmado en tiempo real.`, 'success')
}
