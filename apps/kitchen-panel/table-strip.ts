/** The active tables at a glance, under the board: what each still waits for, and what is urgent. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { dishesOf, isDish } from '../../domain/orders/readers.ts'
import { isDone } from '../../domain/orders/states.ts'
import { openMarchedCourse } from '../../domain/orders/urgency.ts'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import type { Card } from './card-view.ts'
import { openMesaQuickView, shortName, squareLook } from './quick-view.ts'
import type { Order } from './records.ts'
import { isUrgentOrder } from './selection.ts'

/**
 * Draws one square for each order that has a card, with the number of its dishes still to be done,
 * and a heading that folds the row away. The fold is kept both in a variable, which drawing reads,
 * and in the browser's storage, which is read once at load. Tapping a square opens the quick view
 * of its order.
 */
const key = 'kds_carousel_minimized'
/** Folded, the strip shows only its heading. */
let isFolded = localStorage.getItem(key) === 'true'

export function toggleMesaCarousel() {
  isFolded = !isFolded
  // Stored as the text "true" or "false"; a device with nothing stored starts unfolded.
  localStorage.setItem(key, String(isFolded))
  redraw()
}

/** The orders that have a card, the oldest first, wherever their cards stand. */
export function tableStrip(cards: Card[]) {
  if (!cards.length) return nothing
  // Sorting makes a copy, because the board uses the same array of cards in its own order.
  const orders = cards.toSorted((a, b) => a.since - b.since).map(card => card.order)
  // Worked out before the fold is looked at, so the badge with the urgent count stays visible on a
  // folded strip.
  const urgent = orders.filter(isUrgentOrder)
  return html`<section class="flex h-16 items-center gap-2 px-4 contain-strict" aria-label="Mesas activas">
    <button
      class="btn btn-ghost h-14 shrink-0 gap-1 px-2 max-sm:w-32 max-sm:text-left max-sm:leading-tight"
      aria-expanded=${!isFolded} @click=${toggleMesaCarousel}>
      ${icon(isFolded ? 'expand_less' : 'expand_more')} Mesas activas (${orders.length})
    </button>
    ${
      urgent.length
        ? html`<span class="badge badge-error strip-pulse font-bold">${urgent.length} URG</span>`
        : nothing
    }
    ${
      isFolded
        ? nothing
        : html`<ul class="flex min-w-0 flex-1 gap-3 overflow-x-auto p-2">
            ${repeat(
              orders,
              order => order.id,
              order => square(order, urgent.includes(order)),
            )}
          </ul>`
    }
  </section>`
}

function square(order: Order, urgent: boolean) {
  // One line of an order can give several dishes, and each counts by itself: a line with three
  // dishes, one of them done, adds 2. At 0 the badge is left out.
  const pending = order.items.flatMap(dishesOf).filter(dish => isDish(dish) && !isDone(dish)).length
  // A course that was started and is still open takes precedence over urgency, so an order that is
  // both gets the info ring, yet still counts in the URG badge.
  const ring = openMarchedCourse(order)
    ? 'strip-pulse outline-3 outline-info'
    : urgent
      ? 'strip-pulse outline-3 outline-error'
      : ''
  const name = shortName(order)
  return html`<li class="relative shrink-0 rounded-field ${ring}">
    <button
      class="btn h-12 min-w-12 px-2 text-lg ${squareLook(order, 'bg-base-100')}"
      title="${pending} item(s) pendiente(s)"
      aria-label="${name}: ${pending} item(s) pendiente(s)"
      @click=${() => openMesaQuickView(order.id)}
    >
      <span class="max-w-24 truncate">${name}</span>
    </button>
    ${
      pending
        ? html`<span class="badge badge-warning badge-sm pointer-events-none absolute -top-2 -right-2 px-1.5 font-bold">
            ${pending}
          </span>`
        : nothing
    }
  </li>`
}
