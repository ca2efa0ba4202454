/** The review of a document: what was read on it, and the owner's answers before it is stored. */
import { html, nothing } from 'lit-html'
import { shortDate } from '../../../../domain/calendar.ts'
import type { ExpenseLine, ExpenseReading } from '../../../../domain/expense-reading.ts'
import { currency, formatPrice } from '../../../shared/currency.ts'
import { icon } from '../../../shared/icon.ts'
import { busyLabel, change, choice, isBusy, submits, text, toggle } from '../../../shared/kit/index.ts'
import { note } from '../../note.ts'
import { categoryChoices, gdIsCategoryForEscandallos } from '../categories.ts'
import { dateField } from '../date-field.ts'
import { openPicture } from '../document.ts'
import { gdMoney } from '../money.ts'
import { changeDate, pending, review, saveGestorInvoice } from './reading.ts'

/**
 * Draws the review form from two sources. What was read (supplier, tax number, sums, product
 * lines) comes from the reading and is shown as it is, while the date, category and other answers
 * live in the shared review form, so the date in the header follows a correction made below. The
 * duplicate check has three outcomes: false shows nothing, true warns of a duplicate, and a value
 * that is neither says that the check could not be made. Base and tax are added up over the three
 * rates, so bases of 10, 20 and 100 show 130, but the total is the one read. Submitting hands over
 * to saveGestorInvoice.
 */
export const result = (read: ExpenseReading) => html`
  <form class="grid gap-4" novalidate @submit=${submits(saveGestorInvoice)}>
    <header class="flex items-start gap-3">
      <div class="min-w-0 flex-1">
        <span class="badge badge-primary badge-sm">AI</span>
        <h2 class="text-xl font-bold wrap-anywhere">${read.proveedor || 'Proveedor Desconocido'}</h2>
        <p class="text-sm opacity-75 wrap-anywhere">
          ${[review.values.fecha ? shortDate(review.values.fecha) : 'Sin fecha', read.nif].filter(Boolean).join(' · ')}
        </p>
      </div>
      <button
        class="btn btn-square"
        type="button"
        title="Ver el archivo original"
        aria-label="Ver el archivo original"
        @click=${() => openPicture('Vista previa factura', pending.picture)}
      >
        ${icon('visibility')}
      </button>
    </header>
    ${pending.isTrial ? note('science', 'text-info', 'Leído por el lector de prueba: es un documento de muestra.') : nothing}
    ${
      pending.isDuplicate === false
        ? nothing
        : note(
            'content_copy',
            'text-warning',
            pending.isDuplicate
              ? 'Esta factura parece duplicada: mismo proveedor, fecha e importe.'
              : 'No se ha podido comprobar si esta factura ya está guardada.',
          )
    }
    <dl class="grid grid-cols-[1fr_auto] gap-x-4 gap-y-1">
      ${amount('Base imponible', read.base_4 + read.base_10 + read.base_21)}
      ${amount(`${currency().taxName} (desglosado)`, read.iva_4 + read.iva_10 + read.iva_21)}
      ${amount('Total factura', read.total, 'text-lg font-bold')}
    </dl>
    ${reviewFields()}
    ${read.lineas.length ? products(read.lineas) : nothing}
    <button class="btn btn-primary btn-lg" aria-busy=${isBusy('gestor-save')}>
      ${busyLabel('gestor-save', 'CONFIRMAR Y GUARDAR', 'Guardando...')}
    </button>
  </form>`

/**
 * Gives a bare dt and dd without a wrapper, because the two must be direct children of the
 * two-column grid in the dl above. The look goes on both, so that label and sum of the total row
 * match.
 */
const amount = (label: string, sum: number, look = '') =>
  html`<dt class=${look}>${label}</dt><dd class="money text-right ${look}">${gdMoney(sum)}</dd>`

/**
 * The change handlers sit on the wrappers and catch the event as it bubbles up from the control
 * inside. followCategory reads the category out of review, so the choice must have stored the new
 * value by then.
 */
const reviewFields = () => html`
  <div class="grid gap-4 sm:grid-cols-2">
    <div class="sm:col-span-2" @change=${followCategory}>
      ${choice(review, 'categoria', { label: 'Categoría de gasto', options: categoryChoices() })}
    </div>
    <div class="sm:col-span-2">
      ${toggle(review, 'escandallos', {
        label: 'Usar productos en escandallos',
        hint: 'Marca si las líneas de esta factura son ingredientes de cocina o bebidas. Se autoajusta según la categoría.',
      })}
    </div>
    <div @change=${changeDate}>${dateField(review)}</div>
    ${text(review, 'numero', { label: 'Nº factura', placeholder: 'F-001/2026', most: 60, atOnce: false })}
    <div class="sm:col-span-2">
      ${choice(review, 'deducible', { label: 'Deducible', options: { true: 'Sí', false: 'No' } })}
    </div>
  </div>`

/**
 * Each change of category sets the switch again, also over an answer the owner gave by hand. To
 * differ from the category, the switch has to be set after it.
 */
const followCategory = () =>
  change(review, 'escandallos', gdIsCategoryForEscandallos(review.values.categoria))

/**
 * Called only with at least one line, so it has no words for an empty list. The total of a line is
 * the one read, not quantity times price. The list scrolls within its own height, and the tabindex
 * lets a keyboard reach and scroll it.
 */
const products = (lines: ExpenseLine[]) => html`
  <section>
    <h3 class="mb-1 font-medium">Desglose de productos</h3>
    <ul class="max-h-96 divide-y divide-base-300 overflow-y-auto" tabindex="0">
      ${lines.map(
        ({
          producto,
          cantidad,
          unidad,
          precio_unitario,
          total,
        }) => html`<li class="flex items-baseline gap-3 py-2">
          <span class="min-w-0 flex-1">
            <span class="wrap-anywhere">${producto}</span>
            <span class="block text-sm opacity-75">${cantidad} ${unidad} x ${formatPrice(precio_unitario)}</span>
          </span>
          <span class="money">${formatPrice(total)}</span>
        </li>`,
      )}
    </ul>
  </section>`
