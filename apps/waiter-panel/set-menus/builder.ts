/**
 * Putting set menus together: how many, whole or half, and the dishes of each course.
 *
 *   run.ts            what the builder remembers
 *   courses.ts        the courses side by side; course.ts draws one of them
 *   products.ts       a dish that leaves the choice; other-courses.ts takes one from another course
 *   dish-options.ts   options and a note for a chosen dish
 *   sending.ts        into the cart, or a course straight to the kitchen
 *   later-dessert.ts  the dessert that a guest chooses at the end
 *   unfinished.ts     menus of the table that still lack courses; in-progress.ts tells of them
 */
import { html, nothing } from 'lit-html'
import {
  chooseFormat,
  missingDishes,
  offersHalf,
  pickedIn,
  priceSoFar,
  resize,
  resumeMenu,
  startMenu,
} from '../../../domain/set-menus/index.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { iconButton } from '../../shared/icon.ts'
import { dialogBox, less, more } from '../../shared/kit/index.ts'
import { page } from '../state.ts'
import { selectedTable } from '../table-at-hand.ts'
import { courseSlides, courseTabs } from './courses.ts'
import { menuWithId } from './menus.ts'
import { changeRun, endRun, type MenuRun, menuRun, startRun } from './run.ts'
import { confirmDmSelectionModal } from './sending.ts'
import { askMenuResume, unfinishedMenu } from './unfinished.ts'

// ---------------------------------------------------------------- handlers

/** Opens the builder on a set menu. Menus of this kind that the table has begun can be continued. */
export async function handleMenuClick(menuId: string, resume = false) {
  const menu = await menuWithId(menuId)
  const table = selectedTable()
  if (!menu) return
  const begun = table && unfinishedMenu(menu, table)
  const answer = begun && !resume ? await askMenuResume(menu.nombre, begun.pendingPaseNames) : 'resume'
  const goneOn = menuRun() || page.screen !== 'order' || selectedTable()?.id !== table?.id
  if (answer === 'cancel' || goneOn) return
  const now = Date.now()
  startRun(menuBuilder, begun && answer === 'resume' ? resumeMenu(begun, now) : startMenu(menu, now))
}

/** The cross, Escape and the phone's way back. Dishes that were chosen are not lost to a wrong tap. */
export function prevDmStep() {
  const picked = Object.values(menuRun()?.composition.picks ?? {}).some(picks => picks.length)
  if (!picked || confirm('¿Salir sin añadir los platos elegidos?')) endRun()
}

export function updateDmBatchSize(change: 1 | -1) {
  const composition = menuRun()?.composition
  if (composition) changeRun({ composition: resize(composition, composition.size + change) })
}

export function selectMenuType(half: boolean) {
  const before = menuRun()?.composition
  if (!before) return
  const composition = chooseFormat(before, half)
  const loses = Object.keys(before.picks).some(id => pickedIn(before, id) > pickedIn(composition, id))
  if (!loses || confirm('El ½ menú tiene menos pases. ¿Quitar los platos elegidos de los demás?'))
    changeRun({ composition, slide: 0 })
}

// ---------------------------------------------------------------- the screen

export const menuBuilder = (run: MenuRun) =>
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

function header({ composition, waiting }: MenuRun) {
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
            ${less({ words: 'Un menú menos', take: () => updateDmBatchSize(-1), closed: size <= 1 })}
            <output class="money min-w-8 text-center text-2xl">${size}</output>
            ${more({ words: 'Un menú más', take: () => updateDmBatchSize(1), closed: size >= most })}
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
          @click=${() => selectMenuType(half)}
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
