/** The ingredients of the recipe, and the search that adds them. */
import { html, nothing } from 'lit-html'
import { fold } from '../../../domain/fold.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { icon } from '../../shared/icon.ts'
import { numberInput, searchField } from '../../shared/kit/index.ts'
import { notRead } from '../../shared/kit/notice.ts'
import { table } from '../../shared/kit/table.ts'
import { type Ingredient, ingredients } from '../data.ts'
import { openIngredient } from '../ingredient.ts'
import { addRecipeLine, costed, editor, removeRecipeItem, updateRecipeItemAmount } from './editor.ts'

/** A new ingredient is one of the recipe's at once. */
export async function openNewIngredientModal(name?: string) {
  const id = await openIngredient(name)
  // The dialog answers with an id, and the row is looked up by it. If there is no such row, or no
  // catalogue has been read, the recipe stays as it is.
  const added = ingredients.rows?.find(row => row.id === id)
  if (added) addRecipeLine(added)
}

export function ingredientLines() {
  // The columns are drawn from the line alone, so each one carries its place for the handlers of
  // its quantity field and its remove button.
  const lines = costed().map((line, place) => ({ ...line, place }))
  type Shown = (typeof lines)[number]
  // A unit cost of 0 is taken as a missing cost. The tint of the row and the warning beside the
  // price use the same test, so the three should change together.
  const name = ({ ingredient, unitCost }: Shown) => html`${ingredient.nombre}
    ${unitCost === 0 ? html`<span class="block text-sm font-normal">Sin coste definido</span>` : nothing}`
  // Shows the text as typed, not the number made of it, and hands each change back with the place
  // of the line.
  const quantity = ({ place, typed, ingredient }: Shown) => html`<label>
    <span class="sr-only">Cantidad de ${ingredient.nombre}</span>
    ${numberInput({ value: typed, typed: text => updateRecipeItemAmount(place, text), look: 'w-full text-base' })}
  </label>`
  // An ingredient without a unit is counted in 'Ud'. The column of unit costs uses this too, so
  // both name the same unit.
  const unitOf = ({ ingredient }: Shown) => ingredient.unidad_receta || 'Ud'
  // Unit costs get two decimals more than the currency has, since a gram or a millilitre may cost
  // less than its smallest coin: with two decimals, 0.0125 is shown as 0.0125 and not as 0.01.
  // Subtotals are formatted as ordinary prices.
  return html`<section class="card gap-4 bg-base-100 py-5" aria-label="Ingredientes">
    <div class="grid gap-2 px-5">
      <div class="flex flex-wrap items-baseline justify-between gap-2">
        <h2 class="text-xl font-bold">Ingredientes</h2>
        <span class="text-sm opacity-75">${lines.length} ingredientes añadidos</span>
      </div>
      ${notRead('No se ha podido leer el catálogo.', ingredients.failure, ingredients.load)}
      ${searchField(editor, 'Buscar ingrediente...', { look: 'w-full' })} ${results()}
    </div>
    <div id="recipe-ingredients-body">
      ${
        lines.length
          ? table(lines, {
              columns: {
                Ingrediente: { draw: name },
                Cantidad: { width: '6.5rem', kind: 'number', draw: quantity },
                Unidad: { width: '3.5rem', draw: unitOf },
                'Coste Ud.': {
                  width: '8rem',
                  kind: 'number',
                  draw: line =>
                    `${line.unitCost.toFixed(currency().decimals + 2)} ${currency().symbol}/${unitOf(line)}`,
                },
                Subtotal: { width: '6rem', kind: 'amount', draw: ({ subtotal }) => formatPrice(subtotal) },
                Quitar: { width: '3rem', kind: 'buttons', phone: 'beside', draw: remove },
              },
              tint: ({ unitCost }) => (unitCost === 0 ? 'bg-warning/15' : ''),
              isInCard: true,
            })
          : nothing
      }
    </div>
  </section>`
}

/**
 * Places shift when a line is taken out: after removing place 1, the line at 2 moves to 1. The
 * redraw in removeRecipeItem gives the buttons their new places.
 */
const remove = ({ place, ingredient }: { place: number; ingredient: Ingredient }) => html`<button
  class="btn btn-ghost btn-square"
  title="Quitar"
  aria-label="Quitar ${ingredient.nombre}"
  @click=${() => removeRecipeItem(place)}
>${icon('delete')}</button>`

function results() {
  const wanted = editor.search.toLowerCase()
  // Spaces alone count as no search; an empty text is part of every name and would list the whole
  // catalogue.
  if (!wanted.trim()) return nothing
  // Both sides go through fold, so that they are compared in the same form. Before the catalogue
  // is read the list is empty, and only the offer to create remains.
  const found = (ingredients.rows ?? []).filter(({ nombre }) => fold(nombre).includes(fold(wanted)))
  // One shape for both kinds of row: an ingredient that was found, and the offer to create one.
  // take runs when the row is pressed.
  const result = (take: () => unknown, words: unknown, about: string, sign: unknown) => html`<li>
    <button class="flex min-h-12 w-full cursor-pointer items-center gap-3 px-3 py-2 text-left hover:bg-base-200" @click=${take}>
      <span class="min-w-0 flex-1 wrap-anywhere"><b class="block font-medium">${words}</b><span class="text-sm opacity-75">${about}</span></span>
      ${sign}
    </button>
  </li>`
  // The offer to create stands last and is there even when names match, so the list is never
  // empty. A reference price that is missing or 0 reads 'N/A'. Pressing an ingredient that the
  // recipe already has adds no second line.
  return html`<ul class="max-h-80 divide-y divide-base-300 overflow-y-auto rounded-box border border-base-300">
    ${found.map(row =>
      result(
        () => addRecipeLine(row),
        row.nombre,
        `${row.unidad_receta || 'Ud'} | Ref: ${row.precio_referencia ? formatPrice(row.precio_referencia) : 'N/A'}`,
        html`<span class="badge badge-sm">Existente</span>`,
      ),
    )}
    ${result(
      () => openNewIngredientModal(wanted),
      `Crear "${wanted}"`,
      'Añadir nuevo producto al catálogo',
      icon('add_circle', 'text-primary'),
    )}
  </ul>`
}
