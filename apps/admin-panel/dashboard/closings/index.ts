/** The closings of the tills: what each has counted, and the tickets behind it. */
import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { otherWays } from '../../../../domain/countries.ts'
import { closingTicket, salesByWay, signed, whoseSales } from '../../../../domain/tickets/register-tickets.ts'
import { stamp } from '../../../../domain/tickets/texts.ts'
import { country } from '../../../shared/currency.ts'
import { readSettings } from '../../../shared/dining-room/reads.ts'
import { restaurant } from '../../../shared/dining-room/restaurant.ts'
import { publish } from '../../../shared/handlers.ts'
import { icon } from '../../../shared/icon.ts'
import { busyLabel } from '../../../shared/kit/index.ts'
import { barReceipts, printReceipt } from '../../../shared/printing/receipts.ts'
import { type ClosingOfTill, reportMoneyOf, showClosing } from '../../../shared/sales/closing.ts'
import { noSales, salesList, salesNotRead } from '../../../shared/sales/list.ts'
import { amountIn } from '../../../shared/sales/money.ts'
import { managedIds } from '../../restaurants/list.ts'
import { exportedSoFar, exportSales } from '../history/export.ts'
import { placeOf } from '../place.ts'
import { whenSeen } from '../when-seen.ts'
import { closingCharts, loadCierreCharts } from './charts.ts'
import {
  closings,
  dashCierresNav,
  dashLoadCierres,
  dashToggleCierreComandas,
  lastPage,
  perPage,
  readClosings,
  readTickets,
  typedDays,
} from './data.ts'
import { searchResults, searchTicketByNumber, ticketSearch } from './search.ts'

// Draws the closings section of the dashboard, its date fields, ticket search, table and charts,
// and answers its buttons. The state lives in `closings`: the two dates, the page of rows, the
// total, a failure and the unfolded closings by id. The handlers write to it or call the loaders,
// and the templates read it afresh at each draw, so nothing is handed down but the single closing.
// A click on a row unfolds it, `inside` then shows its tickets, and from there the Z report can be
// opened and printed. The ticket search keeps its own state and is joined to this one only when
// the filter is cleared.
publish({ dashLoadCierres, dashClearCierresFiltro, dashCierresNav, dashToggleCierreComandas })
publish({ searchTicketByNumber, dashExportCierresExcel })

/**
 * Clears the ticket search along with the dates. With an empty number `searchTicketByNumber`
 * resets its state, redraws and returns before it asks the backend, so its promise needs no
 * waiting; what the caller gets is the reload of the closings.
 */
function dashClearCierresFiltro() {
  // The object is changed in place because the other module and the date fields hold the same one,
  // and an imported binding can't be assigned anew.
  Object.assign(closings, { from: '', to: '' })
  searchTicketByNumber('')
  return dashLoadCierres()
}

/**
 * Exports the tickets, not the closings themselves. Period and file name are made from the dates
 * as they stand at the click: with only the first one filled, the period ends in "a —" and the
 * file name in "__hoy.csv".
 */
function dashExportCierresExcel() {
  const { from, to } = closings
  // The same key stands in the `busyLabel` of the export button below, and the two have to change
  // together. `exportSales` gathers the sales newest first and turns them round at the end because
  // of `isOldestFirst`.
  return exportSales('closings export', {
    wanted: { p_locales: managedIds(), ...typedDays() },
    period: from || to ? `${from || '—'} a ${to || '—'}` : 'Todo el historial',
    file: from ? `cierres-${from}__${to || 'hoy'}.csv` : 'cierres-todos.csv',
    isOldestFirst: true,
  })
}

/**
 * Made once for the module and not inside the template: lit's `ref` takes a new callback for a
 * change, and would let go of the element and hand it over again at each draw. Both ways of
 * reading bring the charts along, so that they don't lag behind the list.
 */
const seen = whenSeen(
  () => Promise.all([dashLoadCierres(), loadCierreCharts()]),
  () => Promise.all([readClosings(), loadCierreCharts()]),
)

/**
 * The found tickets stand above the list and don't replace it, as each has its own state. The
 * charts come after the section as a sibling, outside its card.
 */
export const closingsPanel = () => html`
  <section id="dash-closings" class="card mt-4 scroll-mt-20 overflow-hidden bg-base-100" ${ref(seen)}>
    <div class="flex flex-wrap items-center gap-3 p-4">
      <h2 class="min-w-0 flex-1 basis-64 text-xl font-bold">
        Historial de Cierres de Caja
        <span id="cierres-count" class="font-sans text-sm font-normal whitespace-nowrap opacity-75">${count()}</span>
      </h2>
      ${ticketSearch()}
      <div class="flex min-w-0 flex-wrap items-center gap-2">
        <div class="flex items-center gap-2 max-sm:w-full max-sm:gap-1">
          ${dateField('from', 'Desde')} <span>a</span> ${dateField('to', 'Hasta')}
        </div>
        <button class="btn" @click=${dashLoadCierres}>Filtrar</button>
        <button class="btn btn-ghost" @click=${dashClearCierresFiltro}>Limpiar</button>
        <button class="btn" title="Exportar los tickets entre estas fechas" @click=${dashExportCierresExcel}>
          ${busyLabel('closings export', html`${icon('download')} Excel`, exportedSoFar())}
        </button>
      </div>
    </div>
    ${searchResults()} ${list()}
  </section>
  ${closingCharts()}`

