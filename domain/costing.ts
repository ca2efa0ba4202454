/** Food cost and margin of a dish. The database reckons the cost of what is made in advance alike. */
import { asMuchAs } from './countries.ts'

interface UsedIngredient {
  coste_unidad: number
  merma_pct: number | null
}

interface Component {
  coste_total_calculado: number
  rendimiento_cantidad: number | null
}

/** A line of a dish: an ingredient, or something made in advance. */
export interface CostLine {
  cantidad_necesaria: number | null
  ingrediente?: UsedIngredient | null
  receta?: Component | null
}

/** How much is lost when it is cleaned and cut, from 0 to 99. */
export const wasteOf = ({ merma_pct }: Pick<UsedIngredient, 'merma_pct'>) =>
  Math.min(99, Math.max(0, Number(merma_pct) || 0))

/** So much has to be bought for one that is used. */
export const wasteFactor = (ingredient: Pick<UsedIngredient, 'merma_pct'>) =>
  1 / (1 - wasteOf(ingredient) / 100)

/** The cost of one unit made in advance: a litre of the sauce, a portion of the dough. */
export const costPerYield = ({ coste_total_calculado, rendimiento_cantidad }: Component) =>
  coste_total_calculado / (rendimiento_cantidad || 1)

export function getCosteLineaEscandallo({ cantidad_necesaria, ingrediente, receta }: CostLine) {
  const quantity = cantidad_necesaria ?? 0
  if (receta) return costPerYield(receta) * quantity
  return ingrediente ? ingrediente.coste_unidad * quantity * wasteFactor(ingrediente) : 0
}

/** The cost of a whole recipe: a dish's is for `receta_raciones`. */
export const getCosteEscandallo = (lines: CostLine[]) =>
  lines.reduce((sum, line) => sum + getCosteLineaEscandallo(line), 0)

/** The cost of one batch made in advance. */
export const getCosteRecetaComponente = getCosteEscandallo

/** Prices have moved since its total was stored, with which dishes are reckoned; `cost` is what it costs today. */
export const isOutdated = ({ coste_total_calculado }: Component, cost: number) =>
  Math.abs(cost - coste_total_calculado) > 0.000_05

interface Dish {
  precio_base: number
  receta_raciones: number | null
  coste_estimado?: number | null
}

export const servingsOf = ({ receta_raciones }: Pick<Dish, 'receta_raciones'>) => receta_raciones || 1

/** The cost of one serving, as it is set against the price. A dish without lines costs what was estimated. */
export const costPerServing = (dish: Dish, lines: CostLine[]) =>
  lines.length ? getCosteEscandallo(lines) / servingsOf(dish) : (dish.coste_estimado ?? 0)

interface Sold {
  precio_tipo: string
  precio_base: number
  precio_por_kg: number | null
  unidad_peso: string | null
}

/** The price of one serving. Of what goes by weight, a serving is as much as its price is for: a `weight` such as "100 g". */
export const salePrice = ({ precio_tipo, precio_base, precio_por_kg, unidad_peso }: Sold) =>
  precio_tipo === 'peso'
    ? { price: precio_por_kg ?? 0, weight: weights[unidad_peso ?? 'kg'] ?? weights.kg }
    : { price: precio_base, weight: '' }

const weights: Record<string, string> = { kg: 'kg', '100g': '100 g', g: 'g' }

/** The margin on the price, in per cent; null without a price. */
export const marginOf = (price: number, cost: number) => (price > 0 ? ((price - cost) / price) * 100 : null)

export const marginBand = (margin: number | null) =>
  margin === null ? null : margin >= 60 ? 'good' : margin >= 30 ? 'fair' : 'poor'

interface Labour {
  mano_obra_salario_mes?: number | null
  mano_obra_horas_mes?: number | null
}

/** Of a cook, in euros. */
const usualWage = 1300
const usualLabour = 0.135

/** The wage of a cook for a minute. */
export function labourPerMinute({ mano_obra_salario_mes, mano_obra_horas_mes }: Labour, currency: string) {
  const minutes = (mano_obra_horas_mes ?? 160) * 60
  return minutes > 0
    ? (mano_obra_salario_mes ?? asMuchAs(usualWage, currency)) / minutes
    : asMuchAs(usualLabour, currency)
}

export const labourPerServing = (
  dish: Pick<Dish, 'receta_raciones'> & { receta_tiempo_prep: number | null },
  perMinute: number,
) => ((dish.receta_tiempo_prep ?? 0) / servingsOf(dish)) * perMinute

// ---------------------------------------------------------------- recipes of the book, which are not on the menu yet

interface Bought {
  precio_referencia: number
  factor_conversion: number
}

/** Recipes measure in grams what is bought by the kilo. */
export const costPerRecipeUnit = ({ precio_referencia, factor_conversion }: Bought) =>
  precio_referencia / factor_conversion

/** `foodCost` is the part of the price, in per cent, that the ingredients may take. */
export function proposedPrice(subtotals: number[], servings: number, foodCost: number) {
  const total = subtotals.reduce((sum, subtotal) => sum + subtotal, 0)
  const perServing = total / servings
  return { total, perServing, price: perServing / (foodCost / 100), margin: 100 - foodCost }
}
