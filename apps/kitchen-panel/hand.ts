/** The cook's hand on the board: how long everything keeps its place for it, and what its fingers do to a dish. */
import { redraw } from '../shared/draw.ts'
import { page } from './state.ts'

/** How long ago something was; a device whose clock is put back forgets it. */
export const since = (time: number) => (Date.now() < time ? Number.POSITIVE_INFINITY : Date.now() - time)

// ---------------------------------------------------------------- how long it stays

/** Milliseconds after the last touch until the hand counts as gone: who is in doubt presses again within them. */
const untilGone = 2500
/** Nobody's hand stays longer than this, however wet the glass is. */
const longestStay = 20_000
let cameAt = 0

/** Somebody is using the board. */
export function updateInteractionTime(_event?: Event) {
  if (!handStaysFor()) cameAt = Date.now()
  page.lastInteractionAt = Date.now()
  settleLater()
}

/** For how many milliseconds the board keeps still; 0 when no hand is there. */
export const handStaysFor = () =>
  Math.max(0, Math.min(untilGone - since(page.lastInteractionAt), longestStay - since(cameAt)))

let settling: ReturnType<typeof setTimeout> | undefined

/** Once the hand is gone, everything takes its place. */
function settleLater() {
  clearTimeout(settling)
  settling = setTimeout(() => (handStaysFor() ? settleLater() : redraw()), handStaysFor())
}

/** A cook who arranges the board on purpose wants to see it at once. */
export function letGo() {
  page.lastInteractionAt = 0
  redraw()
}

// ---------------------------------------------------------------- taps and long presses

/** Milliseconds after which a press counts as a long one. */
const longPress = 600
/** Pixels that a finger may slide while it taps. */
const slip = 10

interface Press {
  x: number
  y: number
  tap: () => void
  timer: ReturnType<typeof setTimeout>
}

/** By finger: a cook may tap with both hands. */
const presses = new Map<number, Press>()

export function press(event: PointerEvent, { tap, hold }: { tap: () => void; hold: () => void }) {
  const { clientX: x, clientY: y, button, pointerId } = event
  if (button > 0) return
  const holdOn = () => {
    presses.delete(pointerId)
    hold()
  }
  presses.set(pointerId, { x, y, tap, timer: setTimeout(holdOn, longPress) })
  // the release is heard wherever the finger goes
  const dish = event.currentTarget as Element
  dish.setPointerCapture(pointerId)
}

/** A finger that slides scrolls the board. */
export function itemTouchMove(event: Event) {
  const { clientX, clientY, type, pointerId } = event as PointerEvent
  const now = presses.get(pointerId)
  if (!now) return
  updateInteractionTime()
  const slid = Math.max(Math.abs(clientX - now.x), Math.abs(clientY - now.y)) > slip
  if (slid || type === 'pointercancel') release(pointerId)
}

export function itemTouchEnd(event: Event) {
  const { pointerId } = event as PointerEvent
  const ended = presses.get(pointerId)
  if (!ended) return
  event.stopPropagation()
  release(pointerId)
  ended.tap()
}

function release(pointerId: number) {
  clearTimeout(presses.get(pointerId)?.timer)
  presses.delete(pointerId)
}
