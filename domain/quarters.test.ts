/*
 * Checks that quarters meet without gap or overlap, in both directions: from quarter to days and
 * from day to quarter.
 */
import { expect, test } from 'vitest'
import { quarterOf, quarterRange } from './quarters.ts'

test('a quarter holds its own first and last day, and not its neighbours', () => {
  expect([1, 2, 3, 4].map(quarter => quarterRange(2028, quarter))).toEqual([
    { from: '2028-01-01', to: '2028-03-31' },
    { from: '2028-04-01', to: '2028-06-30' },
    { from: '2028-07-01', to: '2028-09-30' },
    { from: '2028-10-01', to: '2028-12-31' },
  ])
  // March gives 3 / 3 = 1; April gives 4 / 3, rounded up to 2.
  expect(['2026-03-31', '2026-04-01', '2026-12-31'].map(quarterOf)).toEqual([1, 2, 4])
})
