/*
 * Feeds loosely written menu entries to `priceIn` and `scannedDishes` and compares what is left
 * after cleaning.
 */
import { expect, test } from 'vitest'
import { priceIn, scannedDishes } from './scanned-dishes.ts'

// A lone dot before three digits groups thousands, as in "1.250"; in "12.5" it marks decimals.
test.each([
  ['12,50 €', 12.5],
  ['12.5', 12.5],
  ['€ 9', 9],
  ['1.250', 1250],
  ['$ 24.000,00', 24000],
  ['1,250.50', 1250.5],
  ['9,50 / 14,00', 9.5],
  ['s/m', null],
  [7.25, 7.25],
  [-3, null],
  [Number.NaN, null],
  [{}, null],
])('the price in %j', (written, price) => expect(priceIn(written)).toBe(price))

test('what has no name is no dish', () => {
  expect(
    scannedDishes([
      { nombre: ' Choco\n frito ', precio: '12,50', seccion: 'Del mar' },
      { nombre: 7 },
      { descripcion: 'Casero' },
    ]),
  ).toEqual([{ nombre: 'Choco frito', descripcion: '', precio: 12.5, seccion: 'Del mar' }])
})
