/**
 * Putting set menus together on a handset: how many, whole or half, and the dishes of each course. The rules and the
 * dialogs are in shared/dining-room/set-menus.
 *
 *   courses.ts        the courses side by side; course.ts draws one of them
 *   sending.ts        into the cart, or a course straight to the kitchen
 *   later-dessert.ts  the dessert that a guest chooses at the end
 *   unfinished.ts     menus of the table that still lack courses
 */
import { html, nothing } from 'lit-html'
import { type MenuHeader, missingDishes, offersHalf, priceSoFar } from '../../../domain/set-menus/index.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { putMenu } from '../../shared/dining-room/cart-lines.ts'
import { changeFormat, changeSize } from '../../shared/dining-room/set-menus/dishes.ts'
import { openMenu } from '../../shared/dining-room/set-menus/open.ts'
import { type Builder, endRun, type MenuRun, menuRun } from '../../shared/dining-room/set-menus/run.ts'
import { iconButton } from '../../shared/icon.ts'
import { dialogBox, less, more } from '../../shared/kit/index.ts'
import { page } from '../state.ts'
import { selectedTable } from '../table-at-hand.ts'
import { courseSlides, courseTabs } from './courses.ts'
import { confirmDmSelectionModal } from './sending.ts'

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

/** The cross, Escape and the phone's way back. Dishes that were chosen are not lost to a wrong tap. */
export function prevDmStep() {
  const picked = Object.values(menuRun()?.composition.picks ?? {}).some(picks => picks.length)
  if (!picked || confirm('¿Salir sin añadir los platos elegidos?')) endRun()
}

// ---------------------------------------------------------------- the screen

const screen = (run: MenuRun) =>
  dialogBox(
    {
      title: run.composition.menu.nombre,
      close: prevDmStep,
      look: 'fixed inset-0 m-0 size-full max-h-none max-w-none bg-base-200 p-0',
    },
    html`<div class="size-full">
      <div class="mx-auto flex h-full max-w-2xl flex-col">
        ${header(run)} ${courseTabs(run)} ${courseSlides(run)} ${footer(run)}
      </div>
    </div>`,
  )

/** The courses glide by, so a full one stays for a moment. */
export const menuBuilder: Builder = { draw: screen, pause: 500 }

function header({ composition, receiver: { waiting } }: MenuRun) {
  const { menu, size, most } = composition
  return html`<header class="flex items-center gap-1 bg-base-100 py-2 pr-3 pl-1">
    ${iconButton('close', 'Cerrar', prevDmStep)}
    <h2 class="line-clamp-2 min-w-0 flex-1 leading-tight font-bold">
      ${waiting ? 'Elegir Postre Pendiente' : menu.nombre}
    </h2>
    ${
      waiting
        ? nothing
        : html`<div class="flex items-center gap-1" role="group" aria-label="Cuántos menús">
            ${less({ words: 'Un menú menos', take: () => changeSize(-1), closed: size <= 1 })}
            <output class="money min-w-8 text-center text-2xl">${size}</output>
            ${more({ words: 'Un menú más', take: () => changeSize(1), closed: size >= most })}
          </div>`
    }
  </header>
  ${offersHalf(composition) ? formatSwitch(composition.half) : nothing}`
}

const formatSwitch = (chosen: boolean) => html`
  <div class="bg-base-100 px-3 pb-2">
    <div class="tabs tabs-box bg-base-200 p-1" role="group" aria-label="Formato">
      ${[false, true].map(
        half => html`<button
          class="tab flex-1 ${half === chosen ? 'tab-active font-semibold' : ''}"
          aria-pressed=${half === chosen}
          @click=${() => changeFormat(half)}
        >${half ? '½ Menú' : 'Completo'}</button>`,
      )}
    </div>
  </div>`

function footer({ composition, sending }: MenuRun) {
  const missing = missingDishes(composition)
  return html`<footer
    class="flex items-center gap-3 border-t border-base-300 bg-base-100 p-3 pb-[calc(.75rem+env(safe-area-inset-bottom))]"
  >
    <p class="flex-1 leading-tight">
      <small class="opacity-70">Total</small>
      <b class="money text-2xl">${formatPrice(priceSoFar(composition, currency().decimals))}</b>
      <small class="block ${missing ? 'opacity-70' : 'text-success'}">
        ${missing ? `${missing === 1 ? 'Falta' : 'Faltan'} ${missing} ${missing === 1 ? 'plato' : 'platos'}` : 'Todo elegido'}
      </small>
    </p>
    <button class="btn btn-primary btn-lg" ?disabled=${sending} @click=${confirmDmSelectionModal}>AÑADIR</button>
  </footer>`
}
