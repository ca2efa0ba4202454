/*
 * Checks which days and which label each choice gives, with the year fixed at 2024 and today at
 * 2026-07-01, so that a result shows which of the two it came from.
 */
import { expect, test } from 'vitest'
import { type PeriodChoice, resolveResumenPeriod } from './period.ts'

test.each<[PeriodChoice, newest: string | null, label: string, from?: string, to?: string]>([
  ['auto', '2025-03-31', 'Q1 2025 (auto)', '2025-01-01', '2025-03-31'],
  ['auto', null, 'Q3 2026 (actual)', '2026-07-01', '2026-09-30'],
  // the chosen year is that of a quarter or a whole year only
  ['q-current', null, 'Q3 2026', '2026-07-01', '2026-09-30'],
  ['4', null, 'Q4 2024', '2024-10-01', '2024-12-31'],
  ['year', null, 'Año 2024', '2024-01-01', '2024-12-31'],
  ['all', null, 'Histórico completo'],
])('%s, with the newest document of %s, is %s', (choice, newest, label, from, to) => {
  // `toEqual` ignores undefined properties, so the whole history passes without days.
  expect(resolveResumenPeriod(choice, 2024, '2026-07-01', newest)).toEqual({ label, from, to })
})
