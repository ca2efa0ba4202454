/** Dragging the cards into another order, by their header. */
import Sortable, { type SortableEvent } from 'sortablejs'
import { arrangeCards } from './columns.ts'
import { letGo, updateInteractionTime } from './hand.ts'
import { page } from './state.ts'

let sorting: Sortable | undefined

export function bindCardSorting(board?: Element) {
  sorting?.destroy()
  sorting = undefined
  if (!board) return
  let after: ChildNode | null = null
  sorting = Sortable.create(board as HTMLElement, {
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
    },
    onMove: () => updateInteractionTime(),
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
