/** Tells which set menus of a table still lack courses. */
import type { UnfinishedMenu } from '../../../domain/set-menus/index.ts'
import { tables } from '../../shared/dining-room/live.ts'
import { chooseUnfinished } from '../../shared/dining-room/set-menus/in-progress.ts'
import { findIncompleteMenus, printUnfinished } from '../../shared/dining-room/set-menus/unfinished.ts'
import { topDialog } from '../../shared/kit/index.ts'
import { page } from '../state.ts'
import { handleMenuClick } from './builder.ts'

export const unfinishedMenusAt = (tableId: string, seating: string | null) =>
  findIncompleteMenus(tableId, seating, page.carts.get(tableId)?.lines ?? [])

export async function _waiterShowIncompleteMenusPopup(unfinished: UnfinishedMenu[]) {
  // whoever is busy with something else by now is not interrupted
  if (!unfinished.length || topDialog()) return
  const chosen = await chooseUnfinished(unfinished)
  if (chosen) _waiterResumeIncompleteMenu(chosen)
}

export const _waiterResumeIncompleteMenu = (menuId: string) => handleMenuClick(menuId, true)

/** For the console: shows what the search finds for a table, the one at hand when none is named. */
export async function _debugVerifactuIncompleteMenusWaiter(tableId = page.tableId, seating?: string) {
  if (!tableId) return console.warn('[Debug waiter] Sin mesa seleccionada. Pasa un UUID explícito.')
  return printUnfinished(
    await unfinishedMenusAt(tableId, seating ?? tables.get(tableId)?.sesion_actual_id ?? null),
  )
}
