/**
 * One press, one thing. Whoever presses twice in a hurry means what was there the first time; by the second press the list may
 * have closed up, and the same button may take the next step. So a press counts for nothing where the hand has pressed just
 * before, or where it rests when the answer to its press arrives: nobody has seen yet what is there now. This holds for finger,
 * pen and mouse. A keyboard always counts, and so does what is made to be pressed fast: keys, counters and what turns pages carry
 * `data-every-tap`.
 *
 * A mouse may also be moved by a program, such as voice control. It is quicker than any hand, but it reads what it presses: other
 * words are meant, unless the browser counts a double click.
 */

/** Milliseconds until somebody who presses in the same place again has looked anew. */
const hurry = 500
/** Milliseconds after which even a hand that has never stopped pressing has seen what it does. */
const longest = 1500
/** Pixels that a hand slips from one press to the next, and twice as many on one button. */
const slip = { mouse: 6, finger: 24 }

interface Press {
  x: number
  y: number
  slip: number
  control: Element | null
  words?: string
  /** What is read out for it: of a switch it stays, whatever its sign. */
  name?: string | null
  /** On the clock of events: since when the page shows what came of it. */
  since: number
  /** When the hand was there last. */
  at: number
}

const never = Number.NEGATIVE_INFINITY
/** The last one that counted. */
let last: Press = { x: 0, y: 0, slip: 0, control: null, since: never, at: never }
/** The one that is under way. */
let now = { ...last, pointerId: 0, isMeant: true }

const isAt = ({ x, y, slip, control }: Press, other: Press) =>
  Math.hypot(x - other.x, y - other.y) < slip * (control === other.control ? 2 : 1)

function comeDown(event: PointerEvent) {
  const { pointerId, pointerType, clientX: x, clientY: y, timeStamp: at } = event
  const pressed = event.target as Element
  const control = pressed.closest('button, a, label, summary, input')
  const hand = { x, y, slip: pointerType === 'mouse' ? slip.mouse : slip.finger, since: at, at }
  const said = { words: control?.textContent, name: control?.getAttribute('aria-label') }
  now = { ...hand, ...said, control, pointerId, isMeant: true }
  const pause = pauseBefore(pressed)
  const isLooking = at - last.at >= pause || at - last.since > longest
  now.isMeant = isLooking || !(isAt(now, last) || (pointerType !== 'mouse' && isAstray(now)))
}

// ---------------------------------------------------------------- lists that close up

interface Row {
  words: string | null
  place: DOMRect
}

/** A list as it stood at the last press: the next finger may be on its way to one of its rows. */
let stood: { list?: Element | null; pressed?: Element; rows: Row[] } = { rows: [] }

const rowOf = ({ control }: Press) => control?.closest('li, tr') ?? undefined

function rememberRows() {
  const pressed = rowOf(now)
  const list = pressed?.parentElement
  const rows = [...(list?.children ?? [])].map(row => ({
    words: row.textContent,
    place: row.getBoundingClientRect(),
  }))
  stood = { list, pressed, rows }
}

/** Another row has come to lie where the finger saw the one that it wants. */
function isAstray(press: Press) {
  const row = rowOf(press)
  if (!row || row === stood.pressed || row.parentElement !== stood.list) return false
  const seen = stood.rows.find(({ place: { left, right, top, bottom } }) =>
    [press.x >= left, press.x < right, press.y >= top, press.y < bottom].every(Boolean),
  )
  return seen !== undefined && seen.words !== row.textContent
}

// ---------------------------------------------------------------- what a press is

function countClicks({ detail }: MouseEvent) {
  const isOther = now.words !== last.words && (!now.name || now.name !== last.name)
  if (now.slip === slip.mouse && detail < 2 && now.control && isOther) now.isMeant = true
}

/** A field takes the cursor to the place that is pressed, and every time. */
const fields = 'input:not([type=checkbox], [type=radio], [type=file]), textarea, select'

function pauseBefore(pressed: Element) {
  if (pressed.closest(fields)) return 0
  if (!pressed.closest('[data-every-tap]')) return hurry
  // what has gone leaves its place to the next line, whose "−" is not meant
  return now.control === last.control || last.control?.isConnected ? 0 : hurry
}

/** A finger that scrolls never gets here: it has not pressed. */
function leave() {
  // the third press was meant for what was there at the first, too
  if (now.isMeant) {
    last = now
    rememberRows()
  } else last.at = now.at
}

/** Whether the press under way, or the last one, is more than the echo of the one before. */
export const isMeant = () => now.isMeant

/** One without a place comes from a keyboard. That of a finger may come when the next one is down already. */
function hit(event: MouseEvent) {
  const { pointerId = now.pointerId } = event as Partial<PointerEvent>
  if (now.isMeant || pointerId !== now.pointerId || !event.detail) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** To be called where a press sets work going. What it gives is to be called when the work is done. */
export function handRests() {
  const press = last
  return () => {
    if (isAt(last, press)) last.since = last.at = performance.now()
  }
}

globalThis.addEventListener?.('pointerdown', comeDown, true)
globalThis.addEventListener?.('mousedown', countClicks, true)
globalThis.addEventListener?.('pointerup', leave, true)
globalThis.addEventListener?.('click', hit, true)
