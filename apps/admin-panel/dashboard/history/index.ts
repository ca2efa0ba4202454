/** The sales history, ticket by ticket: found again, printed again, taken along as a spreadsheet. */
import { html } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { publish } from '../../../shared/handlers.ts'
import { icon, iconButton } from '../../../shared/icon.ts'
import { busyLabel } from '../../../shared/kit/index.ts'
import { tabButtons } from '../../../shared/kit/tab-buttons.ts'
import { salesSearch, saleTypes } from '../../../shared/sales/filters.ts'
import { pagedSales, salesCount } from '../../../shared/sales/pages.ts'
import { placeOf } from '../place.ts'
import { whenSeen } from '../when-seen.ts'
import {
  _getPeriodRange,
  dashHistoryNav,
  dashRenderHistory,
  history,
  lookFor,
  periods,
  wish,
  years,
} from './data.ts'
import { dashExportHistorialExcel, exportedSoFar } from './export.ts'

// Draws the sales history with its search, filters and export, and publishes its handlers under
// their names. Each control ends in the same place: it changes `wish` and has the list read again
// from the newest sale, and `pagedSales` draws what `history` then holds. The export reads on its
// own and leaves the shown page alone.
publish({ _getPeriodRange, dashRenderHistory, dashHistoryNav, dashExportHistorialExcel })

/**
 * One callback for the life of the module, because lit's `ref` would detach and attach a new one
 * at each draw. The first function starts from the newest sale, the second reads again what
 * `history` has.
 */
const seen = whenSeen(dashRenderHistory, history.readAgain)

/**
 * The search gets `wish` itself, while tabs and year go through `lookFor` with just the key that
 * changes, so the other filters stay. The year arrives as text and is made a number, since the
 * options are compared with `===` and "2024" would match none. The key "history export" has to be
 * the one that `dashExportHistorialExcel` uses, or the button would not show its progress.
 */
export const historyPanel = () => html`
  <section id="dash-history" class="card mt-4 scroll-mt-20 bg-base-100" ${ref(seen)}>
    <div class="grid grid-cols-1 gap-3 p-4">
      <div class="flex flex-wrap items-center gap-3">
        <h2 class="flex-1 text-xl font-bold whitespace-nowrap">Historial de Comandas ${salesCount(history)}</h2>
        ${iconButton('refresh', 'Actualizar', dashRenderHistory)}
        ${salesSearch(wish, {
          id: 'dash-history-search',
          label: 'Buscar ventas',
          placeholder: 'Buscar...',
          find: dashRenderHistory,
        })}
        ${tabButtons('Tipo de venta', saleTypes, wish.type, type => lookFor({ type }))}
      </div>
      <div class="flex flex-wrap items-center gap-3">
        ${tabButtons('Período', periods, wish.period, period => lookFor({ period }))}
        <select
          id="dash-period-year"
          class="select w-auto text-base"
          aria-label="Año"
          @change=${({ target }: Event) => lookFor({ year: Number((target as HTMLSelectElement).value) })}
        >
          ${years.map(year => html`<option .selected=${year === wish.year}>${year}</option>`)}
        </select>
        <button class="btn ml-auto" @click=${dashExportHistorialExcel}>
          ${busyLabel('history export', html`${icon('download')} Exportar Excel`, exportedSoFar())}
        </button>
      </div>
    </div>
    ${pagedSales(history, { placeOf })}
  </section>`
