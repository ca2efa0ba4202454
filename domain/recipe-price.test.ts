/*
 * Checks the cost of 200 grams of something priced by the kilo, and the price that follows from a
 * food cost.
 */
import { expect, test } from 'vitest'
import { costPerRecipeUnit, proposedPrice } from './recipe-price.ts'

test('a kilo that is used by the gram', () => {
  expect(200 * costPerRecipeUnit({ precio_referencia: 12, factor_conversion: 1000 })).toBeCloseTo(2.4)
})

test.each([
  [2, 25, { total: 5, perServing: 2.5, price: 10, margin: 75 }],
  [1, 100, { total: 5, perServing: 5, price: 5, margin: 0 }],
])('for %i servings and a food cost of %i %', (servings, foodCost, proposed) => {
  // 5 / 2 servings is 2.5, and 2.5 / 0.25 is 10.
  expect(proposedPrice([2, 3, 0], servings, foodCost)).toEqual(proposed)
})
