/** A list of rows from the backend: read, searched, put in order, and shown a page at a time. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { fold } from '../../../domain/fold.ts'
import type { Answer } from '../backend/rows.ts'
import { redraw } from '../draw.ts'
import { icon } from '../icon.ts'
import { oneAtATime } from '../one-at-a-time.ts'
import { notRead, panel } from './notice.ts'
import { searchBox } from './search-box.ts'

export type Order<Row> = ((one: Row, other: Row) => number) | null

interface Source<Row> {
  read: () => PromiseLike<Answer<Row[]>>
  /** What a search looks through. */
  words?: (row: Row) => (string | null)[]
  /** By the words that offer them, the first at first. Null leaves the rows as they were read. */
  orders?: Record<string, Order<Row>>
  perPage?: number
}

export interface List<Row> extends Source<Row> {
  /** Null until they have been read for the first time. A failed reading leaves them as they are. */
  rows: Row[] | null
  failure: string
  search: string
  order?: string
  /** The column by which a table of them is put in order, where somebody has chosen one. */
  sorted?: { by: string; isDown: boolean }
  page: number
  load: () => Promise<void>
}

export function newList<Row>(source: Source<Row>): List<Row> {
  const [order] = Object.keys(source.orders ?? {})
  /** Whoever changes a row on the page puts new `rows`: an answer from before would undo it. */
  async function readAll(): Promise<Answer<Row[]>> {
    const before = list.rows
    const answer = await source.read()
    return list.rows === before ? answer : readAll()
  }
  const load = oneAtATime(async () => {
    list.failure = ''
    redraw()
    const { data, error } = await readAll()
    if (data) list.rows = data
    list.failure = error?.message ?? ''
    redraw()
  })
  const list: List<Row> = { ...source, rows: null, failure: '', search: '', order, page: 0, load }
  return list
}

// ---------------------------------------------------------------- what is shown

export function found<Row>(
  { rows, search, words, orders, order }: List<Row>,
  filter = (_row: Row) => true,
  compare: Order<Row> = orders?.[order ?? ''] ?? null,
) {
  const wanted = fold(search.trim())
  const matching = (rows ?? []).filter(
    row => filter(row) && (!wanted || words?.(row).some(text => fold(text ?? '').includes(wanted))),
  )
  return compare ? matching.toSorted(compare) : matching
}

/** The page that the list is turned to, or its last one when there are fewer by now. */
export function pageOf<Row>({ page, perPage = 60 }: Pick<List<Row>, 'page' | 'perPage'>, rows: Row[]) {
  const last = Math.max(0, Math.ceil(rows.length / perPage) - 1)
  const at = Math.min(page, last)
  const first = at * perPage
  return { at, last, first, rows: rows.slice(first, first + perPage) }
}

// ---------------------------------------------------------------- drawing

/** A list, or another thing with a search of its own. */
interface Searched {
  search: string
  order?: string
  sorted?: List<never>['sorted']
  page?: number
}

/** Changes what is looked for or how it is ordered; the list then begins anew. */
export function turn(list: Searched, changes: Partial<Searched>) {
  Object.assign(list, { page: 0, ...changes })
  redraw()
}

export const searchField = (
  list: Searched,
  placeholder: string,
  { id = '', look = 'flex-1 sm:max-w-72' } = {},
) =>
  searchBox({
    search: list.search,
    placeholder,
    find: search => turn(list, { search }),
    id,
    look: `min-w-0 ${look}`,
    sign: icon('search', 'opacity-60 max-sm:hidden'),
  })

export const orderChoice = <Row>(list: List<Row>) => html`
  <select
    class="select w-auto shrink-0 text-base"
    aria-label="Ordenar"
    @change=${({ target }: Event) => turn(list, { order: (target as HTMLSelectElement).value })}
  >
    ${Object.keys(list.orders ?? {}).map(words => html`<option .selected=${words === list.order}>${words}</option>`)}
  </select>`

export interface Frame<Row> {
  filter?: (row: Row) => boolean
  compare?: Order<Row>
  /** How the rows stand: 'grid gap-4 sm:grid-cols-2'. */
  look: string
  /** What is said when there is nothing to show, under which icon, and what to do next. */
  empty: string
  sign?: string
  next?: unknown
  /** Said while the first rows are on their way; `skeleton` is the height of one of them. */
  loading?: string
  skeleton?: string
  failed?: string
}

interface Shown<Row> extends Frame<Row> {
  /** One row, as a card or a line. */
  draw: (row: Row) => unknown
  /** What else the list needs, as a directive such as `sortable`. */
  held?: unknown
}

export const listView = <Row extends { id: string }>(list: List<Row>, shown: Shown<Row>) =>
  listFrame(
    list,
    shown,
    rows =>
      html`<ul class=${shown.look} ${shown.held ?? nothing}>${repeat(
        rows,
        row => row.id,
        row => html`<li class="min-w-0" data-id=${row.id}>${shown.draw(row)}</li>`,
      )}</ul>`,
  )

/** Around the rows of the page to which the list is turned: what there is to say in their place, and the way to the others. */
export function listFrame<Row>(list: List<Row>, frame: Frame<Row>, draw: (rows: Row[]) => unknown) {
  const { failure } = list
  const { failed = 'No se ha podido cargar la lista.' } = frame
  const rows = found(list, frame.filter, frame.compare)
  return html`<section class="grid scroll-mt-20 gap-4" aria-busy=${!list.rows && !failure}>
    ${notRead(failed, failure, list.load, { isThere: Boolean(list.rows), look: '' })}
    ${!list.rows && !failure ? skeletons(frame) : nothing}
    ${list.rows && !rows.length ? panel(frame.sign ?? 'inbox', frame.empty, '', [frame.next, forget(list)]) : nothing}
    ${draw(pageOf(list, rows).rows)}
    ${pageTurner(list, rows)}
  </section>`
}

/** Leads through the pages of a long list; its section then begins at its top. */
export function pageTurner<Row>(list: List<Row>, rows: Row[]) {
  const { at, last, first, rows: page } = pageOf(list, rows)
  if (!last) return nothing
  const to = (page: number) => (event: Event) => {
    turn(list, { page })
    ;(event.target as Element).closest('section')?.scrollIntoView()
  }
  // beside the button of the support chat, which may float over the window's corner
  return html`<nav class="flex items-center gap-2 lg:pr-12" aria-label="Páginas" data-every-tap>
    <span class="flex-1 text-sm opacity-75">Mostrando ${first + 1}-${first + page.length} de ${rows.length}</span>
    <button class="btn bg-base-100" ?disabled=${!at} @click=${to(at - 1)}>← Ant.</button>
    <button class="btn bg-base-100" ?disabled=${at === last} @click=${to(at + 1)}>Sig. →</button>
  </nav>`
}

const forget = <Row>(list: List<Row>) =>
  list.search
    ? html`<button class="btn btn-ghost" @click=${() => turn(list, { search: '' })}>Borrar la búsqueda</button>`
    : nothing

const skeletons = <Row>({ look, loading = 'Cargando...', skeleton = 'h-24' }: Frame<Row>) => html`
  <p class="sr-only" role="status">${loading}</p>
  <div class=${look}>${Array.from({ length: 6 }, () => html`<div class="skeleton ${skeleton}"></div>`)}</div>`
