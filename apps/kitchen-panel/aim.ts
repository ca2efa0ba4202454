/**
 * A press on the board means the button that the cook has seen there. One rule for all of them, whatever made them
 * change. A touch is not taken
 * - on a button that has moved there, or says something else, while the finger was on its way;
 * - where the hand has pressed already and not left since: whatever has come there is not what it wanted.
 * A mouse points at what one sees, but a double click is one press.
 */
import { isMeant as isOnePress } from '../shared/one-press.ts'
import { since, updateInteractionTime } from './hand.ts'

/** Milliseconds from looking at a button to touching it. */
const onItsWay = 700
/** Milliseconds until somebody who presses in the same place again has looked anew: the board has settled before. */
const inDoubt = 3500

// ---------------------------------------------------------------- what has changed

/** Where every button in sight was before each of the last changes, the oldest first. */
let pictures: { at: number; places: Map<Element, DOMRect> }[] = []

/** To be called before the board is arranged anew. */
export function boardMoves() {
  const places = new Map<Element, DOMRect>()
  for (const card of document.getElementsByTagName('article')) {
    // one that begins before may go on in sight
    if (card.getBoundingClientRect().left > innerWidth) continue
    for (const button of card.getElementsByTagName('button'))
      places.set(button, button.getBoundingClientRect())
  }
  pictures = [...lastPictures(), { at: Date.now(), places }]
  clearTimeout(forgetting)
  forgetting = setTimeout(() => {
    pictures = []
  }, 2 * onItsWay)
}

/** Pictures hold on to cards that have left the board. */
let forgetting: ReturnType<typeof setTimeout> | undefined

const lastPictures = () => pictures.filter(({ at }) => since(at) < onItsWay)

/** When the words of a button changed last. */
const reworded = new WeakMap<Element, number>()

const words = new MutationObserver(changes => {
  for (const { target } of changes) {
    const button = (target instanceof Element ? target : target.parentElement)?.closest('button')
    if (button) reworded.set(button, Date.now())
  }
})

export function watchWords(board?: Element) {
  words.disconnect()
  if (board) words.observe(board, { subtree: true, childList: true, characterData: true })
}

// ---------------------------------------------------------------- whether a press counts

/** "late": the right button, which says something else by now. "astray": another one. */
type Verdict = 'meant' | 'late' | 'astray'

/** The press that is on its way. */
let now = { pointerId: 0, verdict: 'meant' as Verdict }
/** The last one that counted, as long as the hand is there. */
let last = { at: 0, button: null as Element | null, place: new DOMRect() }

/** A finger comes down on the board. */
export function aim(event: PointerEvent) {
  updateInteractionTime()
  const button = (event.target as Element).closest('button')
  const isTouch = event.pointerType !== 'mouse'
  const byMouse = button === last.button && !isOnePress() ? 'late' : 'meant'
  now = { pointerId: event.pointerId, verdict: button && isTouch ? judge(event, button) : byMouse }
  if (now.verdict === 'astray') event.stopPropagation()
}

function judge(event: PointerEvent, button: Element): Verdict {
  const isBack = since(last.at) < inDoubt && isAt(event, last.place)
  if (isOnAnother(event, button) || (isBack && last.button !== button)) return 'astray'
  return isBack || since(reworded.get(button) ?? 0) < onItsWay ? 'late' : 'meant'
}

const isAt = ({ clientX: x, clientY: y }: PointerEvent, { left, right, top, bottom }: DOMRect) =>
  x >= left && x <= right && y >= top && y <= bottom

/** When the finger set off another button was there, and not the one that is there now. */
function isOnAnother(event: PointerEvent, button: Element) {
  const wereThere = [...(lastPictures()[0]?.places ?? [])].filter(([, place]) => isAt(event, place))
  return wereThere.length > 0 && !wereThere.some(([other]) => other === button)
}

export const isMeant = ({ pointerId }: PointerEvent) => now.pointerId !== pointerId || now.verdict === 'meant'

/** The click that ends a press. One without a pointer comes from a keyboard, and one that follows a swipe never comes. */
export function hit(event: MouseEvent) {
  const button = (event.target as Element).closest('button')
  if (!event.detail || !button) return
  if (isMeant(event as PointerEvent)) last = { at: Date.now(), button, place: button.getBoundingClientRect() }
  else event.stopPropagation()
}

/** After scrolling, other buttons are in the same place. */
export function scrolledOn() {
  last.at = 0
}
