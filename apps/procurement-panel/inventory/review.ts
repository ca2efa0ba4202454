/** The review of an invoice, line by line, with the ingredient whose price each one tells. */
import { html, nothing } from 'lit-html'
import { sumMoney } from '../../../domain/money.ts'
import {
  hasUnitOf,
  type InvoiceLine,
  ingredientsOf,
  type ReviewedLine,
} from '../../../domain/supplier-invoices.ts'
import { formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { unitPriceIn, unitPriceText } from '../../shared/kit/index.ts'
import { table } from '../../shared/kit/table.ts'
import { ingredients } from '../data.ts'

/**
 * One line of the invoice with what the person has decided about it. The select and the price
 * field of reviewTable write straight into this object, so it has to outlive a redraw.
 */
interface Row {
  /**
   * Made once in newReview. It stays the same through redraws and repeated confirmations, and
   * reviewed passes it on with the line.
   */
  id: string
  line: InvoiceLine
  /** Empty for a new one. */
  ingredient: string
  /** The price as it was typed; null until somebody does. */
  typed: string | null
}

/**
 * Held by the scanner while the invoice is under review and thrown away with it; nothing in here
 * is stored before the import.
 */
export interface Review {
  rows: Row[]
  /** The stand-in has read its sample. */
  isTrial: boolean
}

export const newReview = (lines: InvoiceLine[], isTrial: boolean): Review => ({
  rows: lines.map(line => ({ id: idempotencyKey(), line, ingredient: '', typed: null })),
  isTrial,
})

/** A price below nothing is a slip of the finger: whose it is. */
export const wronglyPriced = ({ rows }: Review) =>
  rows.find(({ typed }) => unitPriceIn(typed ?? '') < 0)?.line.name

/**
 * Swaps the typed text for a number. An untouched field and text that is no number both end as 0.
 * A typed -3 becomes 0 too: wronglyPriced stops it before an import, but the table calls this at
 * each drawing, while such a price may still stand in its field.
 */
export const reviewed = ({ rows }: Review): ReviewedLine[] =>
  rows.map(({ typed, ...row }) => ({ ...row, price: Math.max(0, unitPriceIn(typed ?? '') || 0) }))

/**
 * The ingredient each line would go to is worked out anew at each drawing, from the catalogue and
 * the choices made so far, so the notes beneath the select follow both.
 */
export function reviewTable(review: Review) {
  const catalogue = ingredients.rows ?? []
  // One target is expected for each line and in the same order, since the next step joins them by
  // position.
  const targets = ingredientsOf(reviewed(review), catalogue)
  // The copy is for drawing, and row beside it is the object of the review itself. Handlers must
  // write to row: a change to the copy would be gone at the next drawing.
  const rows = review.rows.map((row, place) => ({ ...row, row, target: targets[place] }))
  // Tells a target that already exists from one still to be created. A line left on "Crear nuevo"
  // whose target is known gets the note that its price will be changed instead.
  const isKnown = (id: string) => catalogue.some(one => one.id === id)
  type Shown = (typeof rows)[number]

  // Inside the change handler target is the select element and hides the ingredient of the same
  // name outside. The redraw is needed because another ingredient may be bought in another unit,
  // which changes the note and the price field.
  const link = ({ row, line, target }: Shown) => html`<select
      class="select w-full text-base"
      aria-label="Vincular ${line.name} con"
      @change=${({ target }: Event) => {
        // a price that was typed is one of the ingredient before
        Object.assign(row, { ingredient: (target as HTMLSelectElement).value, typed: null })
        redraw()
      }}
    >
      <option value="">+ Crear nuevo: ${line.name}</option>
      ${catalogue.map(({ id, nombre }) => html`<option value=${id} .selected=${id === row.ingredient}>${nombre}</option>`)}
    </select>
    ${!row.ingredient && isKnown(target.id) ? note(`Ya está en el catálogo: se cambia su precio.`) : nothing}
    ${hasUnitOf(line, target) ? nothing : note(otherUnit(line, target.unidad_compra || 'Ud'))}`

  // With matching units the field shows the invoice's price; otherwise it is empty and names the
  // unit wanted, such as "por Caja". The price shown is not copied into typed, which stays null
  // until somebody types. A cleared field holds an empty text, not null, so the invoice's price
  // does not jump back in. Typing calls no redraw, as nothing else in the table is drawn from it.
  const price = ({ row, line, target }: Shown) => html`<input
    class="input money w-full text-right text-base"
    inputmode="decimal"
    autocomplete="off"
    aria-label="Precio de ${line.name}"
    placeholder=${hasUnitOf(line, target) ? unitPriceText(line.price) : `por ${target.unidad_compra || 'Ud'}`}
    .value=${row.typed ?? (hasUnitOf(line, target) ? unitPriceText(line.price) : '')}
    @input=${({ target }: Event) => {
      row.typed = (target as HTMLInputElement).value
    }}
  />`

  // The subtotal at the foot adds up what the invoice says of its lines: 12 and 8 give 20,
  // whatever prices are typed above. It serves to compare with the paper.
  return html`<div class="grid gap-4 pb-2">
    <div class="flex flex-wrap items-center gap-3">
      <h3 class="text-lg font-bold">Revisión de Datos Extraídos</h3>
      <span class="badge badge-primary badge-soft">Detección AI</span>
    </div>
    ${
      review.isTrial
        ? html`<p class="flex items-center gap-3 rounded-field bg-base-200 px-4 py-3 text-sm" role="note">
            ${icon('science', 'text-info')} Leído por el lector de prueba: es un documento de muestra.
          </p>`
        : nothing
    }
    ${table(rows, {
      columns: {
        'Producto en Factura': { draw: ({ line }) => line.name },
        'Vincular con': { width: 'minmax(0,1.4fr)', phone: 'wide', draw: link },
        'Cant.': { width: '5rem', kind: 'number', draw: ({ line }) => `${line.quantity} ${line.unit}` },
        'Precio Ud.': { width: '7rem', kind: 'number', draw: price },
        Total: {
          width: '6rem',
          kind: 'amount',
          phone: 'beside',
          draw: ({ line }) => formatPrice(line.subtotal),
        },
      },
      isInCard: true,
    })}
    <div class="flex flex-wrap items-center justify-between gap-4">
      <p class="min-w-0 flex-1 basis-60 text-sm opacity-75">
        Revisa los nombres vinculados. Si el producto no existe, se creará uno nuevo automáticamente.
      </p>
      <p>Subtotal Factura <b class="money ml-2 text-xl">${formatPrice(sumMoney(review.rows.map(({ line }) => line.subtotal)))}</b></p>
    </div>
  </div>`
}

const note = (words: string) => html`<p class="mt-1 text-sm opacity-75">${words}</p>`

/**
 * For a line in Kg and an ingredient bought by the Caja it asks for the price per Caja; no
 * conversion between the two is tried.
 */
const otherUnit = ({ unit }: InvoiceLine, bought: string) =>
  `La factura va por ${unit}. Escribe el precio por ${bought}, o conserva el que tiene.`
