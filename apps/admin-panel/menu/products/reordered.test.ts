/*
 * Checks that a drag rearranges ids only among the places they held before.
 */
import { expect, test } from 'vitest'
import { reordered } from './reordered.ts'

test('dragging on one page of a long category leaves its other pages in their order', () => {
  expect(reordered(['a', 'b', 'c', 'd', 'e', 'f'], ['d', 'c', 'e'])).toEqual(['a', 'b', 'd', 'c', 'e', 'f'])
})
