/*
 * Gives the parser amounts as people type them, then sends numbers into a field and back, which
 * must leave them as they were. How a separator before three digits is read depends on the
 * decimals handed in.
 */
import { expect, test } from 'vitest'
import { inField, typedNumber, typedUnitPrice, unitPriceInField } from './typed-number.ts'

test.each<[string, number | undefined, decimals?: number]>([
  ['12', 12],
  ['12,5', 12.5],
  ['12.50 €', 12.5],
  ['$ 7', 7],
  ['10 %', 10],
  ['12.', 12],
  [',5', 0.5],
  ['0', 0],
  ['-3,20', -3.2],
  ['1.250', 1250],
  ['1,250', 1250],
  ['1.250,75', 1250.75],
  ['1,250.75', 1250.75],
  ['1 250,75', 1250.75],
  ['1.250.000', 1_250_000],
  ['0.125', 0.125],
  ['1250.125', 1250.125],
  // dinars have thousandths
  ['1.250', 1.25, 3],
  ['1,25', 1.25, 3],
  ['1.250,5', 1250.5, 3],
  ['1.250.000', 1_250_000, 3],
  ['', undefined],
  ['.', undefined],
  ['1,2,3', undefined],
  ['1.25.000', undefined],
  ['1.250.5', undefined],
  ['doce', undefined],
  ['12e3', undefined],
])('%j is %s', (text, number, decimals) => expect(typedNumber(text, decimals)).toBe(number))

// 9.125 stands in the field as "9.1250", because "9.125" would be read back as 9125.
test.each([0, 12, 1250, 9.5, 9.125, 0.125, 1250.125, 9.1255, -1.125])(
  '%d is still %d when its form is saved',
  number => expect(typedNumber(inField(number))).toBe(number),
)

// With no decimals "1,950" stays in thousands; with two, `typedUnitPrice` asks for three, and it
// becomes 1.95.
test.each([
  ['1,950', 1.95, 1950],
  ['2.500', 2.5, 2500],
  ['1.250,50', 1250.5, 1250.5],
  ['0,0125', 0.0125, 0.0125],
  ['12.500.000', 12_500_000, 12_500_000],
])('a kilo for %j costs %d, in pesos %d', (text, euros, pesos) => {
  expect([typedUnitPrice(text), typedUnitPrice(text, 0)]).toEqual([euros, pesos])
  expect(typedUnitPrice(unitPriceInField(euros))).toBe(euros)
  expect(typedUnitPrice(unitPriceInField(pesos, 0), 0)).toBe(pesos)
})
