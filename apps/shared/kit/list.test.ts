import { expect, test } from 'vitest'
import { pageOf } from './list.ts'

test.each([
  [0, 0, 'a b'],
  [1, 1, 'c d'],
  [2, 2, 'e'],
  // rows have gone since the list was turned to that page
  [7, 2, 'e'],
])('page %i of five rows, two at a time, is %i: %s', (page, at, shown) => {
  expect(pageOf({ page, perPage: 2 }, ['a', 'b', 'c', 'd', 'e'])).toMatchObject({
    at,
    rows: shown.split(' '),
  })
})

test('an empty list has one page', () => {
  expect(pageOf({ page: 3 }, [])).toEqual({ at: 0, last: 0, first: 0, rows: [] })
})
