/** The board: the cards of all orders with dishes for this screen, then what was cancelled. */
import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { serviceTime } from '../shared/clock.ts'
import { icon } from '../shared/icon.ts'
import { inPlace, orderCards } from './board-order.ts'
import { cancelledCard, orderCard } from './card.ts'
import { bindCardSorting } from './card-sorting.ts'
import { type Card, cardOf } from './card-view.ts'
import { aim, handStaysFor, hit, updateInteractionTime } from './hand.ts'
import { isScrolledByHand, rememberPlace } from './keep-place.ts'
import type { Order } from './records.ts'
import { isUrgentOrder, routesToSelection } from './selection.ts'
import { page } from './state.ts'

// ---------------------------------------------------------------- the cards

let made = new WeakMap<Order, Card | null>()
let madeFor: unknown[] = []
/** The cards as they were drawn last. Under a cook's hand they keep their places, and served dishes stay in theirs. */
let standing = new Map<string, Card>()

/** What a card shows is worked out once for each change of its order, and again when this screen shows other dishes. */
function cardFor(order: Order) {
  const known = made.get(order)
  if (known !== undefined && (!known?.isLeaving || handStaysFor())) return known
  const isShown = page.selectedStations.size ? routesToSelection : () => true
  const staying = handStaysFor() ? rowKeysOf(standing.get(order.id)) : undefined
  const card = cardOf(order, { isShown, hideWaiting: page.hideWaiting, staying })
  made.set(order, card)
  return card
}

const rowKeysOf = (card?: Card) =>
  new Set(card?.sections.flatMap(({ courses }) => courses.flatMap(({ rows }) => rows.map(({ key }) => key))))

/** The cards in the order in which they stand, for the board and for the figures under it. */
export function cardsOnBoard(): Card[] {
  const choice = [page.selectedStations, page.hideWaiting, page.stationsById]
  if (choice.some((each, place) => each !== madeFor[place])) {
    made = new WeakMap()
    madeFor = choice
    standing = new Map()
  }
  const inOrder = orderCards(
    page.liveOrders.flatMap(order => cardFor(order) ?? []),
    {
      isUrgent: ({ order: { urgente }, dishes }) => isUrgentOrder({ urgente, items: dishes }),
      manualOrder: page.manualCardOrder,
    },
  )
  const cards = handStaysFor() ? inPlace(inOrder, [...standing.keys()]) : inOrder
  standing = new Map(cards.map(card => [card.order.id, card]))
  return cards
}

// ---------------------------------------------------------------- the board

export function board(cards: Card[]) {
  if (page.start === 'loading') return loadingCards
  const now = serviceTime()
  const isEmpty = !cards.length && !page.cancelledCards.size
  return html`<main
    class="relative flex min-h-0 flex-1 max-md:flex-col"
    @pointerdown=${{ handleEvent: aim, capture: true }}
    @click=${{ handleEvent: hit, capture: true }}
  >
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

function scrolled(event: Event) {
  if (isScrolledByHand(event)) updateInteractionTime()
  rememberPlace(event)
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
