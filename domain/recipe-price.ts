/** What a recipe of the book costs, and for how much it should be sold. */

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
