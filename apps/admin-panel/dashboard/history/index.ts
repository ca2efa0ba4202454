/** What has been sold, ticket by ticket: found again, printed again, taken along as a spreadsheet. */
import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import type { SalesMark } from '../../../../domain/sales/history.ts'
import { publish } from '../../../shared/handlers.ts'
import { icon, iconButton } from '../../../shared/icon.ts'
import { busyLabel } from '../../../shared/kit/index.ts'
import { whenSeen } from '../when-seen.ts'
import { _getPeriodRange, dashHistoryNav, dashRenderHistory, history, look, periods, years } from './data.ts'
import { dashExportHistorialExcel, exportedSoFar } from './export.ts'
import { noSales, salesList } from './rows.ts'

publish({ _getPeriodRange, dashRenderHistory, dashHistoryNav, dashExportHistorialExcel })

const types = { '': 'Todos', Mesa: 'Mesa', 'Para Llevar': 'Llevar', Domicilio: 'Delivery' }

const seen = whenSeen(dashRenderHistory)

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
        ${choices('Tipo de venta', types, history.type, type => look({ type }))}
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
    ${sales()}
  </section>`

let typing = 0

function search(words: string) {
  history.search = words
  clearTimeout(typing)
  typing = window.setTimeout(dashRenderHistory, 350)
}

const choices = <Key extends string>(
  label: string,
  options: Record<Key, string>,
  chosen: Key,
  choose: (key: Key) => unknown,
) => html`<div class="tabs tabs-box max-w-full flex-nowrap overflow-x-auto bg-base-300/60" role="group" aria-label=${label}>
  ${(Object.keys(options) as Key[]).map(
    key => html`<button
      class="tab shrink-0 text-base-content ${key === chosen ? 'tab-active font-semibold' : ''}"
      aria-pressed=${key === chosen}
      @click=${() => choose(key)}
    >${options[key]}</button>`,
  )}
</div>`

function sales() {
  const { shown, failure, at, isReading } = history
  if (failure)
    return noSales(html`No se ha podido leer el historial: ${failure}
      <button class="btn btn-sm ml-2" @click=${dashRenderHistory}>🔄 Reintentar</button>`)
  if (!shown)
    return html`<div class="skeleton m-4 h-96" role="status" aria-label="Cargando historial..."></div>`
  const { ventas, sigue } = shown
  return html`
    <div class="transition-opacity ${isReading ? 'opacity-60' : ''}" aria-busy=${isReading}>
      ${ventas.length ? salesList(ventas) : noSales(sigue ? `Nada desde el ${day(sigue)}.` : 'Sin resultados')}
    </div>
    <nav class="flex flex-wrap items-center gap-2 border-t border-base-300 p-4" aria-label="Páginas del historial">
      <span id="dash-history-footer" class="flex-1 text-sm opacity-75">${whereWeAre()}</span>
      <button id="dash-prev-btn" class="btn" ?disabled=${!at} @click=${turn(-1)}>← Ant.</button>
      <button id="dash-next-btn" class="btn" ?disabled=${!sigue} @click=${turn(1)}>
        ${ventas.length < 20 && sigue ? 'Buscar más atrás →' : 'Sig. →'}
      </button>
    </nav>`
}

const turn = (step: number) => async (event: Event) => {
  const panel = (event.target as Element).closest('section')
  await dashHistoryNav(step)
  panel?.scrollIntoView()
}

const day = ({ antes_de }: SalesMark) => new Date(antes_de).toLocaleDateString('es-ES')

/** How many there are is known at the end. */
function whereWeAre() {
  const { shown, turned, at } = history
  if (!shown?.ventas.length) return nothing
  const { first } = turned[at] ?? { first: 0 }
  const last = first + shown.ventas.length
  return `Mostrando ${first + 1}-${last}${shown.sigue ? '' : ` de ${last}`}`
}
