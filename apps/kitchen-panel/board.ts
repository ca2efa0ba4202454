/** The board: the cards of all orders with dishes for this screen, and beside them what was cancelled. */
import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { serviceTime } from '../shared/clock.ts'
import { icon } from '../shared/icon.ts'
import { aim, hit, scrolledOn, watchWords } from './aim.ts'
import { orderCard } from './card.ts'
import { bindCardSorting } from './card-sorting.ts'
import type { Standing } from './cards-on-board.ts'
import { itemTouchMove, updateInteractionTime } from './hand.ts'
import { isScrolledByHand, rememberPlace } from './keep-place.ts'
import { isBoardCovered } from './over-board.ts'
import { cancelledCards } from './red-cards.ts'
import { page } from './state.ts'

/** How large the letters of dishes and notes are; "M" can be read from two metres. */
const letters = { 'text-base': 0.8, 'text-lg': 1, 'text-2xl': 1.3 }

export function board({ cards, cancelled }: Standing) {
  if (page.start !== 'running') return emptyBoard[page.start]
  // Read once for all cards, so that two orders that have waited equally long cannot show
  // different ages in the same drawing.
  const now = serviceTime()
  // aim and hit listen in the capture phase, so they hear a press before the buttons inside the
  // cards do. The cards are keyed by order id, so an element stays with its order when the order
  // of the cards changes.
  return html`<main
    id="tickets-grid"
    class="board-and-red-cards"
    style="--size: ${letters[page.ticketFontSize] ?? 1}"
    @pointerdown=${{ handleEvent: aim, capture: true }}
    @click=${{ handleEvent: hit, capture: true }}
    ${ref(watchWords)}
  >
    <div class="board-window" @scroll=${scrolled}>
      <div
        class="board ${page.compactLayout ? 'board-dense' : ''}"
        ${ref(bindCardSorting)}
        @pointermove=${itemTouchMove}
        @pointercancel=${itemTouchMove}
        @contextmenu=${(event: Event) => event.preventDefault()}
      >
        ${repeat(
          cards,
          card => card.order.id,
          card => orderCard(card, now),
        )}
      </div>
    </div>
    <p class="more-orders">${icon('keyboard_double_arrow_right')}</p>
    ${isBoardCovered() ? nothing : cancelledCards()}
    ${cards.length || cancelled.length ? nothing : message('skillet', 'Todo al día. Esperando pedidos...')}
  </main>`
}

/**
 * The place is remembered after any scroll, but only one made by hand counts as an interaction and
 * is passed on to scrolledOn.
 */
function scrolled(event: Event) {
  if (isScrolledByHand(event)) {
    updateInteractionTime()
    scrolledOn()
  }
  rememberPlace(event)
}

// ---------------------------------------------------------------- without cards

const message = (sign: string, text: string) => html`
  <div class="absolute inset-0 grid place-content-center justify-items-center gap-4 text-center opacity-80">
    ${icon(sign, 'text-8xl')}
    <p class="text-2xl">${text}</p>
  </div>`

/**
 * Made once, when the module loads, so nothing in these templates can follow later changes of
 * `page`. `message` has to be defined above for the same reason. The keys are the values of
 * page.start other than 'running'; a new one needs its entry here, or board returns undefined.
 */
const emptyBoard = {
  loading: html`<main class="flex min-h-0 flex-1 gap-3 p-3" aria-busy="true">
    <p class="sr-only">Esperando pedidos...</p>
    ${Array.from({ length: 4 }, () => html`<div class="skeleton h-full flex-1 opacity-50"></div>`)}
  </main>`,
  unreached: html`<main class="relative min-h-0 flex-1" role="alert">
    ${message('wifi_off', 'Sin conexión: no se han podido leer los pedidos. Se sigue intentando...')}
  </main>`,
  none: html`<main class="relative min-h-0 flex-1">
    ${message('storefront', 'Esta cuenta no tiene acceso a ningún restaurante.')}
  </main>`,
}
