/*
 * Checks the days that `daysOf` gives for a period, across the borders of weeks, months and years.
 */
import { expect, test } from 'vitest'
import { daysOf, type Period } from './periods.ts'

// 2026-03-01 is a Sunday
test.each<[Period, string, string, string]>([
  ['hoy', '2026-12-31', '2026-12-31', '2027-01-01'],
  ['semana', '2026-03-01', '2026-02-23', '2026-03-02'],
  ['semana', '2026-03-02', '2026-03-02', '2026-03-09'],
  ['mes', '2026-12-05', '2026-12-01', '2027-01-01'],
  ['t1', '2026-08-05', '2024-01-01', '2024-04-01'],
  ['t4', '2026-08-05', '2024-10-01', '2025-01-01'],
  ['anio', '2026-08-05', '2024-01-01', '2025-01-01'],
])('%s, seen on %s, goes from %s to before %s', (period, today, from, to) => {
  // With 2024 handed in and today in 2026, a period that took the wrong one would fail.
  expect(daysOf(period, 2024, today)).toEqual({ from, to })
})
