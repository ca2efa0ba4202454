/**
 * Set menus, composed by the diner; and the dessert of one that was left for later. What a phone needs for it comes when it
 * is first opened.
 *
 *   composing.ts       the menus at hand: what is remembered of them, and how their dishes change
 *   builder.ts         the screen; course.ts draws a course, dish.ts a dish
 *   take-dish.ts       dishes go into a course, and out of it again; scrolling.ts leads from course to course
 *   dish-options.ts    options of one dish; products.ts, other-courses.ts: dishes chosen in a sheet of their own
 *   review.ts          what has been chosen, and its way into the cart
 *   dessert.ts         the dessert left for later; whose-dessert.ts tells the menus of one phone apart
 */
import { html } from 'lit-html'
import { formatPrice } from '../../shared/currency.ts'
import { openDialog } from '../../shared/modal.ts'
import { showToast } from '../../shared/toast.ts'
import { loadMenu, menusOfferedNow } from '../data.ts'
import type { OfferedMenu } from '../state.ts'
import { showDessertPopup } from './dessert.ts'

export { chooseDessert, showDessertPopup, waitingDesserts } from './dessert.ts'

/** Without a menu the diner chooses one, where several are offered. */
export async function openDynamicMenu(menu?: OfferedMenu) {
  if (!menu && (await showDessertPopup())) return
  const chosen = menu ?? (await pickMenu())
  if (!chosen) return
  const { openBuilder } = await import('./builder.ts')
  openBuilder(chosen)
}

async function pickMenu() {
  if (!menusOfferedNow().length) await loadMenu()
  const menus = menusOfferedNow()
  if (!menus.length) showToast('El Menú del Día no está disponible en este momento.', 'info')
  return menus.length > 1 ? showMenuPicker(menus) : menus[0]
}

const showMenuPicker = (menus: OfferedMenu[]) =>
  openDialog<OfferedMenu>(close => ({
    title: 'Elige tu menú',
    close,
    body: html`<div class="grid gap-3 pb-5">
      ${menus.map(
        menu => html`<button
          class="btn btn-lg h-auto min-h-16 justify-between gap-3 py-3 text-start leading-tight"
          @click=${() => close(menu)}
        >
          <span class="min-w-0 wrap-anywhere" dir="auto">${menu.nombre}</span>
          <span class="font-bold">${menu.precio_base ? formatPrice(menu.precio_base) : ''}</span>
        </button>`,
      )}
    </div>`,
  }))
