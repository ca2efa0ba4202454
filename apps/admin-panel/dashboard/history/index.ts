/** What has been sold, ticket by ticket: found again, printed again, taken along as a spreadsheet. */
import { html } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { publish } from '../../../shared/handlers.ts'
import { icon, iconButton } from '../../../shared/icon.ts'
import { busyLabel } from '../../../shared/kit/index.ts'
import { choices, pagedSales, saleTypes } from '../../../shared/sales/pages.ts'
import { placeOf } from '../place.ts'
import { whenSeen } from '../when-seen.ts'
import {
  _getPeriodRange,
  dashHistoryNav,
  dashRenderHistory,
  history,
  look,
  periods,
  sales,
  years,
} from './data.ts'
import { dashExportHistorialExcel, exportedSoFar } from './export.ts'

publish({ _getPeriodRange, dashRenderHistory, dashHistoryNav, dashExportHistorialExcel })

const seen = whenSeen(dashRenderHistory, sales.readAgain)

export const historyPanel = () => html`
  <section id="dash-history" class="card mt-4 scroll-mt-20 bg-base-100" ${ref(seen)}>
    <div class="grid grid-cols-1 gap-3 p-4">
      <div class="flex flex-wrap items-center gap-3">
        <h2 class="flex-1 text-xl font-bold whitespace-nowrap">Historial de Comandas</h2>
        ${iconButton('refresh', 'Actualizar', dashRenderHistory)}
        <label class="input w-full text-base sm:w-72">
          ${icon('search', 'opacity-60')}
          <input
            id="dash-history-search"
            type="search"
            placeholder="Buscar..."
            aria-label="Buscar ventas"
            autocomplete="off"
            .value=${history.search}
            @input=${({ target }: Event) => search((target as HTMLInputElement).value)}
          />
        </label>
        ${choices('Tipo de venta', saleTypes, history.type, type => look({ type }))}
      </div>
      <div class="flex flex-wrap items-center gap-3">
        ${choices('Período', periods, history.period, period => look({ period }))}
        <select
          id="dash-period-year"
          class="select w-auto text-base"
          aria-label="Año"
          @change=${({ target }: Event) => look({ year: Number((target as HTMLSelectElement).value) })}
        >
          ${years.map(year => html`<option .selected=${year === history.year}>${year}</option>`)}
        </select>
        <button class="btn ml-auto" @click=${dashExportHistorialExcel}>
          ${busyLabel('history export', html`${icon('download')} Exportar Excel`, exportedSoFar())}
        </button>
      </div>
    </div>
    ${pagedSales(sales, { placeOf })}
  </section>`

let typing = 0

function search(words: string) {
  history.search = words
  clearTimeout(typing)
  typing = window.setTimeout(dashRenderHistory, 350)
}
