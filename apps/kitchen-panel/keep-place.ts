/** The board keeps still while cards come and go to the left of what a cook is looking at. */
import { afterDrawing } from '../shared/draw.ts'

let board: HTMLElement | undefined
/** The cards in sight, with the place where each stood. */
let inSight: { card: HTMLElement; left: number }[] = []

/** Where this file has scrolled the board to, to tell it from what a hand does. */
let own = -1

export const isScrolledByHand = ({ currentTarget }: Event) =>
  (currentTarget as HTMLElement).scrollLeft !== own

/** Takes note of what is in sight. At its beginning the board shows whatever comes first. */
export function rememberPlace({ currentTarget }: Event) {
  board = currentTarget as HTMLElement
  const { scrollLeft, clientWidth, children } = board
  inSight = scrollLeft
    ? ([...children] as HTMLElement[])
        .map(card => ({ card, left: card.offsetLeft - scrollLeft }))
        .filter(({ card, left }) => left > -card.offsetWidth && left < clientWidth)
    : []
}

afterDrawing(() => {
  if (!board || !inSight.length) return
  const { scrollLeft } = board
  // one card may have moved for reasons of its own; all moved when something changed before them
  const moves = inSight
    .filter(({ card }) => card.isConnected)
    .map(({ card, left }) => card.offsetLeft - scrollLeft - left)
    .sort((a, b) => Math.abs(a) - Math.abs(b))
  if (!moves[0]) return
  board.scrollLeft += moves[0]
  own = board.scrollLeft
})
