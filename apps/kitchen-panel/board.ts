/** The board: the cards of all orders with dishes for this screen, then what was cancelled. */
import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { orderCards } from './board-order.ts'
import { cancelledCard, orderCard } from './card.ts'
import { bindCardSorting } from './card-sorting.ts'
import { type Card, cardOf } from './card-view.ts'
import { rememberPlace } from './keep-place.ts'
import type { Order } from './records.ts'
import { isUrgentOrder, routesToSelection } from './selection.ts'
import { page } from './state.ts'

// ---------------------------------------------------------------- the cards

let made = new WeakMap<Order, Card | null>()
let madeFor: unknown[] = []

/** What a card shows is worked out once for each change of its order, and again when this screen shows other dishes. */
function cardFor(order: Order) {
  const now = [page.selectedStations, page.hideWaiting, page.stationsById]
  if (now.some((each, place) => each !== madeFor[place])) {
    made = new WeakMap()
    madeFor = now
  }
  if (!made.has(order)) {
    const isShown = page.selectedStations.size ? routesToSelection : () => true
    made.set(order, cardOf(order, { isShown, hideWaiting: page.hideWaiting }))
  }
  return made.get(order) ?? null
}

/** The cards in the order in which they stand, for the board and for the figures under it. */
export const cardsOnBoard = (): Card[] =>
  orderCards(
    page.liveOrders.flatMap(order => cardFor(order) ?? []),
    {
      isUrgent: card => isUrgentOrder(card.order),
      hasPriorities: page.priorityCategoryIds.size > 0,
      manualOrder: page.manualCardOrder,
    },
  )

// ---------------------------------------------------------------- handlers

/** Somebody is using the board. */
export function updateInteractionTime(_event?: Event) {
  page.lastInteractionAt = Date.now()
}

function scrolled(event: Event) {
  updateInteractionTime()
  rememberPlace(event)
}

export function toggleMinimize(orderId: string) {
  const others = [...page.minimizedCards].filter(id => id !== orderId)
  page.minimizedCards = new Set(page.minimizedCards.has(orderId) ? others : [...others, orderId])
  redraw()
}

// ---------------------------------------------------------------- the board

export function board(cards: Card[]) {
  if (page.start === 'loading') return loadingCards
  const now = Date.now()
  const isEmpty = !cards.length && !page.cancelledCards.size
  return html`<main class="relative flex min-h-0 flex-1 max-md:flex-col">
    <div
      class="board ${page.compactLayout ? 'board-stacked' : 'board-row'}"
      style="--dish-name: var(--${page.ticketFontSize})"
      ${ref(bindCardSorting)}
      @scroll=${scrolled}
    >
      ${repeat(
        cards,
        card => card.order.id,
        card => orderCard(card, now),
      )}
    </div>
    ${page.cancelledCards.size ? cancelledCards() : nothing}
    ${isEmpty ? allDone : nothing}
  </main>`
}

/** Beside the board, so that they are seen wherever it has been scrolled to. */
const cancelledCards = () => html`
  <aside class="cancelled-cards" aria-label="Anulaciones">
    ${repeat(page.cancelledCards.values(), card => card.id, cancelledCard)}
  </aside>`

const allDone = html`<div class="absolute inset-0 grid place-content-center justify-items-center gap-4 opacity-80">
  ${icon('skillet', 'text-8xl')}
  <p class="text-2xl">Todo al día. Esperando pedidos...</p>
</div>`

const loadingCards = html`<main class="board board-row min-h-0 flex-1" aria-busy="true">
  <p class="sr-only">Esperando pedidos...</p>
  ${Array.from({ length: 4 }, () => html`<div class="skeleton shrink-0 opacity-50"></div>`)}
</main>`
