/** "Menús en curso": tells which set menus of a table still lack courses, when its panel is opened. */
import { html } from 'lit-html'
import { groupBy } from '../../../domain/group-by.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import type { UnfinishedMenu } from '../../../domain/set-menus/index.ts'
import { tables, unpaidOrdersOf } from '../../shared/dining-room/live.ts'
import { chooseUnfinished } from '../../shared/dining-room/set-menus/in-progress.ts'
import { findIncompleteMenus, printUnfinished } from '../../shared/dining-room/set-menus/unfinished.ts'
import { icon } from '../../shared/icon.ts'
import { topDialog } from '../../shared/kit/index.ts'
import { linesFor } from '../quick-add/cart.ts'
import { page } from '../state.ts'
import { quickAddMenu } from './builder.ts'

/** For whoever has just opened the panel of a table. */
export async function tellUnfinishedMenus(tableId: string) {
  const unfinished = await unfinishedMenusAt(tableId)
  // whoever is busy with something else by now is not interrupted
  if (unfinished.length && page.tableId === tableId && !topDialog())
    await _cashierShowIncompleteMenusPopup(unfinished)
}

const seatingAt = (tableId: string) => tables.get(tableId)?.sesion_actual_id ?? null

const unfinishedMenusAt = (tableId: string, seating = seatingAt(tableId)) =>
  findIncompleteMenus(tableId, seating, linesFor(tableId))

export async function _cashierShowIncompleteMenusPopup(unfinished: UnfinishedMenu[]) {
  if (!unfinished.length) return
  const chosen = await chooseUnfinished(unfinished, detailOf)
  if (chosen) _cashierResumeIncompleteMenu(chosen)
}

/** Dishes that complete a set menu are sent at once. */
export const _cashierResumeIncompleteMenu = (menuId: string) => quickAddMenu(menuId, true)

/** For the console: shows what the search finds for a table, the open one when none is named. */
export async function _debugVerifactuIncompleteMenus(tableId = page.tableId, seating?: string) {
  if (!tableId) return console.warn('[Debug] No hay mesa seleccionada. Pasa el id de una mesa.')
  return printUnfinished(await unfinishedMenusAt(tableId, seating))
}

// ---------------------------------------------------------------- how a menu was found

const detailOf = ({ menu, totalBatches, sentCount, totalCount, pendingDetail }: UnfinishedMenu) => {
  const found = { totalBatches, sentCount, totalCount, pendingDetail, debug: dishesBehind(menu.id) }
  return html`<details>
    <summary class="btn btn-circle btn-ghost" title="Ver detalle de detección" aria-label="Ver detalle de detección">
      ${icon('info')}
    </summary>
    <pre class="max-h-60 overflow-y-auto rounded-field bg-base-200 p-3 text-xs break-all whitespace-pre-wrap" tabindex="0">${JSON.stringify(found, null, 2)}</pre>
  </details>`
}

/** The lines of the open table that belong to menus of this kind: which menu has which courses, and where they are. */
function dishesBehind(menuId: string) {
  const { tableId } = page
  if (!tableId) return null
  const sent = unpaidOrdersOf({ id: tableId }).flatMap(order => order.items)
  const picked = linesFor(tableId).flatMap(line => (line.isMenuHeader ? line.subItems : []))
  const [bd, cart] = [sent, picked].map(lines => lines.filter(line => line.menu_id === menuId))
  return {
    batches: [...new Set([...bd, ...cart].map(batchOf))],
    parentsByPase: together([...bd, ...cart], line => line.nombre_pase, batchOf),
    bd: together(bd, batchOf, line => line.menu_pase_id),
    cart: together(cart, batchOf, line => line.menu_pase_id),
  }
}

const batchOf = (line: OrderLine) => line.parent_menu_id || '_legacy'

type Fact = (line: OrderLine) => string | null | undefined

const together = (lines: OrderLine[], by: Fact, what: Fact) =>
  Object.fromEntries([...groupBy(lines, by)].map(([key, own]) => [key, [...new Set(own.map(what))]]))
