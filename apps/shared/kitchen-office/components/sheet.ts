/** The costing sheet of a batch: what goes in, and what a batch and a unit cost. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { costPerYield } from '../../../../domain/costing.ts'
import { backendClient } from '../../backend/index.ts'
import { formatCost, formatPrice } from '../../currency.ts'
import { derived } from '../../derived.ts'
import { once } from '../../kit/index.ts'
import { showToast } from '../../toast.ts'
import { costLine, ingredientSum, wasteTag } from '../cost-line.ts'
import { costOfComponent, hasMoved, linesOfComponent, loadRecipes } from '../data.ts'
import { ingredientOption, lineForm } from '../ingredient-picker.ts'
import { type Component, office } from '../state.ts'

/**
 * Worked out again when loadRecipes puts a new list in office.ingredients, not at each redraw.
 */
const options = derived(
  () => [office.ingredients],
  ingredients => ingredients.map(ingredientOption),
)

export function componentSheet(component: Component) {
  const lines = linesOfComponent(component.id)
  const cost = costOfComponent(component.id)
  // Today's cost takes the place of the stored total, so the figure per unit agrees with the total
  // beside it. Without a yield, or with one of 0, there is nothing to share the cost over and 0 is
  // shown.
  const perUnit = component.rendimiento_cantidad
    ? costPerYield({ ...component, coste_total_calculado: cost })
    : 0
  return html`<section class="grid gap-3 rounded-box bg-base-100 p-4">
    <h3 class="text-lg font-bold 2xl:text-2xl">Escandallo</h3>
    <dl class="grid grid-cols-2 gap-2">
      ${figure('Coste total', formatCost(cost, 1))}
      ${figure(`Por ${component.rendimiento_unidad || 'ud'}`, formatCost(perUnit, 2))}
    </dl>
    ${
      hasMoved(component)
        ? html`<p class="rounded-field bg-warning/20 px-3 py-2">
            Los precios han cambiado: los platos cuentan ${formatPrice(component.coste_total_calculado)} hasta que la guardes.
          </p>`
        : nothing
    }
    ${
      lines.length
        ? html`<ul class="divide-y divide-base-300">
            ${repeat(
              lines,
              line => line.id,
              line =>
                costLine({
                  name: line.ingrediente?.nombre ?? '—',
                  tag: line.ingrediente ? wasteTag(line.ingrediente) : nothing,
                  sum: line.ingrediente && ingredientSum(line.cantidad_necesaria, line.ingrediente),
                  cost: line.cost,
                  remove: () => removeIngredienteFromReceta(line.id),
                }),
            )}
          </ul>`
        : html`<p class="py-4 opacity-80">Sin ingredientes todavía. Añádelos abajo.</p>`
    }
    ${lineForm(component.id, options(), (...line) => addIngredienteToReceta(component.id, ...line))}
  </section>`
}

/**
 * The value comes in already formatted, because the two figures differ in their arguments to
 * formatCost.
 */
const figure = (name: string, value: string) => html`
  <div class="rounded-box bg-base-200 px-4 py-2">
    <dt class="text-sm opacity-80 2xl:text-lg">${name}</dt>
    <dd class="money text-2xl 2xl:text-4xl">${value}</dd>
  </div>`

/**
 * The id comes from the caller and not from the database, which lets the line be recognised after
 * the lists are read again. The result tells the line form whether the line is there.
 */
async function addIngredienteToReceta(
  receta_id: string,
  id: string,
  value: string,
  cantidad_necesaria: number,
) {
  // The picker's values carry a prefix for their kind: 'ing:abc' becomes 'abc', the plain id that
  // the column takes.
  const ingrediente_id = value.replace('ing:', '')
  const { error } = await backendClient
    .from('receta_ingredientes')
    .insert({ id, receta_id, ingrediente_id, cantidad_necesaria })
  // Read even after an error and before the test below, which needs fresh lines: an insert can
  // have succeeded though its answer failed. The line is then found by its id and counts as added.
  await loadRecipes()
  // its answer alone may have been lost
  const isThere = !error || office.componentLines.some(line => line.id === id)
  if (isThere) showToast('Ingrediente añadido')
  else showToast(`Error: ${error.message}`, 'error')
  return isThere
}

/**
 * Just the line is deleted here. The cost in the sheet follows from the lines as read again, while
 * dishes go on with the component's stored total.
 */
export const removeIngredienteFromReceta = (id: string) =>
  once(id, async () => {
    const { error } = await backendClient.from('receta_ingredientes').delete().eq('id', id)
    if (error) showToast(`Error: ${error.message}`, 'error')
    // Runs after a failure too, so the sheet shows the lines that are really stored.
    await loadRecipes()
  })
