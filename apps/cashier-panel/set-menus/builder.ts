/**
 * Putting set menus together at the till: one course at a time, with all its dishes on the screen. The rules and the
 * dialogs are in shared/dining-room/set-menus.
 *
 *   course.ts      the dishes of a course
 *   sending.ts     into the cart, or whole courses straight to the kitchen
 *   unfinished.ts  menus of a table that still lack courses
 */
import { html, nothing } from 'lit-html'
import { offersHalf, openCourses } from '../../../domain/set-menus/index.ts'
import {
  courseTabs,
  formatSwitch,
  leaveMenus,
  menuCount,
  totalSoFar,
} from '../../shared/dining-room/set-menus/controls.ts'
import { openMenu } from '../../shared/dining-room/set-menus/open.ts'
import { type Builder, type Guests, type MenuRun, menuRun } from '../../shared/dining-room/set-menus/run.ts'
import { hasOnlyComplete } from '../../shared/dining-room/set-menus/unfinished.ts'
import { iconButton } from '../../shared/icon.ts'
import { dialogBox } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { cart, linesFor, putMenu, type TableCart } from '../quick-add/cart.ts'
import { page } from '../state.ts'
import { selectedTable } from '../table-at-hand.ts'
import { coursePanel } from './course.ts'
import { cashierDmConfirm } from './sending.ts'

/** Opens the builder on a set menu. With `resume` it goes on with those that the table has begun, and sends at once. */
export async function quickAddMenu(menuId: string, resume = false) {
  if (cart.isOutside) return openMenu(menuBuilder, menuId, outside(cart), false)
  const table = selectedTable()
  if (!table) return
  const guests = {
    table,
    cart: () => linesFor(table.id),
    putInCart: putMenu,
    areAtHand: () => page.tableId === table.id,
    sendAtOnce: resume,
  }
  await openMenu(menuBuilder, menuId, guests, resume)
  const menu = menuRun()?.composition.menu
  if (menu && hasOnlyComplete(menu, guests)) mostrarNotificacion('↻ Batch anterior completo — nuevo menú')
}

const outside = (at: TableCart): Guests => ({
  table: null,
  cart: () => at.lines,
  putInCart: putMenu,
  areAtHand: () => cart === at,
})

const screen = (run: MenuRun) =>
  dialogBox(
    {
      title: run.composition.menu.nombre,
      close: leaveMenus,
      look: 'fixed inset-0 m-0 size-full max-h-none max-w-none bg-base-200 p-0',
    },
    html`<div class="flex size-full flex-col">
      ${header(run)} ${courseTabs(run, 'h-14 px-4 text-base')}
      ${openCourses(run.composition)
        .slice(run.slide, run.slide + 1)
        .map(course => coursePanel(run.composition, course))}
      ${footer(run)}
    </div>`,
  )

const menuBuilder: Builder = { draw: screen, pause: 0 }

const header = ({ composition }: MenuRun) => html`
  <header class="flex items-center gap-4 bg-base-100 py-2 pr-4 pl-2 max-md:flex-wrap max-md:gap-x-2 max-md:gap-y-1">
    ${iconButton('close', 'Cerrar', leaveMenus, 'size-14 text-2xl')}
    <h2 class="line-clamp-2 min-w-0 flex-1 text-xl leading-tight font-bold max-md:basis-2/3">${composition.menu.nombre}</h2>
    ${offersHalf(composition) ? formatSwitch(composition, 'h-12 text-base max-md:px-2 md:min-w-32') : nothing}
    ${menuCount(composition, 'size-14 text-2xl max-md:size-12')}
  </header>`

const footer = ({ composition, sending }: MenuRun) => html`
  <footer class="flex items-center gap-4 border-t border-base-300 bg-base-100 px-4 pt-3 pb-[max(.75rem,env(safe-area-inset-bottom))]">
    ${totalSoFar(composition, 'text-4xl max-md:text-2xl')}
    <button class="btn btn-primary btn-xl max-md:px-4 max-md:text-lg md:min-w-72" ?disabled=${sending} @click=${cashierDmConfirm}>AÑADIR MENÚ</button>
  </footer>`
