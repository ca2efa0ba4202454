/**
 * Sales a page at a time, newest first: the shown page stays until the next one is here.
 *
 *   const sales = salesPages(() => ({ p_locales: [id], p_tipo: 'Mesa' }))
 *   sales.fromNewest()
 *   html`<section>${pagedSales(sales)}</section>`
 */
import { html, nothing } from 'lit-html'
import type { Functions } from '../../../domain/rows.ts'
import type { SalesMark, SalesPage } from '../../../domain/sales/history.ts'
import { backendClient } from '../backend/index.ts'
import type { Answer } from '../backend/rows.ts'
import { redraw } from '../draw.ts'
import { oneAtATime } from '../one-at-a-time.ts'
import { noSales, salesList, salesNotRead } from './list.ts'

interface Turned {
  /** Null for the newest sales. */
  mark: SalesMark | null
  /** How many sales stand before it. */
  first: number
}

type Wanted = Functions['contar_ventas']['args']
type Part = Functions['contar_ventas']['answer']

export type Pages = ReturnType<typeof salesPages>

/** `wanted` is what the database is asked for, each time. */
export function salesPages(wanted: () => Wanted | Promise<Wanted>) {
  const pages = {
    /** The pages that were turned to so far, the last of which is wanted. */
    turned: [{ mark: null, first: 0 }] as Turned[],
    /** Null until it is read; `at` is its place. */
    shown: null as SalesPage | null,
    at: 0,
    isReading: false,
    failure: '',
    /** How many there are in all; null until they are counted. */
    found: null as number | null,
    /** The filters of that count. */
    counted: '',
  }

  let counting: object | undefined

  const load = oneAtATime(async () => {
    pages.isReading = true
    redraw()
    const wish = await wanted()
    const { turned } = pages
    let mark = turned.at(-1)?.mark
    do {
      const { data, error }: Answer<SalesPage> = await backendClient.rpc('historial_ventas', {
        ...wish,
        p_antes_de: mark?.antes_de,
        p_id: mark?.id,
      })
      // somebody has turned on since, and is served next
      if (turned !== pages.turned) return
      // what is rare is looked for month by month
      mark = data?.ventas.length ? null : data?.sigue
      pages.isReading = !!mark
      pages.failure = error?.message ?? ''
      if (data) Object.assign(pages, { shown: data, at: turned.length - 1 })
      redraw()
    } while (mark)
    if (turned.length === 1) count(wish)
  })

  /** Sales of many years take a while: they are counted a part at a time, until somebody looks for something else. */
  async function count(wish: Wanted) {
    const mine = {}
    counting = mine
    const counted = JSON.stringify(wish)
    if (pages.counted !== counted) Object.assign(pages, { counted, found: null })
    let found = 0
    let mark: string | null = null
    do {
      const { data }: Answer<Part> = await backendClient.rpc('contar_ventas', { ...wish, p_antes_de: mark })
      if (!data || counting !== mine) return
      found += data.ventas
      mark = data.sigue
    } while (mark)
    pages.found = found
    redraw()
  }

  function fromNewest() {
    counting = undefined
    pages.turned = [{ mark: null, first: 0 }]
    return load()
  }

  /** To older sales (1) or back to newer ones (-1). */
  async function turn(step: number) {
    const { turned, shown, at } = pages
    // a second tap, before the first has led anywhere
    if (turned.length - 1 !== at) return
    if (step < 0 && at) pages.turned = turned.slice(0, -1)
    else if (step > 0 && shown?.sigue)
      pages.turned = [...turned, { mark: shown.sigue, first: turned[at].first + shown.ventas.length }]
    else return
    return load()
  }

  /** `readAgain` stays on the page where somebody reads. */
  return { pages, fromNewest, turn, readAgain: load }
}

interface Look {
  /** Names the restaurant of a sale where several stand together. */
  placeOf?: Parameters<typeof salesList>[1]
  /** Stands before the newest sales. */
  before?: unknown
}

export function pagedSales(sales: Pages, { placeOf, before }: Look = {}) {
  const { shown, failure, at, isReading } = sales.pages
  if (failure) return salesNotRead(`No se ha podido leer el historial: ${failure}`, sales.fromNewest)
  if (!shown)
    return html`<div class="skeleton m-4 h-96" role="status" aria-label="Cargando historial..."></div>`
  const { ventas, sigue } = shown
  const turn = (step: number) => async (event: Event) => {
    const panel = (event.target as Element).closest('section')
    await sales.turn(step)
    panel?.scrollIntoView()
  }
  const first = at ? undefined : before
  return html`
    <div class="transition-opacity ${isReading ? 'opacity-60' : ''}" aria-busy=${isReading}>
      ${first}
      ${ventas.length ? salesList(ventas, placeOf) : first ? nothing : noSales(sigue ? `Buscando antes del ${day(sigue)}...` : 'Sin resultados')}
    </div>
    <nav class="flex flex-wrap items-center gap-2 border-t border-base-300 p-4" aria-label="Páginas del historial" data-every-tap>
      <span id="dash-history-footer" class="flex-1 text-sm opacity-75">${whereWeAre(sales)}</span>
      <button id="dash-prev-btn" class="btn" ?disabled=${!at} @click=${turn(-1)}>← Ant.</button>
      <button id="dash-next-btn" class="btn" ?disabled=${!sigue || !ventas.length} @click=${turn(1)}>
        ${ventas.length < 20 && sigue ? 'Buscar más atrás →' : 'Sig. →'}
      </button>
    </nav>`
}

const day = ({ antes_de }: SalesMark) => new Date(antes_de).toLocaleDateString('es-ES')

/** At the end they are known, whether they have been counted or not. */
const countOf = ({ pages: { shown, turned, at, found } }: Pages) =>
  shown && !shown.sigue ? (turned[at]?.first ?? 0) + shown.ventas.length : found

function whereWeAre(sales: Pages) {
  const { shown, turned, at } = sales.pages
  if (!shown?.ventas.length) return nothing
  const { first } = turned[at] ?? { first: 0 }
  const count = countOf(sales)
  return `Mostrando ${first + 1}-${first + shown.ventas.length}${count === null ? '' : ` de\u00a0${count}`}`
}

/** Beside the title, where there is room. */
export const salesCount = (sales: Pages) => {
  const count = countOf(sales)
  return count === null
    ? nothing
    : html`<span id="dash-history-count" class="text-base font-normal opacity-75 max-sm:hidden">(${count})</span>`
}
