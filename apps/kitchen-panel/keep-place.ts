/** The board keeps still while cards come and go to the left of what a cook is looking at. */

let board: HTMLElement | undefined
/** The cards in sight, with the place where each stood. */
let inSight: { card: Element; left: number }[] = []

const leftOf = (card: Element) => card.getBoundingClientRect().left

/** Where this file has scrolled the board to, to tell it from what a hand does. */
let own = -1

export const isScrolledByHand = ({ currentTarget }: Event) =>
  (currentTarget as HTMLElement).scrollLeft !== own

/** Takes note of what is in sight. At its beginning the board shows whatever comes first. */
export function rememberPlace({ currentTarget }: Event) {
  board = currentTarget as HTMLElement
  inSight = []
  if (!board.scrollLeft) return
  const cards = Array.from(board.querySelectorAll('.order-card'), card => ({ card, left: leftOf(card) }))
  inSight = cards.filter(({ left }) => left >= 0 && left < innerWidth)
  // a banquet's order may fill the screen and begin before it
  if (!inSight.length) inSight = cards.filter(({ left }) => left < 0).slice(-1)
}

/** To be called once the cards have their new places. */
export function keepPlace() {
  if (!board || !inSight.length) return
  // one card may have moved for reasons of its own; all moved when something changed before them
  const moves = inSight
    .filter(({ card }) => card.isConnected)
    .map(({ card, left }) => leftOf(card) - left)
    .sort((a, b) => Math.abs(a) - Math.abs(b))
  if (!moves[0]) return
  board.scrollLeft += moves[0]
  own = board.scrollLeft
}