/**
 * A total of null means that no count has been read. If that is due to a failure the heading stays
 * empty, since `list` already tells the reason; otherwise it says that it is loading. Zero is a
 * real answer and gives "0 cierres".
 */
const count = () => {
  const { total, failure } = closings
  if (total === null) return failure ? '' : 'Cargando...'
  return total === 1 ? '1 cierre' : `${total} cierres`
}

/**
 * `side` is both the key in `closings` and the end of the element's id. A change only stores the
 * date: the list is read again by the "Filtrar" button, while the export takes the stored dates
 * directly.
 */
const dateField = (side: 'from' | 'to', label: string) => html`<input
  id="cierres-${side}"
  type="date"
  class="input w-37 text-base max-sm:w-auto max-sm:min-w-0 max-sm:flex-1 max-sm:px-2"
  aria-label=${label}
  .value=${closings[side]}
  @change=${({ target }: Event) => {
    closings[side] = (target as HTMLInputElement).value
  }}
/>`

/**
 * The order of the checks matters. After a failed first read the total is still null, so the
 * failure has to be asked for before the skeleton, or the loading state would hide the message and
 * its retry. Rows are looked at last, once it is known that something was read.
 */
function list() {
  const { total, failure, rows, page } = closings
  if (failure) return salesNotRead(`No se han podido leer los cierres: ${failure}`, dashLoadCierres)
  if (total === null)
    return html`<div class="skeleton m-4 h-48" role="status" aria-label="Cargando cierres..."></div>`
  if (!rows.length) return noSales('Sin cierres registrados en este periodo')
  // Pages count from zero, the footer from one. Were `perPage` 20, page 2 with 7 rows would start
  // at 40 and read "41-47"; adding the length of the rows, not `perPage`, keeps a short last page
  // right.
  const first = page * perPage
  // The header cells have to match the cells of `row` in number and order, as nothing but the
  // shared grid ties them together. Page 0 switches the back button off, `lastPage()` the forward
  // one.
  return html`
    <div class="${columns} py-2 text-sm opacity-75 max-xl:hidden" aria-hidden="true">
      <span>Fecha Cierre</span>
      ${[
        'Total Vendido',
        'Efectivo',
        'Tarjeta',
        otherWays(country()),
        'Mesa',
        'Llevar',
        'Domicilio',
        'Cmds',
      ].map(words => html`<span class="text-right">${words}</span>`)}
      <span>Caja · Cajero</span><span class="text-right">Dif.</span>
    </div>
    <ul class="divide-y divide-base-300 border-t border-base-300">${rows.map(closing => html`<li>${row(closing)}</li>`)}</ul>
    <nav class="flex items-center gap-2 border-t border-base-300 p-4" aria-label="Páginas de cierres" data-every-tap>
      <span id="cierres-footer" class="flex-1 text-sm opacity-75">
        Mostrando ${first + 1}-${first + rows.length} de ${total}
      </span>
      <button id="cierres-prev-btn" class="btn" ?disabled=${!page} @click=${() => dashCierresNav(-1)}>← Ant.</button>
      <button id="cierres-next-btn" class="btn" ?disabled=${page >= lastPage()} @click=${() => dashCierresNav(1)}>
        Sig. →
      </button>
    </nav>`
}

/**
 * From xl up there are eleven columns: date, total, the six of `parts`, the count of tickets, the
 * till and the difference. A further entry in `parts` needs a higher `repeat(6)` and another word
 * in the header. Below xl two columns remain, and the hidden amounts appear in the unfolded
 * closing instead.
 */
const columns =
  'grid grid-cols-[minmax(0,1fr)_auto] items-center gap-x-3 px-4 xl:grid-cols-[11.5rem_7rem_repeat(6,minmax(0,1fr))_3rem_minmax(0,1.5fr)_4.5rem]'

/** A closing is told by what was sold. */
function parts(closing: ClosingOfTill): [string, number | null][] {
  const { cash, card, others } = salesByWay(closing)
  // The order is that of the header words in `list`. `row` drops the labels and goes by position
  // alone; `inside` shows them. Null passes through, and both draw it as zero.
  return [
    ['Efectivo', cash],
    ['Tarjeta', card],
    [otherWays(country()), others],
    ['Mesa', closing.total_mesa],
    ['Llevar', closing.total_takeaway],
    ['Domicilio', closing.total_domicilio],
  ]
}

