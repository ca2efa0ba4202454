/**
 * Putting set menus together on a handset: how many, whole or half, and the dishes of each course. The rules and the
 * dialogs are in shared/dining-room/set-menus.
 *
 *   courses.ts        the courses side by side; course.ts draws one of them
 *   sending.ts        into the cart, or a course straight to the kitchen
 *   later-dessert.ts  the dessert that a guest chooses at the end; whose-dessert.ts says of which menu
 *   unfinished.ts     menus of the table that still lack courses
 */
import { html, nothing } from 'lit-html'
import { type MenuHeader, offersHalf } from '../../../domain/set-menus/index.ts'
import { putMenu } from '../../shared/dining-room/cart-lines.ts'
import {
  courseTabs,
  formatSwitch,
  leaveMenus,
  menuCount,
  totalSoFar,
} from '../../shared/dining-room/set-menus/controls.ts'
import { openMenu } from '../../shared/dining-room/set-menus/open.ts'
import type { Builder, MenuRun } from '../../shared/dining-room/set-menus/run.ts'
import { iconButton } from '../../shared/icon.ts'
import { dialogBox } from '../../shared/kit/index.ts'
import { page } from '../state.ts'
import { selectedTable } from '../table-at-hand.ts'
import { courseSlides } from './courses.ts'
import { confirmDmSelectionModal } from './sending.ts'
import { menuInWords } from './whose-dessert.ts'

// ---------------------------------------------------------------- handlers

/** Opens the builder on a set menu. */
export async function handleMenuClick(menuId: string, resume = false) {
  const table = selectedTable()
  if (!table) return
  const guests = {
    table,
    cart: () => page.cart.lines,
    putInCart: (menu: MenuHeader) => putMenu(page.cart.lines, menu, page.course),
    areAtHand: () => page.screen === 'order' && page.tableId === table.id,
  }
  await openMenu(menuBuilder, menuId, guests, resume)
}

// ---------------------------------------------------------------- the screen

const screen = (run: MenuRun) =>
  dialogBox(
    {
      title: run.composition.menu.nombre,
      close: leaveMenus,
      look: 'fixed inset-0 m-0 size-full max-h-none max-w-none bg-base-200 p-0',
    },
    html`<div class="size-full">
      <div class="mx-auto flex h-full max-w-2xl flex-col">
        ${header(run)} ${run.receiver.waiting ? nothing : courseTabs(run)} ${courseSlides(run)} ${footer(run)}
      </div>
    </div>`,
  )

/** The courses glide by, so a full one stays for a moment. */
export const menuBuilder: Builder = { draw: screen, pause: 500 }

function header({ composition, receiver: { waiting } }: MenuRun) {
  return html`<header class="flex items-center gap-1 bg-base-100 py-2 pr-3 pl-1">
    ${iconButton('close', 'Cerrar', leaveMenus)}
    <div class="min-w-0 flex-1 leading-tight">
      <h2 class="line-clamp-2 font-bold">${waiting ? 'Elegir Postre Pendiente' : composition.menu.nombre}</h2>
      ${waiting ? html`<p class="line-clamp-3 text-sm wrap-anywhere">${menuInWords(waiting.orderId, waiting.seen.line)}</p>` : nothing}
    </div>
    ${waiting ? nothing : menuCount(composition)}
  </header>
  ${offersHalf(composition) ? html`<div class="bg-base-100 px-3 pb-2">${formatSwitch(composition)}</div>` : nothing}`
}

const footer = ({ composition, sending }: MenuRun) => html`
  <footer
    class="flex items-center gap-3 border-t border-base-300 bg-base-100 p-3 pb-[calc(.75rem+env(safe-area-inset-bottom))]"
  >
    ${totalSoFar(composition)}
    <button class="btn btn-primary btn-lg" ?disabled=${sending} @click=${confirmDmSelectionModal}>AÑADIR</button>
  </footer>`
