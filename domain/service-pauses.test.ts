/*
 * Holds one moment fixed, 13:00 in Madrid, and checks against it which pauses and blocked times
 * still count and when the day's service ends. Pauses are compared as instants, blocked times as
 * texts on the restaurant's clock. Adding and removing blocked times is tested without any clock.
 */
import { expect, test } from 'vitest'
import {
  endOfServiceToday,
  isBloqueoReservaActive,
  isPausaActive,
  withoutSlot,
  withSlot,
} from './service-pauses.ts'

// a Friday
const now = new Date('2027-01-29T13:00+01:00')
const zona_horaria = 'Europe/Madrid'

test('a pause ends by itself at its time, or lasts until somebody ends it', () => {
  const pause = (hasta: string | null, pausado = true) =>
    isPausaActive({ pausado, motivo: '', hasta }, now.getTime())
  const later = '2027-01-29T13:30+01:00'
  // The third pause ends exactly now and is over already; the fourth is switched off, whatever its
  // end says.
  expect([pause(later), pause(null), pause(now.toISOString()), pause(later, false)]).toEqual([
    true,
    true,
    false,
    false,
  ])
})

test('a blocked time counts until it is over', () => {
  const isActive = (fecha: string, hasta: string) =>
    isBloqueoReservaActive({ fecha, desde: '12:00', hasta, motivo: '' }, '2027-01-29 13:00')
  expect(isActive('2027-01-29', '13:01')).toBe(true)
  expect(isActive('2027-01-29', '13:00')).toBe(false)
  expect(isActive('2027-01-30', '09:00')).toBe(true)
  expect(isActive('2027-01-28', '23:00')).toBe(false)
  // An empty end is read as "24:00", which sorts after every time of that day.
  expect(isActive('2027-01-29', '')).toBe(true)
})

test('a blocked time is stored once, and found again where others have changed the list', () => {
  const slot = { fecha: '2027-01-29', desde: '13:00', hasta: '16:00', motivo: 'Lleno' }
  const other = { ...slot, desde: '20:00', hasta: '23:00' }
  const pauses = { llevar: { pausado: true, motivo: '', hasta: null }, reservas: { bloqueos: [other, slot] } }
  // Null says that there is nothing to change, as it does for a slot that is not found.
  expect(withSlot(pauses, slot)).toBeNull()
  expect(withSlot({}, slot)).toEqual({ reservas: { bloqueos: [slot] } })
  expect(withoutSlot(pauses, slot)).toEqual({ ...pauses, reservas: { bloqueos: [other] } })
  expect(withoutSlot({}, slot)).toBeNull()
})

const friday = (viernes: object) => ({ viernes })
const office = { abierto: true, inicio: '13:00', fin: '16:00' }

// The expected end is the day of January, the hour and the minute on Madrid's clock.
test.each<[string, object, number[] | null]>([
  ['the delivery hours', { horario_reparto: friday({ desde: '11:00', hasta: '22:30' }) }, [29, 22, 30]],
  ['those of pick-ups', { horarios_servicios: { llevar: friday({ ...office, fin: '15:00' }) } }, [29, 15, 0]],
  [
    'the last shift',
    { horarios: friday({ ...office, turno2: { activo: true, inicio: '20:00', fin: '23:30' } }) },
    [29, 23, 30],
  ],
  [
    'a shift that is switched off',
    { horarios: friday({ ...office, turno2: { activo: false, fin: '23:30' } }) },
    [29, 16, 0],
  ],
  ['past midnight', { horarios: friday({ inicio: '20:00', fin: '01:30' }) }, [30, 1, 30]],
  [
    'after midnight, when the evening before still lasts',
    { horarios: { jueves: { inicio: '20:00', fin: '14:00' }, viernes: { inicio: '20:00', fin: '23:00' } } },
    [29, 14, 0],
  ],
  ['over already', { horarios: friday({ inicio: '08:00', fin: '12:00' }) }, null],
  ['no hours for today', { horario_reparto: {}, horarios: friday(office) }, null],
])('the service of today ends: %s', (_, schedules, end) => {
  // The case's schedules come last to replace the empty ones. An `horario_reparto` of `{}` is not
  // null, so it still hides `horarios`.
  const given = { horario_reparto: null, horarios_servicios: {}, horarios: {}, zona_horaria, ...schedules }
  const [day, hour, minute] = end ?? []
  // Madrid is an hour ahead of UTC in January: 22:30 there is 21:30 in the result.
  expect(endOfServiceToday(given, now)).toBe(
    end && new Date(Date.UTC(2027, 0, day, hour - 1, minute)).toISOString(),
  )
})
