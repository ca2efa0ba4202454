/** Amounts as people type them. */
import { expect, test } from 'vitest'
import { typedAmount } from './money-typed.ts'

test.each([
  ['12,5', 12.5],
  ['12.50 €', 12.5],
  ['1.250', 1250],
  ['1.250,75', 1250.75],
  ['0', 0],
  ['-3', undefined],
  ['1,2,3', undefined],
  ['', undefined],
])('%s', (text, amount) => expect(typedAmount(text)).toBe(amount))

// In "1.250,5" the comma already marks the decimals, so its point still groups thousands: 1250.5.
// Without a comma, "1.250" is read as 1.25.
test('where money has thousandths, a point before three digits is no mark of thousands', () =>
  expect(['1.250', '1.250,5', '1,25'].map(text => typedAmount(text, 3))).toEqual([1.25, 1250.5, 1.25]))
