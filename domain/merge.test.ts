/*
 * Merges two edits of one small set menu and compares the result with the expected menu. Each row
 * names only the fields that either side changed; the runner spreads them over the common base, so
 * a row stays short while merge still gets three whole menus. Whether both sides clashed is
 * checked apart from the result, because mine wins a clash without a trace in it.
 */
import { expect, test } from 'vitest'
import { merge } from './merge.ts'

const menu = {
  price: 15,
  courses: ['A', 'B', 'C'].map(id => ({ id, name: id, dishes: [] as { id: string }[] })),
}
type Menu = typeof menu

const course = (id: string, name = id, ...dishes: string[]) => ({
  id,
  name,
  dishes: dishes.map(one => ({ id: one })),
})
const [a, b, c] = menu.courses

// In 'moved here, added there' only mine reordered the shared rows, so C, A, B leads, and N goes
// in behind A, which it follows in theirs: C, A, N, B.
test.each<
  [what: string, mine: Partial<Menu>, theirs: Partial<Menu>, merged: Partial<Menu>, clashes?: boolean]
>([
  ['different values', { price: 16 }, { courses: [a, b] }, { price: 16, courses: [a, b] }],
  ['the same change', { price: 16 }, { price: 16 }, { price: 16 }],
  ['one value in two ways', { price: 16 }, { price: 17 }, { price: 16 }, true],
  [
    'a name here, a new dish there',
    { courses: [a, course('B', 'Mains'), c] },
    { courses: [a, course('B', 'B', 'soup'), c] },
    { courses: [a, course('B', 'Mains', 'soup'), c] },
  ],
  [
    'new rows on both sides, each after the row that it followed',
    { courses: [a, course('mine'), b, c] },
    { courses: [course('first'), a, b, c, course('last')] },
    { courses: [course('first'), a, course('mine'), b, c, course('last')] },
  ],
  [
    'moved here, added there',
    { courses: [c, a, b] },
    { courses: [a, course('N'), b, c] },
    { courses: [c, a, course('N'), b] },
  ],
  ['moved in two ways', { courses: [c, a, b] }, { courses: [b, a, c] }, { courses: [c, a, b] }, true],
  ['removed here, another removed there', { courses: [a, b] }, { courses: [b, c] }, { courses: [b] }],
  [
    'removed here, changed there',
    { courses: [a, b] },
    { courses: [a, b, course('C', 'Sweets')] },
    { courses: [a, b] },
    true,
  ],
  [
    'changed here, removed there',
    { courses: [a, b, course('C', 'Sweets')] },
    { courses: [a, b] },
    { courses: [a, b, course('C', 'Sweets')] },
    true,
  ],
])('%s', (_what, mine, theirs, merged, clashes = false) => {
  let clashed = false
  // The callback may run several times for one merge; the flag tells only whether it ran.
  const result = merge(menu, { ...menu, ...mine }, { ...menu, ...theirs }, () => {
    clashed = true
  })
  expect(result).toEqual({ ...menu, ...merged })
  expect(clashed).toBe(clashes)
})
