/** Opens the order of a table and leaves it again. */
import { tableLabel } from '../../../domain/tables.ts'
import { fetchData } from '../../shared/dining-room/data.ts'
import { tables } from '../../shared/dining-room/live.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { categoryOf } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { closeDialogs } from '../../shared/kit/index.ts'
import { showFloor } from '../floor/rooms.ts'
import { _waiterShowIncompleteMenusPopup, unfinishedMenusAt } from '../set-menus/unfinished.ts'
import { page } from '../state.ts'
import { selectedTable } from '../table-at-hand.ts'
import { waiterToast } from '../toast.ts'
import { takeUpCart } from './cart.ts'
import { followGuests } from './follow-guests.ts'
import { beginMenu } from './menu-tree.ts'

export async function openComanderoView(tableId: string) {
  page.tableId = tableId
  if (!selectedTable()) {
    console.error('Mesa no encontrada para abrir comandero:', tableId)
    await fetchData()
  }
  const table = selectedTable()
  if (!table) return
  takeUpCart(table)
  Object.assign(page, { screen: 'order', course: 1 })
  if (!categoryOf(page.categoryId)) beginMenu()
  redraw()
  requestAnimationFrame(() => document.getElementById('product-grid')?.scrollTo(0, 0))
  const unfinished = await unfinishedMenusAt(tableId, table.sesion_actual_id)
  if (isOpenAt(tableId)) _waiterShowIncompleteMenusPopup(unfinished)
}

const isOpenAt = (tableId: string) => page.screen === 'order' && page.tableId === tableId

export function closeComanderoView() {
  closeDialogs()
  showFloor()
  followGuests()
}

/** After an answer that took its time: the waiter may have gone on to another table. */
export function closeViewOf(tableId: string) {
  if (isOpenAt(tableId)) closeComanderoView()
}

/** A colleague has charged, moved or freed the guests whose order is open here. */
export function tellGuestsHaveLeft(before?: Table, now?: Table) {
  const seating = before?.sesion_actual_id
  if (!seating || !now || now.sesion_actual_id === seating || !isOpenAt(now.id)) return
  // whoever did it on this handset has left the table by then
  setTimeout(() => {
    if (isOpenAt(now.id) && tables.get(now.id)?.sesion_actual_id !== seating)
      waiterToast(`Los clientes ya no están en la mesa ${tableLabel(now)}`, 4000)
  }, 1000)
}
