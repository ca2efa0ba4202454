/** A long list with its search, by virtual scrolling: its rows have one height, and only what is in sight is drawn. */
import { html, noChange } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { redraw } from '../draw.ts'

interface LongList {
  search: string
  /** How far it was scrolled when its rows were chosen, in pixels. */
  top: number
  isAtTop: boolean
  element?: Element
  /** How many rows show what the search has found; the others follow, some with every frame. */
  ready: number
  /** The search whose rows it showed last. */
  shownSearch?: string
  place?: (element?: Element) => void
}

export const newLongList = (): LongList => {
  const list: LongList = { search: '', top: 0, isAtTop: true, ready: 0 }
  // when it comes back, it stands where it was left; its rows are drawn by then
  list.place = element => {
    list.element = element
    queueMicrotask(() => element?.scrollTo(0, list.top))
  }
  return list
}

/** Rows beyond both edges, so that none is missing while a finger moves the list. */
const spare = 6
/** Rows that change in one frame, so that a letter shows at once. */
const portion = 6

export function longList<Row>(list: LongList, rows: Row[], draw: (row: Row) => unknown) {
  if (list.search !== list.shownSearch) beginAtTop(list)
  const height = innerWidth < 1536 ? 72 : 92
  const inSight = Math.ceil(innerHeight / height)
  // as many elements take turns: a search only changes their words, and scrolling leaves those in sight alone
  const drawn = inSight + 2 * spare
  if (list.ready < drawn) {
    list.ready += portion
    redraw()
  }
  const top = Math.max(0, Math.min(Math.floor(list.top / height), rows.length - inSight))
  const first = Math.max(0, top - spare)
  return html`<div
    class="min-h-0 flex-1 overflow-y-auto"
    ${ref(list.place)}
    @scroll=${({ currentTarget }: Event) => {
      const { scrollTop } = currentTarget as Element
      list.isAtTop = scrollTop === 0
      if (Math.abs(scrollTop - list.top) < (height * spare) / 2) return
      list.top = scrollTop
      redraw()
    }}
  >
    <ul style="height:${rows.length * height}px;padding-top:${first * height}px">
      ${repeat(
        rows.slice(first, top + inSight + spare),
        (_, place) => (first + place) % drawn,
        (row, place) => html`<li class="contain-strict" style="height:${height}px">
          ${place < list.ready ? draw(row) : noChange}
        </li>`,
      )}
    </ul>
  </div>`
}

function beginAtTop(list: LongList) {
  list.shownSearch = list.search
  list.top = 0
  list.ready = 0
  // scrolling has the page laid out at once, for every letter
  if (!list.isAtTop) list.element?.scrollTo(0, 0)
}
