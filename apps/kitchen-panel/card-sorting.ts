/** Dragging the cards into another order, by their header. */
import type Sortable from 'sortablejs'
import type { SortableEvent } from 'sortablejs'
import { drawingIsSeen } from '../shared/draw.ts'
import { arrangeCards } from './columns.ts'
import { letGo, updateInteractionTime } from './hand.ts'
import { page } from './state.ts'

let sorting: Sortable | undefined
let shownBoard: Element | undefined

/** The cards stand first: what moves them is a tenth of the page. */
export async function bindCardSorting(board?: Element) {
  sorting?.destroy()
  sorting = undefined
  shownBoard = board
  if (!board) return
  await drawingIsSeen()
  const { default: Sorting } = await import('sortablejs')
  if (board !== shownBoard) return
  let after: ChildNode | null = null
  sorting = Sorting.create(board as HTMLElement, {
    draggable: '.order-card',
    handle: '.card-handle',
    dataIdAttr: 'data-id',
    direction: 'vertical',
    animation: 350,
    ghostClass: 'opacity-30',
    fallbackClass: 'dragged-card',
    // its own picture of the card, the same for mouse and finger
    forceFallback: true,
    fallbackOnBody: true,
    fallbackTolerance: 5,
    // a swipe over the headers scrolls the board
    delay: 150,
    delayOnTouchOnly: true,
    onStart: ({ item }: SortableEvent) => {
      after = item.nextSibling
      last.card = null
    },
    onMove: ({ related }, pointer) => {
      updateInteractionTime()
      return makesWay(related, pointer as PointerEvent)
    },
    onChange: arrangeCards,
    onEnd: ({ item }: SortableEvent) => {
      page.manualCardOrder = sorting?.toArray() ?? []
      // back to where it was drawn: the next drawing puts it, and all others, in its new place
      if (after?.isConnected) after.before(item)
      else item.remove()
      letGo()
    },
  })
}

/** The card that has made way last, and where the pointer was. */
let last = { card: null as Element | null, x: 0, y: 0 }

/**
 * A card that has made way may still be under the hand, or another one comes under it: they would change places again
 * and again.
 */
function makesWay(card: Element, { clientX: x, clientY: y }: PointerEvent) {
  const moved = Math.hypot(x - last.x, y - last.y)
  if (moved < (card === last.card ? 150 : 20)) return false
  last = { card, x, y }
  return true
}
