/** Dishes that wait at the pass: a button of the left bar with their list, from which they are served. */
import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { groupBy } from '../../../domain/group-by.ts'
import {
  groupsAtPass,
  numbersFirst,
  platesOf,
  type WaitingDish,
  type WaitingGroup,
} from '../../../domain/orders/pass-list.ts'
import { quantityOf } from '../../../domain/orders/prices.ts'
import { courseOf } from '../../../domain/orders/readers.ts'
import { wishesFor } from '../../shared/dining-room/named-dishes.ts'
import { haveBegunToWait, serveDishes, waitingDishes } from '../../shared/dining-room/pass.ts'
import { restaurant, stationsOf } from '../../shared/dining-room/restaurant.ts'
import { icon } from '../../shared/icon.ts'
import { playTones } from '../../shared/tones.ts'
import { mostrarNotificacion } from '../notice.ts'

// ---------------------------------------------------------------- handlers

export const toggleCashierPaseDropdown = () => document.getElementById('pass-list')?.togglePopover()

/**
 * A single dish goes as a list of one, to share `serve` with the whole table. Its success brings
 * no notice, unlike that of a whole group.
 */
export const cashierMarcarServido = (dish: WaitingDish) => serve([dish])

/**
 * The whole group goes in one call, so there is one answer for all its dishes, and the success
 * notice depends on it.
 */
export async function cashierServirTodoMesa({ label, dishes }: WaitingGroup) {
  if (await serve(dishes)) mostrarNotificacion(`✅ Mesa ${label} — todos los platos servidos`, 'success')
}

/**
 * Reports a failure here for both callers and passes the answer on, so that each decides what a
 * success should say.
 */
async function serve(dishes: WaitingDish[]) {
  const isStored = await serveDishes(dishes)
  if (!isStored) mostrarNotificacion('❌ No se pudo marcar como servido. Inténtalo de nuevo.', 'error')
  return isStored
}

/** The till chimes when dishes begin to wait. */
export function watchPass() {
  // Browsers may refuse sound before the page has been touched. The refusal is caught and logged,
  // so a silent till goes on working.
  if (haveBegunToWait())
    playTones([chime]).catch(refusal => console.warn('[Pase] El navegador no deja sonar:', refusal))
}

const chime = {
  notes: [
    [0, 660],
    [0.1, 880],
  ] as [number, number][],
  volume: 0.3,
  lasts: 0.5,
}

// ---------------------------------------------------------------- the button and its list

export const passButton = () =>
  guard([waitingDishes(), restaurant.stations], () => buttonWithList(waitingDishes()))

/**
 * `guard` lets this run again only when the waiting dishes or the stations are other values than
 * at the last draw. The button opens the list through `popovertarget`, without a handler, so it
 * must keep the id of the section, which `toggleCashierPaseDropdown` looks up too. The section is
 * drawn even when nothing waits, so a list that is open when its last dish is served stays open
 * and says so.
 */
const buttonWithList = (dishes: WaitingDish[]) => html`
  <button
    class="bar-button ${dishes.length ? 'bg-warning text-warning-content' : 'hover:bg-white/10'}"
    title="Platos en el Pase"
    popovertarget="pass-list"
  >
    <span class="relative">
      ${icon('room_service', dishes.length ? 'animate-pulse' : '')}
      ${dishes.length ? html`<span class="badge badge-neutral badge-sm absolute -top-2 left-4 px-1.5">${platesOf(dishes)}</span>` : nothing}
    </span>
    Pase
  </button>
  <section
    id="pass-list"
    popover
    aria-label="Platos en el Pase"
    class="fixed inset-auto top-16 left-20 m-0 max-h-[calc(100dvh-5rem)] w-104 overflow-y-auto max-md:left-2 max-md:w-[calc(100vw-1rem)] rounded-box border border-base-300 bg-base-100 text-base-content shadow-xl"
  >
    <h2 class="sticky top-0 z-1 flex items-center justify-between bg-base-100 px-4 py-3 text-lg font-bold">
      Platos en el Pase <span class="badge badge-warning">${platesOf(dishes)}</span>
    </h2>
    ${
      dishes.length
        ? repeat(groupsAtPass(dishes, numbersFirst), ({ label }) => label, waitingGroup)
        : html`<p class="px-4 pt-2 pb-6 text-base">No hay platos listos</p>`
    }
  </section>`

/**
 * A label that reads as a number is a table: "12" becomes MESA 12, while "Barra 2" gives NaN and
 * is shown as it stands, with a bag. Below the header the dishes are split by the first station of
 * their line, so a dish with two stations is listed once, under the first.
 */
const waitingGroup = (group: WaitingGroup) => html`
  <header class="flex items-center gap-2 bg-base-200 py-1 pr-2 pl-4 text-base font-semibold">
    ${
      Number.isFinite(Number(group.label))
        ? html`${icon('table_restaurant')} MESA ${group.label}`
        : html`${icon('shopping_bag')} <span class="min-w-0 wrap-break-word">${group.label}</span>`
    }
    <span class="flex-1 text-sm font-normal whitespace-nowrap opacity-70">
      ${platesOf(group.dishes)} ${platesOf(group.dishes) === 1 ? 'plato' : 'platos'}
    </span>
    <button class="btn btn-success btn-soft btn-lg" @click=${() => cashierServirTodoMesa(group)}>Todo</button>
  </header>
  ${[...groupBy(group.dishes, ({ line }) => stationsOf(line)[0] ?? unknownStation)].map(([station, dishes]) => stationDishes(station, dishes))}`

/**
 * One shared object, not a new one per dish: it serves as the key of the group, and dishes without
 * a station have to meet under the same key.
 */
const unknownStation = { nombre: 'General', color: null }

/**
 * The colour is handed down as the CSS variable `--station`, which paints the border and, mixed
 * with 40% black, the heading, so that a pale colour stays readable as text. A null or empty
 * colour falls back to a fixed grey.
 */
const stationDishes = (
  { nombre, color }: { nombre: string; color: string | null },
  dishes: WaitingDish[],
) => html`
  <section class="mx-4 my-2 border-l-4 border-(--station) pl-3" style="--station:${color || '#64748b'}">
    <h3 class="text-sm font-semibold text-[color-mix(in_oklab,var(--station)_60%,black)]">${nombre}</h3>
    <ul>
      ${dishes.map(waitingDish)}
    </ul>
  </section>`

/**
 * The handler keeps this very dish, so the button serves the whole line, whatever its quantity.
 * Two plates of a first course read as "2x", the name and "1º"; a line without a course shows no
 * number.
 */
const waitingDish = (dish: WaitingDish) => html`
  <li class="flex items-center gap-3 py-1">
    <span class="min-w-0 flex-1 leading-tight wrap-break-word">
      ${quantityOf(dish.line)}x ${dish.line.nombre}
      ${courseOf(dish.line) ? html`<small class="ml-1 opacity-70">${courseOf(dish.line)}º</small>` : nothing}
      ${wishesFor(dish.line)}
    </span>
    <button
      class="btn btn-success btn-square btn-lg"
      aria-label="Servido: ${dish.line.nombre}"
      @click=${() => cashierMarcarServido(dish)}
    >
      ${icon('check')}
    </button>
  </li>`
