/** In which order the cards stand on the board. */
import type { Card } from './card-view.ts'

interface Rules {
  /** The whole order is, or a dish that is still to be done: "Sale Ya", or of a category with priority. */
  isUrgent: (card: Card) => boolean
  /** The cards as somebody has dragged them; none: they stand by urgency and age. */
  manualOrder: string[]
}

/**
 * Cards with work to do come before those that only wait. Within each group the courses released last lead, then what
 * is urgent, then the oldest; once somebody has dragged a card, their order holds and new cards follow.
 */
export function orderCards(cards: Card[], { isUrgent, manualOrder }: Rules): Card[] {
  const dragged = placeIn(manualOrder)
  // the order of yesterday's cards says nothing about today's
  const isDragged = cards.some(card => manualOrder.includes(card.order.id))
  const urgent = new Set(cards.filter(isUrgent))
  return cards.toSorted(
    (a, b) =>
      Number(b.isPending) - Number(a.isPending) ||
      (isDragged
        ? dragged(a) - dragged(b)
        : releasedAt(b) - releasedAt(a) ||
          Number(urgent.has(b)) - Number(urgent.has(a)) ||
          a.since - b.since),
  )
}

/** A marched course without its time still comes before the cards that have none. */
const releasedAt = ({ marched }: Card) =>
  marched ? (marched.releasedAt ? Date.parse(marched.releasedAt) : 1) : 0

/** Gives the place of a card in a list of orders; those that are not there come last. */
const placeIn = (orders: string[]) => (card: Card) => {
  const place = orders.indexOf(card.order.id)
  return place < 0 ? orders.length : place
}
