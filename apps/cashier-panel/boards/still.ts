/**
 * The board keeps still under a hand. From the moment a finger comes down until its tap is done, every card stays as it was
 * seen. And a card that has just come, moved or changed is not taken: the finger was on its way to something else.
 */
import { orders } from '../../shared/dining-room/live.ts'
import type { Order } from '../../shared/dining-room/records.ts'
import { afterDrawing, redraw } from '../../shared/draw.ts'
import { type Board, ordersFor } from './columns.ts'

/** Milliseconds from looking at a card to touching it. */
const onItsWay = 500
/** The click of a tap comes a moment after the finger has left. */
const untilClick = 300
/** A finger whose leaving nobody has told does not hold the board for ever. */
const longestStay = 10_000

let heldUntil = 0
const isHeld = () => Date.now() < heldUntil

let standing: { board: Board; orders: Order[] } = { board: 'takeaway', orders: [] }

/** To be called for each drawing. */
export function ordersOnBoard(board: Board) {
  if (!isHeld() || standing.board !== board) standing = { board, orders: ordersFor(board) }
  return standing.orders
}

/** The order as the cashier has seen it when pressing. */
export const orderOnBoard = (id: string) =>
  (isHeld() && standing.orders.find(order => order.id === id)) || orders.get(id)

/** The hand has done what it wanted, and may see it. */
export function letGo() {
  heldUntil = 0
  redraw()
}

// ---------------------------------------------------------------- fingers

let isAstray = false

export function comeDown(event: PointerEvent) {
  const card = (event.target as Element).closest('article')
  const stoodFor = card ? Date.now() - (places.get(card)?.since ?? 0) : onItsWay
  // a mouse points at what one sees
  isAstray = event.pointerType !== 'mouse' && stoodFor < onItsWay
  if (isAstray) event.stopPropagation()
  else heldUntil = Date.now() + longestStay
}

export function leave() {
  if (!isHeld()) return
  heldUntil = Date.now() + untilClick
  setTimeout(redraw, untilClick)
}

/** A click without a pointer comes from a keyboard. */
export function tapped(event: MouseEvent) {
  if (!isAstray || !event.detail) return
  event.stopPropagation()
  event.preventDefault()
}

// ---------------------------------------------------------------- where the cards stand

/** Where each card stands and what it offers there, and since when. */
const places = new WeakMap<Element, { place: string; since: number }>()

afterDrawing(() => {
  for (const list of document.querySelectorAll('.order-list'))
    for (const [nth, card] of [...list.children].entries()) {
      const place = `${nth} ${(card as HTMLElement).dataset.offers}`
      if (places.get(card)?.place !== place) places.set(card, { place, since: Date.now() })
    }
})
