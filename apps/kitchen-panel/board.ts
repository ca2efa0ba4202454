/** The board: the cards of all orders with dishes for this screen, then what was cancelled. */
import { html } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { orderCards } from './board-order.ts'
import { cancelledCard, orderCard } from './card.ts'
import { type Card, cardOf } from './card-view.ts'
import { isUrgentOrder, routesToSelection } from './selection.ts'
import { page } from './state.ts'

/** The cards as they stand, for the board and the figures under it. */
export function cardsOnBoard(): Card[] {
  const choice = {
    isShown: page.selectedStations.size ? routesToSelection : () => true,
    hideWaiting: page.hideWaiting,
  }
  return orderCards(
    page.liveOrders.flatMap(order => cardOf(order, choice) ?? []),
    {
      isUrgent: card => isUrgentOrder(card.order),
      hasPriorities: page.priorityCategoryIds.size > 0,
      manualOrder: page.manualCardOrder,
    },
  )
}

/** Somebody is using the board: it then keeps still. */
export function updateInteractionTime(_event?: Event) {
  page.lastInteractionAt = Date.now()
}

export function toggleMinimize(orderId: string) {
  const others = [...page.minimizedCards].filter(id => id !== orderId)
  page.minimizedCards = new Set(page.minimizedCards.has(orderId) ? others : [...others, orderId])
  redraw()
}

export function board() {
  const cards = cardsOnBoard()
  if (!cards.length && !page.cancelledCards.size) return allDone
  return html`<main class="flex flex-1 gap-4 overflow-x-auto px-4 pb-4" @scroll=${updateInteractionTime}>
    ${repeat(cards, card => card.order.id, orderCard)}
    ${repeat([...page.cancelledCards.values()], card => card.id, cancelledCard)}
  </main>`
}

const allDone = html`<main class="grid flex-1 place-content-center justify-items-center gap-4">
  ${icon('skillet', 'text-6xl opacity-50')}
  <p class="text-2xl">Todo al día. Esperando pedidos...</p>
</main>`
