/** The book of received invoices. */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { fullDate } from '../../../../domain/calendar.ts'
import { sumMoney } from '../../../../domain/money.ts'
import { currency } from '../../../shared/currency.ts'
import { icon, iconButton } from '../../../shared/icon.ts'
import { searchField, submits } from '../../../shared/kit/index.ts'
import { found } from '../../../shared/kit/list.ts'
import { tableView } from '../../../shared/kit/table.ts'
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

/**
 * Draws the book of expense documents, with its filters above and cells that can be changed in
 * place. Opening the tab loads the categories and the rows side by side, and the drawing works
 * from whatever the shared `filters` and `book` hold at that moment. A picker goes through
 * `choose`, which stores the filter, returns to the first page, redraws and loads again. The
 * category and the deductible mark are stored straight from their cells, while the date opens a
 * form first.
 */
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
    ${tableView(book, {
      columns: {
        Fecha: { width: '5.5rem', phone: 'bare', draw: date },
        Nº: {
          width: '6rem',
          phone: 'bare',
          draw: ({ numero_factura }) => html`<span class="text-sm">${numero_factura || '—'}</span>`,
        },
        Proveedor: {
          phone: 'title',
          draw: ({ proveedor, nif }) => html`${proveedor || '—'}
            ${nif ? html`<span class="block text-sm font-normal opacity-75">${nif}</span>` : nothing}`,
        },
        Categoría: { width: '11rem', phone: 'wide', draw: category },
        Base: {
          width: '6rem',
          kind: 'amount',
          phone: 'hidden',
          draw: ({ base_imponible }) => gdMoney(base_imponible),
        },
        [currency().taxName]: {
          width: '5rem',
          kind: 'amount',
          phone: 'hidden',
          draw: ({ iva_total }) => gdMoney(iva_total),
        },
        Total: {
          width: '6rem',
          kind: 'amount',
          phone: 'beside',
          draw: ({ total, iva_total }) => html`${gdMoney(total)}
            <span class="block text-sm opacity-75 @4xl:hidden">${currency().taxName} ${gdMoney(iva_total)}</span>`,
        },
        'Ded.': { width: '2rem', phone: 'bare', draw: deductible },
        '': {
          width: '5.5rem',
          kind: 'buttons',
          draw: expense => [
            original(expense),
            iconButton('delete', 'Eliminar factura', () => gdDeleteFactura(expense.id)),
          ],
        },
      },
      isWide: true,
      empty: 'No hay facturas con estos filtros.',
      sign: 'receipt_long',
    })}`,
}

/**
 * The count and the sum are both taken from one `found(book)` result, so they cannot disagree with
 * each other. A document without a total still counts as a record but adds 0: totals of 12.50,
 * null and 7.50 give 3 records and a sum of 20.
 */
function title() {
  const shown = found(book)
  return html`<div class="mb-3 flex flex-wrap items-baseline gap-x-4 gap-y-1">
    <h2 class="text-lg max-sm:w-full sm:flex-1 font-semibold">Libro de facturas recibidas</h2>
    <p class="opacity-75">${shown.length} registros</p>
    <p>Total: <b class="money">${gdMoney(sumMoney(shown.map(({ total }) => total ?? 0)))}</b></p>
  </div>`
}

/**
 * Goes into the spoken labels of the date, category and deductible controls, which would otherwise
 * sound the same on each row. A missing or empty supplier becomes a dash.
 */
const nameOf = ({ proveedor }: Expense) => proveedor || '—'

/**
 * A document without a date gets the same button, highlighted and worded "Sin fecha", so the
 * missing day can be filled in from here. `fullDate` is reached only when there is a date to
 * format.
 */
const date = (expense: Expense) => html`<button
  class="btn btn-ghost -ml-2 h-11 justify-start px-2 text-sm font-normal tabular-nums
    ${expense.fecha_factura ? '' : 'text-warning-content bg-warning/30'}"
  aria-label="Fecha: ${nameOf(expense)}"
  @click=${() => setDate(expense)}
>${expense.fecha_factura ? fullDate(expense.fecha_factura) : 'Sin fecha'}</button>`

/**
 * A choice by the owner alters the select without lit knowing. `live` compares with what the page
 * really shows, so after a refused change the redraw puts the old option back; without it lit
 * would see the same value as last time and skip it. A null category is matched with the empty
 * option, and `gdUpdateCategoria` turns that empty value into null again.
 */
const category = (expense: Expense) => html`<select
  class="select w-full text-base xl:text-sm"
  aria-label="Categoría: ${nameOf(expense)}"
  @change=${({ target }: Event) => gdUpdateCategoria(expense.id, (target as HTMLSelectElement).value)}
>
  ${Object.entries(categoryChoices('—')).map(
    ([value, words]) =>
      html`<option value=${value} .selected=${live(value === (expense.categoria_id ?? ''))}>${words}</option>`,
  )}
</select>`

/**
 * `live` is needed here as in the category cell: if the change is refused, `expense.deducible`
 * stays as it was and the box must return to it. The visible word is hidden from screen readers
 * because the box already carries its own label.
 */
const deductible = (
  expense: Expense,
) => html`<label class="flex min-h-11 items-center gap-2" title="Deducible">
  <input
    class="checkbox"
    type="checkbox"
    aria-label="Deducible: ${nameOf(expense)}"
    .checked=${live(expense.deducible)}
    @change=${({ target }: Event) => gdUpdateDeducible(expense.id, (target as HTMLInputElement).checked)}
  />
  <span class="@4xl:hidden" aria-hidden="true">Deducible</span>
</label>`

/**
 * Without a file a faded span with the look of a button takes the place, so the delete button
 * beside it stays in line from row to row.
 */
const original = ({ archivo_url }: Expense) =>
  archivo_url
    ? iconButton('visibility', 'Ver factura original', () => openDocument(archivo_url))
    : html`<span class="btn btn-ghost btn-square pointer-events-none opacity-30" title="Sin archivo adjunto">
        ${icon('visibility_off')}<span class="sr-only">Sin archivo adjunto</span>
      </span>`
