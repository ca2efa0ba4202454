/** Set menus of a table that still lack courses: told when its order is opened, and continued in the builder. */
import { html, nothing } from 'lit-html'
import {
  findUnfinished,
  menuIdsIn,
  type SetMenu,
  type UnfinishedMenu,
} from '../../../domain/set-menus/index.ts'
import { redraw } from '../../shared/draw.ts'
import { modal } from '../../shared/modal.ts'
import { readUnpaidOrders } from '../checkout/bill.ts'
import { tables, unpaidOrdersOf } from '../live.ts'
import type { Order, Table } from '../records.ts'
import { page } from '../state.ts'
import { handleMenuClick } from './builder.ts'
import { menuWithId } from './menus.ts'

// ---------------------------------------------------------------- looking for them

/** The table's unpaid orders as they are stored; as last loaded when the network is slow or gone. */
async function unpaidOrders(tableId: string): Promise<Pick<Order, 'items' | 'sesion_id'>[]> {
  const patience = new Promise<null>(resolve => setTimeout(resolve, 2000, null))
  const answer = await Promise.race([readUnpaidOrders(tableId), patience])
  return answer?.data ?? unpaidOrdersOf({ id: tableId })
}

const dishesInCart = (tableId: string) =>
  (page.carts.get(tableId)?.lines ?? []).flatMap(line => (line.isMenuHeader ? line.subItems : []))

/** What the menus of this kind at the table still lack. */
export async function unfinishedMenu(menu: SetMenu, { id }: Table) {
  const orders = await unpaidOrders(id)
  return findUnfinished(menu, [...orders.flatMap(order => order.items), ...dishesInCart(id)])
}

/** The set menus of one seating that still lack courses. */
export async function findIncompleteMenus(
  tableId: string,
  seating: string | null,
): Promise<UnfinishedMenu[]> {
  if (!tableId || !seating) return []
  const orders = await unpaidOrders(tableId)
  const lines = [
    ...orders.filter(order => order.sesion_id === seating).flatMap(order => order.items),
    ...dishesInCart(tableId),
  ]
  const menus = await Promise.all(menuIdsIn(lines).map(menuWithId))
  return menus.flatMap(menu => (menu && findUnfinished(menu, lines)) || [])
}

// ---------------------------------------------------------------- "Menús en curso", when the order is opened

export function _waiterShowIncompleteMenusPopup(unfinished: UnfinishedMenu[]) {
  // whoever is busy with something else by now is not interrupted
  if (!unfinished.length || page.menuRun || page.dialog || page.summaryOpen || page.searchOpen) return
  Object.assign(page, { unfinishedMenus: unfinished, dialog: 'unfinished-menus' })
  redraw()
}

function closePopup() {
  page.dialog = null
  redraw()
}

export function _waiterResumeIncompleteMenu(menuId: string) {
  closePopup()
  return handleMenuClick(menuId, true)
}

export function unfinishedMenusDialog() {
  const { unfinishedMenus } = page
  const count = unfinishedMenus.length
  return modal({
    title: 'Menús en curso',
    close: closePopup,
    body: html`
      <p class="pb-3">${count === 1 ? 'Hay un menú pendiente' : `Hay ${count} menús pendientes`}</p>
      <ul class="grid gap-3">${unfinishedMenus.map(unfinishedCard)}</ul>`,
    actions: html`<button class="btn btn-lg btn-block" @click=${closePopup}>Ahora no</button>`,
  })
}

const unfinishedCard = ({ menu, pendingUnits, pendingDetail }: UnfinishedMenu) => html`
  <li class="grid gap-3 rounded-box border-2 border-secondary/40 bg-secondary/5 p-4">
    <div class="leading-tight">
      <h3 class="font-semibold break-words">${menu.nombre}</h3>
      <p class="text-sm">${pendingUnits > 1 ? `${pendingUnits} menús` : '1 menú'} en curso</p>
      <p class="text-sm opacity-70">Faltan ${pendingDetail.map(counted).join(', ')}</p>
    </div>
    <div class="flex flex-wrap gap-2">
      ${pendingDetail.map(({ nombre, count }) => chip(count > 1 ? `${count}× ${nombre}` : nombre))}
    </div>
    <button class="btn btn-primary btn-lg" @click=${() => _waiterResumeIncompleteMenu(menu.id)}>Completar</button>
  </li>`

/** "2 segundos", "1 postre"; a name of several words, as "del mar", stays as it is. */
function counted({ nombre, count }: { nombre: string; count: number }) {
  const name = nombre.toLowerCase()
  return `${count} ${name}${count > 1 && /^\S*[^\ss]$/.test(name) ? 's' : ''}`
}

const chip = (words: string) => html`<span class="badge badge-soft badge-secondary">${words}</span>`

// ---------------------------------------------------------------- go on with them or start others

export interface ResumeQuestion {
  menuName: string
  pendingCourses: string[]
  answer: (choice: 'resume' | 'new' | 'cancel') => void
}

export function askMenuResume(menuName: string, pendingCourses: string[]) {
  return new Promise<'resume' | 'new' | 'cancel'>(resolve => {
    const answer: ResumeQuestion['answer'] = choice => {
      Object.assign(page, { resumeQuestion: null, dialog: null })
      redraw()
      resolve(choice)
    }
    Object.assign(page, { resumeQuestion: { menuName, pendingCourses, answer }, dialog: 'resume-menu' })
    redraw()
  })
}

export function resumeMenuDialog() {
  if (!page.resumeQuestion) return nothing
  const { menuName, pendingCourses, answer } = page.resumeQuestion
  return modal({
    title: 'Menú en curso',
    body: html`
      <p class="font-semibold break-words">${menuName}</p>
      <p class="py-2">Hay pases pendientes de este menú. ¿Qué quieres hacer?</p>
      <div class="flex flex-wrap gap-2">${pendingCourses.map(chip)}</div>`,
    actions: html`<div class="grid w-full gap-2">
      <button class="btn btn-lg" @click=${() => answer('cancel')}>Cancelar</button>
      <button class="btn btn-lg" @click=${() => answer('new')}>Empezar nuevos menús</button>
      <button class="btn btn-primary btn-lg" @click=${() => answer('resume')}>Completar pases pendientes</button>
    </div>`,
  })
}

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
