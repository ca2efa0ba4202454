/** The cook's hand on the board: what its fingers do to a dish, and how long everything keeps its place for them. */
import { page } from './state.ts'

/** How long ago something was; a device whose clock is put back forgets it. */
const since = (time: number) => (Date.now() < time ? Number.POSITIVE_INFINITY : Date.now() - time)

// ---------------------------------------------------------------- how long it stays

/** Milliseconds after the last touch until the hand counts as gone: longer than from one tap to the next. */
const untilGone = 1500
/** Nobody's hand stays longer than this, however wet the glass is. */
const longestStay = 10_000
let cameAt = 0

/** Somebody is using the board. */
export function updateInteractionTime(_event?: Event) {
  if (!handStaysFor()) cameAt = Date.now()
  page.lastInteractionAt = Date.now()
}

/** For how many milliseconds the board keeps still; 0 when no hand is there. */
export const handStaysFor = () =>
  Math.max(0, Math.min(untilGone - since(page.lastInteractionAt), longestStay - since(cameAt)))

// ---------------------------------------------------------------- taps and long presses

/** Milliseconds after which a press counts as a long one. */
const longPress = 600
/** Pixels that a finger may slide while it taps. */
const slip = 10
/** A knuckle that bounces taps the same dish again within these milliseconds. */
const bounce = 300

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

/** A finger that slides scrolls the card. */
export function itemTouchMove(event: Event) {
  const { clientX, clientY, type, pointerId } = event as PointerEvent
  const now = presses.get(pointerId)
  if (!now) return
  updateInteractionTime()
  const slid = Math.max(Math.abs(clientX - now.x), Math.abs(clientY - now.y)) > slip
  if (slid || type === 'pointercancel') release(pointerId)
}

let last = { at: 0, on: null as EventTarget | null }

export function itemTouchEnd(event: Event) {
  const { pointerId, pointerType, currentTarget: on } = event as PointerEvent
  const ended = presses.get(pointerId)
  if (!ended) return
  event.stopPropagation()
  release(pointerId)
  const bounced = pointerType === 'touch' && on === last.on && since(last.at) < bounce
  last = { at: Date.now(), on }
  if (!bounced) ended.tap()
}

function release(pointerId: number) {
  clearTimeout(presses.get(pointerId)?.timer)
  presses.delete(pointerId)
}

// ---------------------------------------------------------------- taps that miss

/** Milliseconds that a finger is on its way: what has moved meanwhile is not what it was aimed at. */
const onItsWay = 300
let before = { at: 0, places: new Map<Element, DOMRect>() }

/** To be called before other cards or dishes are drawn: remembers where everything in sight is. */
export function boardMoves() {
  if (since(before.at) < onItsWay) return
  before = { at: Date.now(), places: new Map() }
  for (const card of document.querySelectorAll('main article')) {
    const { left, right } = card.getBoundingClientRect()
    if (right < 0 || left > innerWidth) continue
    for (const button of card.querySelectorAll('button'))
      before.places.set(button, button.getBoundingClientRect())
  }
}

let missed = false

/** A finger comes down on the board. With a mouse one sees what lies under the pointer. */
export function aim(event: PointerEvent) {
  updateInteractionTime()
  missed = event.pointerType === 'touch' && since(before.at) < onItsWay && isOnAnother(event)
  if (missed) event.stopPropagation()
}

/** Another button was there, and not the one that is there now. */
function isOnAnother({ clientX: x, clientY: y, target }: PointerEvent) {
  const wereThere = [...before.places].filter(
    ([, { left, right, top, bottom }]) => x >= left && x <= right && y >= top && y <= bottom,
  )
  return wereThere.length > 0 && !wereThere.some(([button]) => button.contains(target as Element))
}

/** The click that follows it; one without a pointer comes from a keyboard. */
export function hit(event: MouseEvent) {
  if (missed && event.detail) event.stopPropagation()
}
