/** What is not sent yet follows guests whom a colleague has moved, also while this handset was out of reach. */

import { tableLabel } from '../../../domain/tables.ts'
import type { Cart } from '../../shared/dining-room/cart.ts'
import { tables, unpaidOrdersOf } from '../../shared/dining-room/live.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { tableOfGuests } from '../../shared/dining-room/store-cart.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { page } from '../state.ts'
import { waiterToast } from '../toast.ts'
import { cartAt } from './cart.ts'
import { settleCarts } from './settle.ts'

export const followGuests = oneAtATime(async () => {
  for (const tableId of page.carts.keys()) rememberGuests(tableId)
  if (!moves().length) return
  // two carts become one order: what has been stored of either is taken out first
  await settleCarts()
  const moved = moves()
  for (const { before } of moved) cartAt(before)
  if (moved.length) waiterToast(moved.map(inWords).join('. '), 5000)
})

const moves = () =>
  [...page.carts.keys()].flatMap(tableId => {
    const [before, now] = [tables.get(tableId), newTableOf(tableId)]
    return before && now ? { before, now } : []
  })

/** A table that was just opened gets its order a moment later. */
function rememberGuests(tableId: string) {
  const [cart, table] = [page.carts.get(tableId), tables.get(tableId)]
  if (cart && table && isFor(table, cart)) cart.order ??= unpaidOrdersOf(table)[0]?.id
}

const isFor = ({ sesion_actual_id }: Table, { seating }: Cart) =>
  (seating ?? sesion_actual_id) === sesion_actual_id

/** Nothing changes under the waiter's hands, nor while it is being sent. */
function newTableOf(tableId: string) {
  const [cart, table] = [page.carts.get(tableId), tables.get(tableId)]
  if (!cart?.lines.length || !table || isFor(table, cart)) return
  const now = tableOfGuests(cart)
  const isBusy = (id: string) =>
    page.carts.get(id)?.sending || (page.screen === 'order' && page.tableId === id)
  return now && !isBusy(tableId) && !isBusy(now.id) ? now : undefined
}

const inWords = ({ before, now }: { before: Table; now: Table }) =>
  `Los clientes de la mesa ${tableLabel(before)} están en la ${tableLabel(now)}, con su pedido sin enviar`
