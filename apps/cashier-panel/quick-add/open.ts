/** Opens the quick add: products for the table at hand. */
import { tableLabel } from '../../../domain/tables.ts'
import { tables } from '../../shared/dining-room/live.ts'
import { once } from '../../shared/kit/index.ts'
import { selectedTable } from '../table-at-hand.ts'
import { cart, startCart } from './cart.ts'
import { _resolveMesaPaxForInsert } from './diners.ts'
import { openPicker } from './picker.ts'
import { confirmQuickAdd } from './send.ts'

export const openQuickAddMenu = () => once('opening-quick-add', open)

async function open() {
  const table = selectedTable()
  const diners = table && (await _resolveMesaPaxForInsert(table))
  // Ends here without a number, or when another table was selected while the question was open.
  if (!diners || selectedTable()?.id !== table.id) return
  // Replaces `cart`, so the diners must be set after it, or they would land in the previous cart.
  startCart(table)
  cart.diners = diners
  // a free table gets its guests with the first order
  if (!table.pax && table.estado !== 'libre') storeDiners(table.id, diners)
  openPicker({
    title: 'Añadir Productos',
    whom: () => `Mesa ${tableLabel(tables.get(table.id) ?? table)} · ${cart.diners} pax`,
    confirm: confirmQuickAdd,
  })
}

async function storeDiners(tableId: string, pax: number) {
  // Looks at the table again at the moment of the change, so that a number entered meanwhile is
  // not overwritten.
  const { error } = await tables.change(tableId, table => (table.pax ? null : { pax }))
  if (error) console.error('[openQuickAddMenu] pax update:', error.message)
}
