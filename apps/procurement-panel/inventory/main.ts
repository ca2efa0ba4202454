/** The catalogue of ingredients: how they are bought, what they cost and how much is left. */
import { html, nothing } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { searchField, unitPriceIn, unitPriceText } from '../../shared/kit/index.ts'
import { tableView } from '../../shared/kit/table.ts'
import { type Ingredient, ingredients, stockOf } from '../data.ts'
import { heading } from '../frame.ts'
import { ingredientHandlers, openIngredient } from '../ingredient.ts'
import { initProcurementPage } from '../start.ts'
import { loadComponents, oldCosts } from './old-costs.ts'
import { openInvoiceScanner, scannerHandlers } from './scanner.ts'

/**
 * Passes on the name alone, so this way in creates an ingredient; editing goes through pencil,
 * which hands over a row.
 */
const openNewIngredientModal = (name?: string) => openIngredient(name)

/**
 * Drawn from the state of ingredients at each call. The text for an empty table depends on the
 * search: with a search nothing matched, without one the catalogue itself is empty.
 */
function inventory() {
  return html`
    ${heading(
      'Inventario',
      'Lo que compras, en qué unidad y a qué precio.',
      html`<div class="flex flex-wrap gap-2">
        <button class="btn btn-primary" @click=${() => openNewIngredientModal()}>${icon('add')} Nuevo Producto</button>
        <button class="btn bg-base-100" @click=${openInvoiceScanner}>${icon('document_scanner')} Subir Factura AI</button>
      </div>`,
    )}
    ${oldCosts()}
    <div class="mb-4">${searchField(ingredients, 'Buscar ingrediente o proveedor...', { look: 'w-full sm:max-w-96' })}</div>
    <div id="inventory-body">
      ${tableView(ingredients, {
        columns: {
          Ingrediente: { draw: nameOf, by: row => row.nombre },
          Categoría: { width: '9rem', draw: row => row.categoria || '-', by: row => row.categoria },
          'Unidad Compra': { width: '6rem', draw: row => row.unidad_compra || '-' },
          'Unidad Receta': { width: '6rem', phone: 'hidden', draw: row => row.unidad_receta || '-' },
          'Factor Conv.': { width: '6rem', phone: 'hidden', draw: row => `1 = ${row.factor_conversion}` },
          Stock: { width: '6rem', kind: 'number', draw: stockOf, by: row => row.stock_actual },
          'Precio Ref.': {
            width: '8rem',
            kind: 'number',
            draw: priceField,
            by: row => row.precio_referencia,
          },
          Acciones: { width: '4.5rem', kind: 'buttons', phone: 'beside', draw: pencil },
        },
        tint: row => (row.precio_referencia === 0 ? 'bg-error/10' : ''),
        isWide: true,
        empty: ingredients.search ? 'Ningún ingrediente coincide.' : 'Todavía no hay ingredientes.',
        sign: 'inventory_2',
      })}
    </div>`
}

/**
 * Only a price of exactly 0 brings the red note, by the same test that tints the row in the table.
 */
const nameOf = ({ nombre, precio_referencia }: Ingredient) => html`${nombre}
  ${precio_referencia === 0 ? html`<span class="block text-sm font-normal text-error">Sin coste asignado</span>` : nothing}`

/**
 * The name is left empty because openIngredient takes the values of an existing ingredient from
 * its row.
 */
const pencil = (row: Ingredient) => html`<button
  class="btn btn-ghost btn-square"
  title="Editar"
  aria-label="Editar ${row.nombre}"
  @click=${() => openIngredient('', row)}
>${icon('edit')}</button>`

/**
 * Stores on change, once the field is left or Enter is pressed, not at each key. When updatePrice
 * refuses, the old text is put back by hand: lit compares a binding with what it rendered last,
 * finds the same price and would leave the mistyped text standing.
 */
const priceField = (row: Ingredient) => html`<input
  class="input money w-28 text-right text-base"
  inputmode="decimal"
  autocomplete="off"
  aria-label="Precio de ${row.nombre}"
  .value=${unitPriceText(row.precio_referencia)}
  @focus=${({ target }: Event) => (target as HTMLInputElement).select()}
  @change=${async ({ target }: Event) => {
    const field = target as HTMLInputElement
    if (!(await updatePrice(row.id, field.value))) field.value = unitPriceText(row.precio_referencia)
  }}
/>`

/** True once the price is stored; why not is told here. */
async function updatePrice(id: string, typed: string) {
  // A negative number and NaN both fail the test >= 0 below, so neither is sent. A typed 0 passes
  // and is stored, and the row is then marked as one without cost.
  const precio_referencia = unitPriceIn(typed)
  // The refusal of a bad price has the same shape as an answer of the backend, so one alert serves
  // both.
  const { error } =
    precio_referencia >= 0
      ? await backendClient.from('ingredientes').update({ precio_referencia }).eq('id', id)
      : { error: { message: 'Escribe un precio.' } }
  if (error) alert(`Error al guardar: ${error.message}`)
  // Read again after a failure as well, and awaited, so the caller gets its answer once the
  // catalogue has been reloaded.
  await ingredients.load()
  return !error
}

// The handlers of both dialogs go out together with those of this page. A name that appears twice
// would be taken from the later entry.
publish({
  openNewIngredientModal,
  ...ingredientHandlers,
  updatePrice,
  openInvoiceScanner,
  ...scannerHandlers,
})
// The components come second because their queries filter by page.restaurantId. The table does not
// wait for them: loadComponents redraws when it is done, and the note on old costs appears then.
initProcurementPage(inventory).then(loadComponents)
