/*
 * Checks how typed minutes are bounded, and how typed changes are merged with stored hours and
 * filled up to a full week.
 */
import { expect, test } from 'vitest'
import { changedWeek, preparationTime } from './delivery-hours.ts'

test.each([
  ['20', 20],
  ['', 15],
  ['0', 15],
  ['pronto', 15],
  ['300', 240],
  ['-5', 0],
])('"%s" minutes of preparation are %i', (typed, minutes) => {
  expect(preparationTime(typed)).toBe(minutes)
})

// The empty `hasta` first replaces the stored 16:00, then counts as missing and becomes the usual
// 23:00. Tuesday's second shift is switched on without losing its usual times.
test('what was typed lies over what is stored by now, and every day is complete', () => {
  const stored = { lunes: { activo: true, desde: '12:00', hasta: '16:00' } }
  const week = changedWeek(stored, { lunes: { hasta: '' }, martes: { turno2: { activo: true } } })
  const evening = { activo: false, desde: '20:00', hasta: '23:30' }
  expect(Object.keys(week)).toHaveLength(7)
  expect(week.lunes).toEqual({ activo: true, desde: '12:00', hasta: '23:00', turno2: evening })
  expect(week.martes).toEqual({
    ...{ activo: false, desde: '11:00', hasta: '23:00' },
    turno2: { ...evening, activo: true },
  })
})
