/** Set menus of a table that still lack courses. */
import { html } from 'lit-html'
import {
  findUnfinished,
  menuIdsIn,
  type SetMenu,
  type UnfinishedMenu,
} from '../../../domain/set-menus/index.ts'
import { tables, unpaidOrdersOf } from '../../shared/dining-room/live.ts'
import type { Order, Table } from '../../shared/dining-room/records.ts'
import { openDialog } from '../../shared/kit/index.ts'
import { page } from '../state.ts'
import { menuWithId } from './menus.ts'

// ---------------------------------------------------------------- looking for them

/** What has been sent and what waits in the cart. */
const dishesAt = (tableId: string, isMeant = (_order: Order) => true) => [
  ...unpaidOrdersOf({ id: tableId })
    .filter(isMeant)
    .flatMap(order => order.items),
  ...(page.carts.get(tableId)?.lines ?? []).flatMap(line => (line.isMenuHeader ? line.subItems : [])),
]

/** What the menus of this kind at the table still lack. */
export const unfinishedMenu = (menu: SetMenu, { id }: Table) => findUnfinished(menu, dishesAt(id))

/** The set menus of one seating that still lack courses. */
export async function findIncompleteMenus(
  tableId: string,
  seating: string | null,
): Promise<UnfinishedMenu[]> {
  if (!seating) return []
  const lines = dishesAt(tableId, order => order.sesion_id === seating)
  const menus = await Promise.all(menuIdsIn(lines).map(menuWithId))
  return menus.flatMap(menu => (menu && findUnfinished(menu, lines)) || [])
}

// ---------------------------------------------------------------- go on with them or start others

/** Only its buttons close the question. */
export async function askMenuResume(menuName: string, pendingCourses: string[]) {
  const answer = await openDialog<'resume' | 'new' | 'cancel'>(close => ({
    title: 'Menú en curso',
    body: html`
      <p class="font-semibold break-words">${menuName}</p>
      <p class="py-2">Hay pases pendientes de este menú. ¿Qué quieres hacer?</p>
      <div class="flex flex-wrap gap-2">${pendingCourses.map(chip)}</div>`,
    actions: html`<div class="grid w-full gap-2">
      <button class="btn btn-lg" @click=${() => close('cancel')}>Cancelar</button>
      <button class="btn btn-lg" @click=${() => close('new')}>Empezar nuevos menús</button>
      <button class="btn btn-primary btn-lg" @click=${() => close('resume')}>Completar pases pendientes</button>
    </div>`,
  }))
  return answer ?? 'cancel'
}

export const chip = (words: string) => html`<span class="badge badge-soft badge-secondary">${words}</span>`

// ---------------------------------------------------------------- for the console

/** Shows what the search finds for a table: the one at hand, when none is named. */
export async function _debugVerifactuIncompleteMenusWaiter(tableId = page.tableId, seating?: string) {
  if (!tableId) return console.warn('[Debug waiter] Sin mesa seleccionada. Pasa un UUID explícito.')
  const found = await findIncompleteMenus(tableId, seating ?? tables.get(tableId)?.sesion_actual_id ?? null)
  console.table(
    found.map(({ menu, pendingDetail, totalBatches, sentCount, totalCount, pendingUnits }) => ({
      ...{ menu: menu.nombre, totalBatches, sentCount, totalCount, pendingUnits },
      pendingDetail: JSON.stringify(pendingDetail),
    })),
  )
  console.log('Detalle completo:', found)
  return found
}
