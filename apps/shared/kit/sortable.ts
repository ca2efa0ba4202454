/**
 * A list whose rows are put into another order: dragged by mouse or finger, or moved with the arrow keys on their grip.
 *
 *   <ul ${sortable({ moved: ids => saveOrder(ids) })}>
 *     ${repeat(rows, row => row.id, row => html`<li data-id=${row.id}>${grip(row.nombre)} …</li>`)}
 *   </ul>
 *
 * `moved` puts the state into the new order and draws it; the list on the page stays as it was drawn until then.
 */
import { html, noChange } from 'lit-html'
import { AsyncDirective } from 'lit-html/async-directive.js'
import { directive, type ElementPart } from 'lit-html/directive.js'
import Sortable, { type SortableEvent } from 'sortablejs'
import { icon } from '../icon.ts'

interface Sorted {
  /** The `data-id`s in their new order. */
  moved: (ids: string[]) => void
  /** What a row is dragged by, where that is not its grip. */
  handle?: string
  /** Cannot be sorted now, as while a search hides some rows. */
  closed?: boolean
  /** Rows are also dropped onto others: held anywhere but by their grip or a control. */
  onto?: Places
}

/** What a row can be dropped onto, by its `data-onto`: each has one. */
interface Places {
  /** What lies under the row now; nothing while that takes none, and when it has been let go. */
  over: (id: string, place?: string) => void
  dropped: (id: string, place: string) => void
}

/** What a row is held by. */
export const grip = (name: string) => html`<button
  class="btn btn-ghost btn-square cursor-grab touch-none"
  type="button"
  data-grip
  title="Arrastrar para reordenar"
  aria-label="Mover ${name} con las flechas"
>${icon('drag_indicator', 'opacity-60')}</button>`

/** A button marked `data-loose` can be pressed, and its row dragged by it. */
const isControl = (pressed: Element) =>
  Boolean(pressed.closest('button:not([data-grip], [data-loose]), input, select, label, a'))

/** The library's types leave it out. */
const originalOf = (event: SortableEvent) => (event as unknown as { originalEvent: Event }).originalEvent

/** The picture of the dragged row lies over open dialogs too. */
function showOnTop(picture: HTMLElement | null) {
  if (!picture) return
  picture.popover = 'manual'
  picture.showPopover()
}

class SortableList extends AsyncDirective {
  private list?: HTMLElement
  private sorting?: Sortable
  private options: Sorted = { moved: () => {} }
  /** The order after a key, until it has been drawn. */
  private stepped?: string[]

  render(_options: Sorted) {
    return noChange
  }

  override update(part: ElementPart, [options]: [Sorted]) {
    this.options = options
    this.list = part.element as HTMLElement
    if (this.sorting) this.sorting.option('disabled', options.closed ?? false)
    else this.begin()
    return noChange
  }

  override disconnected() {
    this.sorting?.destroy()
    this.sorting = undefined
    this.list?.removeEventListener('keydown', this.step)
  }

  override reconnected() {
    this.begin()
  }

  private begin() {
    const list = this.list as HTMLElement
    let after: ChildNode | null = null
    let endDrop: ((letGo: Event) => void) | undefined
    let byGrip = true
    this.sorting = Sortable.create(list, {
      // a row may hold a list of its own
      draggable: '>[data-id]',
      handle: this.options.handle ?? (this.options.onto ? '*' : '[data-grip]'),
      filter: event => Boolean(this.options.onto) && isControl(event.target as Element),
      preventOnFilter: false,
      disabled: this.options.closed ?? false,
      animation: 150,
      ghostClass: 'opacity-30',
      // its own picture of the row, the same for mouse and finger
      forceFallback: true,
      fallbackOnBody: true,
      fallbackTolerance: 5,
      // a swipe over the list scrolls it
      delay: 150,
      delayOnTouchOnly: true,
      onChoose: event => {
        byGrip = Boolean((originalOf(event).target as Element).closest('[data-grip]'))
      },
      onStart: ({ item }: SortableEvent) => {
        after = item.nextSibling
        showOnTop(Sortable.ghost)
        if (!this.options.onto || byGrip) return
        endDrop = this.followDrop(item.dataset.id as string)
        // what it is dropped onto can be read through it
        Sortable.ghost?.style.setProperty('opacity', '0.5')
      },
      onMove: () => !endDrop,
      onEnd: event => {
        const { item, oldIndex, newIndex } = event
        endDrop?.(originalOf(event))
        endDrop = undefined
        const ids = this.ids()
        // back to where it was drawn: the next drawing puts it, and all others, in its new place
        if (after?.isConnected) after.before(item)
        else item.remove()
        if (oldIndex !== newIndex) this.options.moved(ids)
      },
    })
    list.addEventListener('keydown', this.step)
  }

  /** Tells what lies under the row until it is let go. */
  private followDrop(id: string) {
    let place: string | undefined
    let hand = { x: 0, y: 0 }
    const look = () => {
      const under = document.elementFromPoint(hand.x, hand.y)?.closest<HTMLElement>('[data-onto]')
      if (under?.dataset.onto === place) return
      place = under?.dataset.onto
      this.options.onto?.over(id, place)
    }
    const follow = ({ clientX, clientY }: PointerEvent) => {
      hand = { x: clientX, y: clientY }
      look()
    }
    this.options.onto?.over(id)
    document.addEventListener('pointermove', follow)
    // at the edge the list moves under a hand that keeps still
    document.addEventListener('scroll', look, true)
    return ({ type }: Event) => {
      document.removeEventListener('pointermove', follow)
      document.removeEventListener('scroll', look, true)
      this.options.onto?.over(id)
      if (place !== undefined && !type.endsWith('cancel')) this.options.onto?.dropped(id, place)
    }
  }

  private ids = () =>
    [...(this.list as HTMLElement).children].flatMap(row => (row as HTMLElement).dataset.id ?? [])

  private step = (event: KeyboardEvent) => {
    const by = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 }[event.key]
    const held = (event.target as Element).closest('[data-grip]')
    const row = held?.closest<HTMLElement>('[data-id]')
    const id = row?.dataset.id
    if (!by || !id || row.parentElement !== this.list || this.options.closed) return
    event.preventDefault()
    const ids = [...(this.stepped ?? this.ids())]
    const place = ids.indexOf(id)
    if (!(place + by in ids)) return
    ids.splice(place + by, 0, ...ids.splice(place, 1))
    this.stepped = ids
    this.options.moved(ids)
    // a row that changes its place loses the focus: it has it back in the frame that draws it, before the next key
    requestAnimationFrame(() => {
      this.stepped = undefined
      ;(held as HTMLElement).focus()
    })
  }
}
export const sortable = directive(SortableList)
