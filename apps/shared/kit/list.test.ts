/*
 * Checks how rows are cut into pages, and that a reading overtaken by a change on the page is made
 * again.
 */
import { expect, test, vi } from 'vitest'
import { newList, pageOf } from './list.ts'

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

test('what is changed on the page while its rows are read is not undone by an older answer', async () => {
  vi.stubGlobal('requestAnimationFrame', () => {})
  const answers = ['sold out', 'available again']
  const list = newList({
    read: async () => ({ data: [{ id: answers.shift() }], error: null, count: null }),
  })
  const loading = list.load()
  // Other `rows` than those the first reading began with make `readAll` drop 'sold out' and read
  // once more, which takes the second answer.
  list.rows = [{ id: 'available again' }]
  await loading
  expect(list.rows).toEqual([{ id: 'available again' }])
})
