/** Dishes that wait at the pass: the button over the map, and the list in which they are marked as served. */
import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { repeat } from 'lit-html/directives/repeat.js'
import {
  groupsAtPass,
  platesOf,
  type WaitingDish,
  type WaitingGroup,
} from '../../../domain/orders/pass-list.ts'
import { quantityOf } from '../../../domain/orders/prices.ts'
import { courseOf } from '../../../domain/orders/readers.ts'
import { wishesFor } from '../../shared/dining-room/named-dishes.ts'
import { haveBegunToWait, serveDishes, waitingDishes } from '../../shared/dining-room/pass.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { playTones } from '../../shared/tones.ts'
import { page } from '../state.ts'
import { waiterToast } from '../toast.ts'

// ---------------------------------------------------------------- handlers

/** The list is open. */
let isOpen = false

/**
 * Closing works at any time, opening only with at least one dish waiting. isOpen is a plain
 * variable, so the redraw has to be asked for, and passButton lists it in its guard to notice the
 * change.
 */
export function togglePaseDropdown() {
  isOpen = !isOpen && waitingDishes().length > 0
  redraw()
}

export const marcarServidoDirecto = (dish: WaitingDish) => serve([dish])

export const servirTodoMesaWaiter = (dishes: WaitingDish[]) => serve(dishes)

/**
 * Both handlers end here, with one dish or a whole group. Nothing is taken off the list in this
 * place: a falsy answer only brings the toast, and the waiter can tap again.
 */
async function serve(dishes: WaitingDish[]) {
  if (!(await serveDishes(dishes)))
    waiterToast('❌ No se pudo marcar como servido. Inténtalo de nuevo.', 3000)
}

// ---------------------------------------------------------------- the sign that dishes wait

/** The handset beeps when dishes start to wait. It is quiet while the waiter takes an order, and tells afterwards. */
export function watchPass() {
  // Leaves before haveBegunToWait is asked, so that question is put only while the map shows.
  // returnToPass runs this function again on the way back.
  if (page.screen !== 'floor') return
  // Otherwise the list would still count as open once the last dish is gone, and would spring up
  // by itself with the next one.
  if (!waitingDishes().length) isOpen = false
  // a page that was never touched may neither sound nor shake
  if (haveBegunToWait() && navigator.userActivation?.hasBeenActive !== false) {
    // Not every browser has vibrate, hence the optional call. The pattern is in milliseconds: 200
    // on, 80 off, 200 on.
    navigator.vibrate?.([200, 80, 200])
    beep()
  }
}

/** The waiter is back at the map. */
export function returnToPass() {
  // The list starts closed on each return. page.screen must be 'floor' by now, as showFloor sees
  // to, or watchPass would leave at once without a sign.
  isOpen = false
  watchPass()
}

/** The phone may have taken the sound away meanwhile, for a call or while it slept. */
const beep = () => playTones([{ notes: [[0, 880]], volume: 0.3, lasts: 0.4 }]).catch(() => {})

// ---------------------------------------------------------------- the button and its list

export const passButton = () => guard([waitingDishes(), isOpen], () => buttonWithList(waitingDishes()))

function buttonWithList(dishes: WaitingDish[]) {
  // One count feeds the colour, the spoken label, the badge and the head of the list, so they
  // cannot disagree within a drawing.
  const waiting = platesOf(dishes)
  // The aside spans the width of the page above the map. It lets taps through to what lies
  // beneath, and only the button and the list take them back with pointer-events-auto.
  return html`<aside class="pointer-events-none fixed inset-x-0 bottom-0 mx-auto flex max-w-2xl flex-col items-end gap-3 p-4">
    ${passList(groupsAtPass(dishes), waiting)}
    <button
      class="btn btn-circle btn-xl pointer-events-auto relative shadow-lg ${waiting ? 'btn-warning' : 'bg-base-100 opacity-80'}"
      aria-label="Platos en el pase: ${waiting}"
      aria-expanded=${isOpen}
      @click=${togglePaseDropdown}
    >
      ${icon('room_service')}
      ${waiting ? html`<span class="badge badge-neutral badge-sm absolute -top-1 -right-1">${waiting}</span>` : nothing}
    </button>
  </aside>`
}

/**
 * A closed list stays in the page and is merely hidden. Groups are keyed by their label, so a
 * group keeps its elements when others before it come or go; this needs labels that differ from
 * each other.
 */
const passList = (groups: WaitingGroup[], waiting: number) => html`
  <section
    class="card pass-list pointer-events-auto max-h-[60dvh] w-full max-w-sm overflow-hidden bg-base-100 shadow-xl"
    ?hidden=${!isOpen}
  >
    <h2 class="flex items-center justify-between px-4 py-3 font-bold">
      Platos en el Pase <span class="badge badge-warning">${waiting}</span>
    </h2>
    <div class="overflow-y-auto">
      ${waiting ? repeat(groups, group => group.label, readyGroup) : html`<p class="p-4">No hay platos listos</p>`}
    </div>
  </section>`

const readyGroup = ({ label, dishes }: WaitingGroup) => html`
  <header class="flex items-center gap-2 bg-base-200 py-1 pr-2 pl-4 text-sm font-semibold">
    ${
      Number.isFinite(Number(label))
        ? html`${icon('table_restaurant')} MESA ${label}`
        : html`${icon('shopping_bag')} <span class="min-w-0 wrap-break-word">${label}</span>`
    }
    <span class="flex-1 font-normal whitespace-nowrap opacity-70">${inPlates(dishes)}</span>
    ${dishes.length > 1 ? html`<button class="btn btn-success btn-soft" @click=${() => servirTodoMesaWaiter(dishes)}>Todo</button>` : nothing}
  </header>
  <ul class="divide-y divide-base-200">
    ${dishes.map(waitingDish)}
  </ul>`

const inPlates = (dishes: WaitingDish[]) =>
  platesOf(dishes) === 1 ? '1 plato' : `${platesOf(dishes)} platos`

/**
 * The button hands on the entire line, not one unit of it: a line of 3x goes to serveDishes in one
 * tap. The course is left out when courseOf finds none.
 */
const waitingDish = (dish: WaitingDish) => html`
  <li class="flex items-center gap-3 py-1 pr-2 pl-4">
    <span class="min-w-0 flex-1 leading-tight">
      <span class="money">${quantityOf(dish.line)}x</span> ${dish.line.nombre} ${wishesFor(dish.line)}
      ${courseOf(dish.line) ? html`<small class="block opacity-70">Pase ${courseOf(dish.line)}º</small>` : nothing}
    </span>
    <button class="btn btn-success btn-square" aria-label="Servido: ${dish.line.nombre}" @click=${() => marcarServidoDirecto(dish)}>
      ${icon('check')}
    </button>
  </li>`
