/** How a mouse, a finger or the keyboard moves, stretches and turns a piece of the floor plan. */
import { moved, type Side, stretched, turned } from '../../../domain/floor-editing.ts'
import type { Size } from '../../../domain/floor-plan.ts'
import { floor, pieceWith, select, sketch } from './floor.ts'

interface Hold {
  /** How large the plan is drawn. */
  scale?: number
  /** Stores the piece once the hand lets go of it. */
  done: (id: string) => void
}

/** Pixels by which a finger moves that only taps. */
const trembling = 3

/** A plan that is being changed keeps its size under the hand. */
export let isHeld = false

/** Follows the hand from its press until it lets go, also beyond the edge of the window. */
function follow(press: PointerEvent, { scale = 1 }: Hold, move: (by: { x: number; y: number }) => void) {
  press.preventDefault()
  press.stopPropagation()
  const element = press.currentTarget as Element
  element.setPointerCapture(press.pointerId)
  const letGo = new AbortController()
  isHeld = true
  const hear = (type: 'pointermove' | 'pointerup' | 'pointercancel', act: (event: PointerEvent) => void) =>
    element.addEventListener(
      type,
      event => (event as PointerEvent).pointerId === press.pointerId && act(event as PointerEvent),
      { signal: letGo.signal },
    )
  return new Promise<void>(resolve => {
    const end = () => {
      letGo.abort()
      isHeld = false
      resolve()
    }
    let hasMoved = false
    hear('pointermove', ({ clientX, clientY }) => {
      const [x, y] = [clientX - press.clientX, clientY - press.clientY]
      hasMoved ||= Math.hypot(x, y) > trembling
      if (hasMoved) move({ x: x / scale, y: y / scale })
    })
    hear('pointerup', end)
    // the device has taken the finger away: the piece stays where it was brought
    hear('pointercancel', end)
  })
}

const isMain = ({ isPrimary, button }: PointerEvent) => isPrimary && button === 0

/** A press selects the piece, and moves it from there on. `room` is where it ends. */
export async function drag(press: PointerEvent, id: string, hold: Hold & { room?: Size }) {
  const piece = pieceWith(id)
  if (!piece || !isMain(press)) return
  select(id)
  const held = press.currentTarget as HTMLElement
  held.focus({ preventScroll: true })
  await follow(press, hold, by => sketch(id, moved(piece, by, hold.room)))
  hold.done(id)
}

/** Browsers give a finger to a handle that is near, also when it lies on the piece: it means to move it. */
function isOnPiece({ currentTarget, clientX, clientY }: PointerEvent) {
  const under = document.elementFromPoint(clientX, clientY)
  return under !== currentTarget && (currentTarget as Element).parentElement?.contains(under)
}

/** `upright` pulls along the plan, however the piece is turned. */
export async function stretch(
  press: PointerEvent,
  id: string,
  sides: readonly [Side, Side],
  { least, upright, ...hold }: Hold & { least?: number; upright?: boolean },
) {
  const piece = pieceWith(id)
  if (!piece || !isMain(press) || isOnPiece(press)) return
  const from = upright ? { ...piece, rotation: 0 } : piece
  await follow(press, hold, by => {
    const { x, y, width, height } = stretched(from, sides, by, least)
    // a colleague may have changed the other sides
    sketch(id, { ...(sides[0] && { x, width }), ...(sides[1] && { y, height }) })
  })
  hold.done(id)
}

/** `middle` is where the piece turns, on the screen. */
export async function turn(press: PointerEvent, id: string, middle: { x: number; y: number }, hold: Hold) {
  const piece = pieceWith(id)
  if (!piece || !isMain(press)) return
  const from = { x: press.clientX - middle.x, y: press.clientY - middle.y }
  await follow(press, hold, by =>
    sketch(id, { rotation: turned(piece.rotation, from, { x: from.x + by.x, y: from.y + by.y }) }),
  )
  hold.done(id)
}

const arrows: Record<string, [number, number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/** The arrow keys move the selected piece, with Shift by a single pixel. Answers whether they did. */
export function nudge(event: KeyboardEvent, room?: Size) {
  const piece = pieceWith(floor.selected)
  const way = arrows[event.key]
  if (!piece || !way || event.target !== event.currentTarget) return false
  event.preventDefault()
  const step = event.shiftKey ? 1 : 10
  sketch(piece.id, moved(piece, { x: way[0] * step, y: way[1] * step }, room))
  return true
}
