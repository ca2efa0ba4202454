/** Sales in a list, each of which opens its ticket: a line on a wide screen, two on a phone. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import type { Sale } from '../../../domain/sales/history.ts'
import { type WayOfPaying, wayOfPaying } from '../../../domain/ways-of-paying.ts'
import { country } from '../currency.ts'
import { amountIn } from './money.ts'
import { channelOf, momentOfSale, openTicket } from './ticket.ts'

/**
 * Shared by the heading and the rows so that they line up. The seven wide tracks follow the order
 * of the heading's spans, so a new column has to be added here, in the heading and in `row`. Below
 * `lg` there are two tracks, and the heading is hidden.
 */
const columns =
  'grid grid-cols-[minmax(0,1fr)_auto] items-center gap-x-4 px-4 lg:grid-cols-[6.5rem_minmax(0,1.4fr)_6.5rem_minmax(0,1.5fr)_minmax(0,0.9fr)_6.5rem_6rem]'

/**
 * May give text or a template; anything falsy leaves the line out.
 */
type Place = (sale: Sale) => unknown

/** `placeOf` names the restaurant of a sale where several stand together. */
export const salesList = (sales: Sale[], placeOf: Place = () => '') => html`
  <div class="${columns} py-2 text-sm opacity-75 max-lg:hidden" aria-hidden="true">
    <span>Fecha</span><span>Mesa / Canal</span><span>Tipo</span><span>Pago</span><span>Cajero</span><span>Estado</span>
    <span class="text-right">Total</span>
  </div>
  <ul class="divide-y divide-base-300 border-t border-base-300">${repeat(
    sales,
    ({ id, movido_el }) => `${id} ${movido_el}`,
    sale => html`<li>${row(sale, placeOf)}</li>`,
  )}</ul>`

/**
 * On a phone four parts remain: name and total on the first line, then moment with method, and the
 * state. The state comes earlier in the markup, and `order-last` moves it behind the others.
 */
const row = (sale: Sale, placeOf: Place) => {
  const place = placeOf(sale)
  // A cancelled sale is faint, its amount is struck through and its tooltip gives the reason. This
  // goes before the red of negative amounts, which are not struck through.
  const isLost = sale.clase === 'cancelada'
  const when = momentOfSale(sale, { year: undefined })
  // Written once for both layouts: "Mixto" becomes "🔀 Mixto", and a sale without a method gets a
  // dash.
  const method = sale.metodo_pago ? `${signOf(sale.metodo_pago)} ${sale.metodo_pago}` : '—'
  return html`<button
    class="${columns} w-full cursor-pointer py-2.5 text-left hover:bg-base-200 ${isLost ? 'opacity-75' : ''}"
    title=${isLost ? `Motivo: ${sale.motivo || 'Sin motivo'}` : 'Ver el ticket'}
    @click=${() => openTicket(sale)}
  >
    <span class="tabular-nums max-lg:hidden">${when}</span>
    <span class="min-w-0">
      <span class="block truncate font-medium">${sale.cliente ?? channelOf(sale)}</span>
      <span class="flex items-center gap-1.5 text-sm">
        <span class="truncate opacity-75">${[numberOf(sale), sale.cliente && sale.numero_mesa && channelOf(sale)].filter(Boolean).join(' · ')}</span>
        ${sale.base_imponible === null ? nothing : fiscalMark()}
      </span>
      ${place ? html`<span class="block text-sm font-medium wrap-anywhere">${place}</span>` : nothing}
    </span>
    <span class="max-lg:hidden">${sale.tipo}</span>
    <span class="truncate max-lg:hidden">${method}</span>
    <span class="truncate max-lg:hidden">${sale.cajero ?? '—'}</span>
    <span class="max-lg:order-last max-lg:justify-self-end max-lg:text-sm">${state(sale)}</span>
    <span class="money text-right ${isLost ? 'text-error line-through' : sale.importe < 0 ? 'text-error' : ''}">
      ${amountIn(sale, sale.importe)}
    </span>
    <span class="truncate text-sm opacity-75 lg:hidden">${when} · ${method}</span>
  </button>`
}

/** A ticket of the fiscal chain was issued for it. */
const fiscalMark = () => html`<span
  class="badge badge-xs shrink-0 border-0 bg-info/15"
  title="${country().isVerifactu ? 'Ticket Verifactu' : 'Ticket fiscal'} correlativo con hash encadenado"
>${country().isVerifactu ? 'VF' : 'TF'}</span>`

/**
 * Ways that are not listed get the 💰 of `signOf`.
 */
const signs: Partial<Record<WayOfPaying, string>> = { cash: '💵', card: '💳', web: '💳', phone: '📲' }

/**
 * "Mixto" is tested first, since it stands for no single way of paying.
 */
const signOf = (method: string) => (method === 'Mixto' ? '🔀' : (signs[wayOfPaying(method)] ?? '💰'))

/**
 * Without a ticket number the first six characters of the id stand in: "a1b2c3d4" gives "#a1b2c3".
 */
const numberOf = ({ numero_ticket, id }: Sale) => `#${numero_ticket ?? id.slice(0, 6)}`

/**
 * The first match wins, so the order matters. `rectificarTicket` sets both `corregido_por` and
 * `devuelto_el`, and such a sale reads "devuelto"; "rectificado" is left for one that was
 * corrected without a date of return. The class is tested before both.
 */
function state({ clase, devuelto_el, corregido_por }: Sale) {
  if (clase === 'devolucion') return html`<span class="badge badge-soft badge-error">devolución</span>`
  if (clase === 'cancelada') return html`<span class="badge badge-ghost">cancelada</span>`
  if (clase === 'pendiente') return html`<span class="badge border-0 bg-info/15">pendiente</span>`
  if (devuelto_el) return html`<span class="badge badge-soft badge-error">devuelto</span>`
  if (corregido_por) return html`<span class="badge badge-soft badge-warning">rectificado</span>`
  return html`<span class="opacity-75">pagado</span>`
}

/** In the place of sales that are not there. */
export const noSales = (words: unknown) =>
  html`<p class="border-t border-base-300 px-4 py-10 text-center">${words}</p>`

/**
 * `retry` is bound directly to the click and so receives the event as its argument; a function
 * with a parameter of its own needs wrapping.
 */
export const salesNotRead = (words: string, retry: () => unknown) =>
  noSales(html`${words} <button class="btn btn-sm ml-2" @click=${retry}>🔄 Reintentar</button>`)
