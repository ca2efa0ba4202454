/*
 * Checks the edges at which `timeAgo` passes from one unit to the next, and that a moment still to
 * come reads "ahora".
 */
import { expect, test } from 'vitest'
import { timeAgo } from './time-ago.ts'

const minutes = 60_000
const hours = 60 * minutes

test.each([
  [-5 * minutes, 'ahora'],
  [minutes - 1, 'ahora'],
  [59 * minutes, 'hace 59m'],
  [60 * minutes, 'hace 1h'],
  [24 * hours - 1, 'hace 23h'],
  [24 * hours, 'hace 1d'],
])('%i ms ago is "%s"', (age, words) => {
  const now = Date.UTC(2026, 4, 4)
  expect(timeAgo(new Date(now - age), now)).toBe(words)
})
