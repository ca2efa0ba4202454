/*
 * Checks the days that fill a month's first week, and steps across New Year.
 */
import { expect, test } from 'vitest'
import { daysOfMonth, monthsAfter } from './calendar.ts'

test('a month begins on Monday, and the next one is never skipped', () => {
  // Sunday comes last in the week, so six days precede it.
  const { before, days } = daysOfMonth('2026-02') // it begins on a Sunday
  expect([before.length, before[0], days.length, days.at(-1)]).toEqual([6, '2026-01-26', 28, '2026-02-28'])
  expect([monthsAfter('2027-01', 1), monthsAfter('2027-01', -1)]).toEqual(['2027-02', '2026-12'])
})
