/*
 * Checks that halves round away from zero and that sums carry no binary drift.
 */
import { expect, test } from 'vitest'
import { roundMoney, sumMoney } from './money.ts'

test.each([
  [1.005, 2, 1.01],
  [2.675, 2, 2.68],
  [-1.005, 2, -1.01],
  [0.1 + 0.2, 2, 0.3],
  [-0.001, 2, 0],
  [1234.5, 0, 1235],
  [1.23456, 3, 1.235],
])('%d to %d decimals is %d', (amount, decimals, rounded) => {
  // toBe tells 0 from -0, so -0.001 has to give plain 0.
  expect(roundMoney(amount, decimals)).toBe(rounded)
})

test('many small amounts add up exactly, thousandths too', () => {
  expect(sumMoney(Array(1000).fill(0.1))).toBe(100)
  expect(sumMoney([3.355, 12.451, -0.001])).toBe(15.805)
})
