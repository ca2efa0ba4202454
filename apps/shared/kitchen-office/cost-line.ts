/** A line of a costing sheet: what goes in, what it costs and how that comes about. */
import { html, nothing } from 'lit-html'
import { wasteFactor, wasteOf } from '../../../domain/costing.ts'
import { formatCost } from '../currency.ts'
import { iconButton } from '../icon.ts'
import { unitOf } from './ingredient-picker.ts'
import type { Ingredient } from './state.ts'

/**
 * A quantity of 0.25 kg with a waste factor of 1.25 reads as 0.250 kg, the unit cost and 1.25,
 * joined by ×. Without waste the factor is left out. The roundings are for reading: the cost of
 * the line is reckoned elsewhere from the full numbers.
 */
export const ingredientSum = (quantity: number | null, ingredient: Ingredient) =>
  `${(quantity ?? 0).toFixed(3)} ${unitOf(ingredient)} × ${formatCost(ingredient.coste_unidad, 2)}${
    wasteOf(ingredient) ? ` × ${wasteFactor(ingredient).toFixed(2)}` : ''
  }`

export function wasteTag(ingredient: Ingredient) {
  const waste = wasteOf(ingredient)
  // lit-html draws nothing for this value, so costLine can place the tag without a test.
  if (!waste) return nothing
  const words = `Merma ${waste}% — coste real inflado ${wasteFactor(ingredient).toFixed(2)}x`
  return html`<span class="badge border-0 bg-warning/25" title=${words}>-${waste}%</span>`
}

/**
 * tag and sum are unknown because lit-html takes text, a template or nothing alike. sum is
 * undefined for a line whose ingredient is not found, and then stays blank.
 */
interface Shown {
  name: string
  tag: unknown
  /** How the cost comes about. */
  sum: unknown
  cost: number
  remove: () => void
}

export const costLine = ({ name, tag, sum, cost, remove }: Shown) => html`
  <li class="flex items-center gap-2 py-1.5 2xl:text-xl">
    <div class="min-w-0 flex-1">
      <p class="font-medium wrap-anywhere">${name} ${tag}</p>
      <p class="money text-sm font-normal opacity-80 2xl:text-lg">${sum}</p>
    </div>
    <b class="money">${formatCost(cost, 1)}</b>
    ${iconButton('delete', `Quitar ${name}`, remove, 'size-12 -mr-2')}
  </li>`
