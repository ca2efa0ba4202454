/** The book of received invoices. */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { fullDate } from '../../../../domain/calendar.ts'
import { sumMoney } from '../../../../domain/money.ts'
import { icon, iconButton } from '../../../shared/icon.ts'
import { listView, searchField, submits } from '../../../shared/kit/index.ts'
import { found } from '../../../shared/kit/list.ts'
import { thisYear } from '../../today.ts'
import { categoryChoices, loadGastosCategorias } from '../categories.ts'
import { openDocument } from '../document.ts'
import { gdMoney } from '../money.ts'
import { lastYears, picker, quarters } from '../picker.ts'
import type { Tab } from '../tab.ts'
import {
  book,
  choose,
  type Expense,
  filters,
  gdDeleteFactura,
  gdUpdateCategoria,
  gdUpdateDeducible,
  setDate,
} from './data.ts'

export const bookTab: Tab = {
  open: () => Promise.all([loadGastosCategorias(), book.load()]),
  draw: () => html`
    <form class="mb-5 grid grid-cols-2 items-end gap-3 lg:flex" @submit=${submits(book.load)}>
      ${picker({
        label: 'Trimestre',
        value: filters.quarter,
        options: [['auto', 'Trimestre actual'], ...quarters, ['all', 'Todo el año']],
        pick: quarter => choose({ quarter }),
        // all years have no quarter
        closed: !Number(filters.year),
      })}
      ${picker({
        label: 'Año',
        value: filters.year,
        options: [['all', 'Todos'], ...lastYears(thisYear(), 6), ['none', 'Sin fecha']],
        pick: year => choose({ year }),
      })}
      ${picker({
        label: 'Categoría',
        value: filters.category,
        options: Object.entries(categoryChoices('Todas')),
        pick: category => choose({ category }),
      })}
      <div class="grid min-w-0 gap-1.5 text-sm font-medium">
        Proveedor ${searchField(book, 'Filtrar...', { look: 'w-full font-normal' })}
      </div>
      <button class="btn bg-base-100 max-lg:col-span-2">Aplicar</button>
    </form>
    ${title()}
    ${listView(book, {
      draw: row,
      look: 'grid gap-2',
      skeleton: 'h-16',
      empty: 'No hay facturas con estos filtros.',
      sign: 'receipt_long',
    })}`,
}

function title() {
  const shown = found(book)
  return html`
    <div class="mb-3 flex flex-wrap items-baseline gap-x-4 gap-y-1">
      <h2 class="text-lg max-sm:w-full sm:flex-1 font-semibold">Libro de facturas recibidas</h2>
      <p class="opacity-75">${shown.length} registros</p>
      <p>Total: <b class="money">${gdMoney(sumMoney(shown.map(({ total }) => total ?? 0)))}</b></p>
    </div>
    ${
      shown.length
        ? html`<div class="${columns} pb-2 text-sm opacity-75 max-xl:hidden" aria-hidden="true">
            <span>Fecha</span><span>Nº</span><span>Proveedor</span><span>Categoría</span>
            <span class="text-right">Base</span><span class="text-right">IVA</span><span class="text-right">Total</span>
            <span>Ded.</span>
          </div>`
        : nothing
    }`
}

const columns =
  'grid grid-cols-[minmax(0,1fr)_auto] items-center gap-x-3 gap-y-1 px-4 xl:grid-cols-[5.5rem_6.5rem_minmax(0,1fr)_11rem_6rem_5.5rem_6.5rem_2rem_5.5rem]'

/** On a phone whose it is and how much comes first, and below it what is left to be said. */
const row = (expense: Expense) => {
  const { id, fecha_factura, numero_factura, proveedor, nif, base_imponible, iva_total, total } = expense
  const name = proveedor || '—'
  return html`<article class="card ${columns} bg-base-100 py-2" aria-label=${name}>
    <button
      class="btn btn-ghost -ml-2 h-11 justify-start px-2 text-sm font-normal tabular-nums max-xl:order-2 max-xl:justify-self-start
        ${fecha_factura ? '' : 'text-warning-content bg-warning/30'}"
      aria-label="Fecha: ${name}"
      @click=${() => setDate(expense)}
    >${fecha_factura ? fullDate(fecha_factura) : 'Sin fecha'}</button>
    <p class="text-sm wrap-anywhere max-xl:order-2 max-xl:text-right">${numero_factura || '—'}</p>
    <div class="min-w-0">
      <p class="font-medium wrap-anywhere">${name}</p>
      ${nif ? html`<p class="text-sm wrap-anywhere opacity-75">${nif}</p>` : nothing}
    </div>
    <select
      class="select w-full text-base max-xl:order-3 max-xl:col-span-2 xl:text-sm"
      aria-label="Categoría: ${name}"
      @change=${({ target }: Event) => gdUpdateCategoria(id, (target as HTMLSelectElement).value)}
    >
      ${Object.entries(categoryChoices('—')).map(
        ([value, words]) =>
          html`<option value=${value} .selected=${live(value === (expense.categoria_id ?? ''))}>${words}</option>`,
      )}
    </select>
    <p class="money text-right max-xl:hidden">${gdMoney(base_imponible)}</p>
    <p class="money text-right max-xl:hidden">${gdMoney(iva_total)}</p>
    <p class="text-right max-xl:order-1">
      <b class="money">${gdMoney(total)}</b>
      <span class="money block text-sm opacity-75 xl:hidden">IVA ${gdMoney(iva_total)}</span>
    </p>
    <label class="flex min-h-11 items-center gap-2 max-xl:order-4" title="Deducible">
      <input
        class="checkbox"
        type="checkbox"
        aria-label="Deducible: ${name}"
        .checked=${live(expense.deducible)}
        @change=${({ target }: Event) => gdUpdateDeducible(id, (target as HTMLInputElement).checked)}
      />
      <span class="xl:hidden" aria-hidden="true">Deducible</span>
    </label>
    <div class="flex justify-end max-xl:order-4">
      ${original(expense)} ${iconButton('delete', 'Eliminar factura', () => gdDeleteFactura(id))}
    </div>
  </article>`
}

const original = ({ archivo_url }: Expense) =>
  archivo_url
    ? iconButton('visibility', 'Ver factura original', () => openDocument(archivo_url))
    : html`<span class="btn btn-ghost btn-square pointer-events-none opacity-30" title="Sin archivo adjunto">
        ${icon('visibility_off')}<span class="sr-only">Sin archivo adjunto</span>
      </span>`
