/*
 * Checks how stored days, form values and defaults combine, in both directions between a stored
 * week and its flat form values. `changedWeek` gets a stored week and typed values, and the days
 * it returns are compared; `weekValues` is checked by single keys.
 */
import { expect, test } from 'vitest'
import { changedWeek, weekValues } from './week-hours.ts'

test('what was typed lies over what is stored by now, and every day is complete', () => {
  const stored = { lunes: { activo: true, desde: '12:00', hasta: '16:00' } }
  const week = changedWeek('reparto', stored, {
    'reparto.lunes.to': '',
    'reparto.martes.second': true,
  })
  const evening = { activo: false, desde: '20:00', hasta: '23:30' }
  expect(Object.keys(week)).toHaveLength(7)
  // The typed empty string replaces the stored '16:00', and `||` then turns it into the '23:00' of
  // `emptied`, so clearing a field does not bring the old time back.
  expect(week.lunes).toEqual({ activo: true, desde: '12:00', hasta: '23:00', turno2: evening })
  expect(week.martes).toEqual({
    activo: false,
    desde: '11:00',
    hasta: '23:00',
    turno2: { ...evening, activo: true },
  })
})

const open = { abierto: true, inicio: '13:00', fin: '16:00' }

test.each([
  ['horarios', { ...open, turno2: { activo: false, inicio: '20:00', fin: '23:30' } }],
  ['reservas', { ...open, fin: '15:30', turno2: { activo: true, inicio: '20:00', fin: '22:30' } }],
  [
    'domicilio',
    { abierto: true, inicio: '19:00', fin: '22:30', turno2: { activo: true, inicio: '19:00', fin: '22:30' } },
  ],
] as const)('a week of %s that nobody has set is stored as it is shown', (name, day) => {
  expect(changedWeek(name, {}, {}).domingo).toEqual(day)
})

test('a stored day without a second shift has none, and hours past midnight stay as they are', () => {
  const { jueves } = changedWeek('llevar', { jueves: { ...open, inicio: '20:00', fin: '02:00' } }, {})
  // Only a day that is absent takes the default second shift of 'llevar'; this one is stored
  // without `turno2`, so it is off.
  expect(jueves).toMatchObject({ inicio: '20:00', fin: '02:00', turno2: { activo: false, inicio: '19:00' } })
  expect(weekValues('llevar', { jueves: { abierto: false } })).toMatchObject({
    'llevar.jueves.open': false,
    'llevar.jueves.from': '12:00',
  })
})
