/**
 * The cards as they stand on the board. Under a hand nothing moves: every card keeps its place and its dishes, and only
 * says how far they are by now; what has come since stands behind. Once the hand is gone, everything takes its place.
 */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { stateOf } from '../../domain/orders/states.ts'
import { boardMoves } from './aim.ts'
import { orderCards } from './board-order.ts'
import { isOnRedCard } from './cancellations.ts'
import { type Card, cardOf } from './card-view.ts'
import { handStaysFor } from './hand.ts'
import { heldCard } from './held-card.ts'
import { liveOrders, orderNow } from './live.ts'
import type { CancelledCard, Order } from './records.ts'
import { isUrgentOrder, routesToSelection } from './selection.ts'
import { page } from './state.ts'

export interface Standing {
  /** In the order in which they stand. */
  cards: Card[]
  /** The red ones. */
  cancelled: CancelledCard[]
  /** Marks on new dishes: `page.newItemMarks`. */
  marks: ReadonlySet<string>
}

let standing: Standing = { cards: [], cancelled: [], marks: new Set() }

/** The order as the cook sees it: a step means the dishes that are on its card. */
export const orderOnBoard = (id: string) => standing.cards.find(({ order }) => order.id === id)?.order

export const cancelledOnBoard = () => standing.cancelled

/** Just added to an order that was here before. */
export const isMarkedNew = (rowKey: string) => standing.marks.has(rowKey)
export const marksOf = ({ order }: Card) => [...standing.marks].filter(key => key.startsWith(order.id)).join()

/** To be called for each drawing, before it. */
export function standOnBoard(): Standing {
  const isHeld = handStaysFor() > 0
  const { cancelledCards, newItemMarks: marks } = page
  const next = isHeld
    ? { ...standing, cards: [...standing.cards.map(asOfNow), ...newcomers()] }
    : { cards: inOrder(liveOrders()), cancelled: [...cancelledCards.values()], marks }
  if (!isHeld) tellMoves(next)
  standing = next
  return standing
}

// ---------------------------------------------------------------- the cards

/**
 * A cache of cards: each is worked out once for each change of its order, and again when this screen shows other dishes. Dishes
 * that were taken off stand on it until the kitchen has taken note.
 */
let made = new WeakMap<Order, Card | null>()
let madeFor: unknown[] = []

function cardFor(order: Order) {
  const choice = [page.selectedStations, page.hideWaiting, page.stationsById, page.cancelledCards]
  if (choice.some((each, place) => each !== madeFor[place])) {
    made = new WeakMap()
    madeFor = choice
  }
  const known = made.get(order)
  if (known !== undefined) return known
  const isShown = (dish: OrderLine) =>
    routesToSelection(dish) && (stateOf(dish) !== 'cancelado' || isOnRedCard(order.id, dish))
  const card = cardOf(order, { isShown, hideWaiting: page.hideWaiting })
  made.set(order, card)
  return card
}

const inOrder = (orders: Order[]) =>
  orderCards(
    orders.flatMap(order => cardFor(order) ?? []),
    {
      isUrgent: ({ order: { urgente }, dishes }) => isUrgentOrder({ urgente, items: dishes }),
      manualOrder: page.manualCardOrder,
    },
  )

// ---------------------------------------------------------------- under a hand

function newcomers() {
  const known = new Set(standing.cards.map(({ order }) => order.id))
  return inOrder(liveOrders().filter(({ id }) => !known.has(id)))
}

/** The order with which a standing card was compared last. */
const comparedWith = new WeakMap<Card, Order | undefined>()

function asOfNow(card: Card) {
  const now = orderNow(card.order.id)
  if (comparedWith.has(card) && comparedWith.get(card) === now) return card
  const next = heldCard(card, now)
  comparedWith.set(next, now)
  return next
}

// ---------------------------------------------------------------- what moves

let arranged: unknown[] = []

/** Presses that are on their way have to know what was there before. */
function tellMoves({ cards, cancelled }: Standing) {
  const { minimizedCards, compactLayout, ticketFontSize } = page
  const now = [minimizedCards, compactLayout, ticketFontSize, ...cards, ...cancelled]
  if (now.length !== arranged.length || now.some((each, place) => each !== arranged[place])) boardMoves()
  arranged = now
}