function row(closing: ClosingOfTill) {
  const { id, zona_horaria: timeZone, terminal_id, cajero_nombre, num_comandas } = closing
  // A missing difference counts as zero and is drawn muted; above zero it is green, below zero
  // red.
  const difference = closing.diferencia ?? 0
  // Being in the map is enough to be open, whatever the entry holds, so a row can unfold while its
  // tickets are still on their way.
  const isOpen = closings.unfolded.has(id)
  const place = placeOf(closing)
  // The unfolded part follows the button as a sibling: it has buttons of its own, and HTML allows
  // none inside another. The closing's own time zone goes to `stamp`, since restaurants in one
  // list may lie in different ones.
  return html`
    <button
      class="${columns} w-full cursor-pointer py-3 text-left hover:bg-base-200"
      title="Haz clic para ver los tickets de este cierre"
      aria-expanded=${isOpen}
      @click=${() => dashToggleCierreComandas(id)}
    >
      <span class="flex min-w-0 items-center gap-1 font-medium">
        ${icon('chevron_right', `-ml-1 transition-transform ${isOpen ? 'rotate-90' : ''}`)}
        <span class="min-w-0">
          <span class="whitespace-nowrap tabular-nums">${stamp(closing.cerrado_el, { year: '2-digit', timeZone })}</span>
          ${place ? html`<span class="block text-sm wrap-anywhere">${place}</span>` : nothing}
        </span>
        ${closing.cerrado_automaticamente ? html`<span class="badge badge-sm">Auto</span>` : nothing}
      </span>
      <span class="text-right">
        <span class="money block">${amountIn(closing, closing.total_ventas ?? 0)}</span>
        <span class="block text-xs opacity-75">${whoseSales}</span>
      </span>
      ${parts(closing).map(
        ([, amount]) =>
          html`<span class="text-right tabular-nums max-xl:hidden">${amountIn(closing, amount ?? 0)}</span>`,
      )}
      <span class="text-right tabular-nums max-xl:hidden">${num_comandas ?? '—'}</span>
      <span class="min-w-0 max-xl:flex max-xl:gap-1 max-xl:pl-6 max-xl:text-sm">
        <span class="block truncate font-medium">${terminal_id || 'Caja 1'}</span>
        <span class="block truncate opacity-75">${cajero_nombre || '—'}</span>
      </span>
      <span
        class="text-right tabular-nums max-xl:text-sm
          ${difference > 0 ? 'font-bold text-success' : difference < 0 ? 'font-bold text-error' : 'opacity-75'}"
      >${signed(difference, closing.decimales)}${closing.simbolo}</span>
    </button>
    ${isOpen ? inside(closing) : nothing}`
}

function inside(closing: ClosingOfTill) {
  // A missing entry, or one without tickets, reads as null tickets and no failure, which is drawn
  // as loading. An empty list of sales is something else: it was read and held nothing.
  const { tickets = null, failure = '' } = closings.unfolded.get(closing.id) ?? {}
  // A failure takes the place of the tickets and offers to read them again. The button for more
  // stays as long as the last answer carries `sigue`.
  return html`<div class="border-t border-base-300 bg-base-200/50">
    <div class="flex flex-wrap items-center gap-3 px-4 py-3">
      <dl class="grid flex-1 grid-cols-3 gap-3 max-sm:min-w-full xl:hidden">${parts(closing).map(
        ([label, amount]) => html`<div>
          <dt class="text-sm opacity-75">${label}</dt>
          <dd class="tabular-nums">${amountIn(closing, amount ?? 0)}</dd>
        </div>`,
      )}</dl>
      <button class="btn max-sm:w-full xl:ml-auto" @click=${() => openReport(closing)}>
        ${icon('receipt_long')} Informe Z
      </button>
    </div>
    ${
      failure
        ? salesNotRead('Error al descargar los tickets del servidor.', () => readTickets(closing.id))
        : !tickets
          ? noSales('Cargando tickets de este cierre...')
          : tickets.ventas.length
            ? salesList(tickets.ventas, placeOf)
            : noSales('No hay tickets registrados en esta sesión.')
    }
    ${
      tickets?.sigue
        ? html`<button class="btn btn-ghost w-full" @click=${() => readTickets(closing.id)}>Ver más tickets</button>`
        : nothing
    }
  </div>`
}

/** As the till shows and prints it. */
async function openReport(closing: ClosingOfTill) {
  // With several restaurants in the list each row can belong to another one, so the closing's own
  // goes into the shared state before the settings are asked for.
  restaurant.id = closing.local_id
  // Not awaited: the report opens while the settings are being read.
  void readSettings()
  // The ticket is put together inside the callbacks, when printing is asked for, and not when the
  // report opens.
  await showClosing(closing, () =>
    printReceipt('Ticket Cierre Z', async () => closingTicket(closing, reportMoneyOf(closing)), barReceipts),
  )
}
