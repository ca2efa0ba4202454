/*
 * Checks the sums behind a dish's price: what its ingredients, sauces and labour cost, the margin
 * that a price leaves, and the price that a food cost asks for. Sums of fractions are compared
 * with `toBeCloseTo`, since they need not come out exact.
 */
import { expect, test } from 'vitest'
import {
  costPerRecipeUnit,
  costPerServing,
  getCosteEscandallo,
  getCosteLineaEscandallo,
  labourPerMinute,
  marginBand,
  marginOf,
  proposedPrice,
  salePrice,
} from './costing.ts'

const used = (coste_unidad: number, merma_pct: number | null = null) => ({ coste_unidad, merma_pct })

// Waste raises the amount to buy: 0.1 × 7 / 0.7 = 1. At 150 % the expected 10 means that a
// hundredth stays usable, which avoids dividing by zero or less; below zero counts as none.
test.each([
  ['no waste', used(10), 1],
  ['30 % waste', used(7, 30), 1],
  ['more than all of it', used(1, 150), 10],
  ['less than none', used(10, -5), 1],
])('a line of an ingredient with %s', (_what, ingrediente, tenth) => {
  expect(getCosteLineaEscandallo({ cantidad_necesaria: 0.1, ingrediente })).toBeCloseTo(tenth)
})

test('a sauce costs by what a batch yields; one without a yield by the batch', () => {
  const sauce = (rendimiento_cantidad: number | null) => ({
    coste_total_calculado: 2.5,
    rendimiento_cantidad,
  })
  // 50 of the 250 that a batch yields cost a fifth of 2.5.
  expect(getCosteLineaEscandallo({ cantidad_necesaria: 50, receta: sauce(250) })).toBeCloseTo(0.5)
  expect(getCosteLineaEscandallo({ cantidad_necesaria: 2, receta: sauce(null) })).toBeCloseTo(5)
})

test('a recipe for more servings changes no margin', () => {
  const line = (cantidad_necesaria: number) => [{ cantidad_necesaria, ingrediente: used(8) }]
  const dish = { precio_base: 10, receta_raciones: null }
  expect(costPerServing(dish, line(0.5))).toBe(4)
  expect(costPerServing({ ...dish, receta_raciones: 6 }, line(3))).toBe(4)
  // Without lines the estimated cost of the dish is taken.
  expect(costPerServing({ ...dish, coste_estimado: 4 }, [])).toBe(4)
  expect(marginOf(10, 4)).toBe(60)
  expect(getCosteEscandallo([])).toBe(0)
})

test('what is sold by weight has its price for that weight', () => {
  const dish = { precio_tipo: 'peso', precio_base: 0, precio_por_kg: 9, unidad_peso: '100g' }
  expect(salePrice(dish)).toEqual({ price: 9, weight: '100 g' })
  expect(salePrice({ ...dish, precio_tipo: 'fijo', precio_base: 12 }).price).toBe(12)
})

// The lower bound of a band belongs to it. A price of zero has no margin, hence no band.
test.each([
  [60, 'good'],
  [59.9, 'fair'],
  [29.9, 'poor'],
  [-20, 'poor'],
  [marginOf(0, 3), null],
])('a margin of %s is %s', (margin, band) => expect(marginBand(margin)).toBe(band))

// A salary of zero is kept, and zero hours must still give a finite cost.
test.each([
  [{}, 0.1354],
  [{ mano_obra_salario_mes: 0 }, 0],
  [{ mano_obra_horas_mes: 0 }, 0.135],
])('labour of %o costs %d a minute', (labour, cost) =>
  expect(labourPerMinute(labour, 'EUR')).toBeCloseTo(cost, 4),
)

test('a kilo that is used by the gram', () => {
  expect(200 * costPerRecipeUnit({ precio_referencia: 12, factor_conversion: 1000 })).toBeCloseTo(2.4)
})

// Cost per serving over food cost gives the price: 2.5 / 0.25 = 10.
test.each([
  [2, 25, { total: 5, perServing: 2.5, price: 10, margin: 75 }],
  [1, 100, { total: 5, perServing: 5, price: 5, margin: 0 }],
])('for %i servings and a food cost of %i %', (servings, foodCost, proposed) => {
  expect(proposedPrice([2, 3, 0], servings, foodCost)).toEqual(proposed)
})
