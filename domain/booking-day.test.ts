/*
 * Pins down how a day of bookings is grouped, counted and offered: bookings by the hour, the
 * figures of the house, and the time that a booking form proposes. The functions get the clock and
 * the slots as arguments, so no test depends on the real time.
 */
import { expect, test } from 'vitest'
import { byHour, figuresOf, offerTime, serviceAt, withDinner, withTime } from './booking-day.ts'

const booking = (hora: string, pax: number, mesas_ids: string[] = [], mesa_id: string | null = null) => ({
  hora,
  pax,
  mesas_ids,
  mesa_id,
})

test('a day goes hour by hour, and dinner begins at five', () => {
  // Given out of order and once with seconds; the groups come back sorted, and hours without
  // bookings are left out.
  const hours = byHour([
    booking('13:07:12', 2),
    booking('09:30', 1),
    booking('13:45', 4),
    booking('23:30', 2),
  ])
  expect(hours.map(({ hours, bookings }) => [hours, bookings.length])).toEqual([
    ['09:00 - 10:00', 1],
    ['13:00 - 14:00', 2],
    ['23:00 - 24:00', 1],
  ])
  expect(['16:59', '17:00'].map(serviceAt)).toEqual(['almuerzo', 'cena'])
})

test('the house is as full as its seats; tables of a booking are not free, and walls are no tables', () => {
  const table = (id: string, capacidad: number | null, forma: string | null = null) => ({
    id,
    capacidad,
    forma,
  })
  // The wall has no seats, so there are 12, and 5 guests make 41.7, rounded to 42 percent.
  // Bookings take `a` and `b`, one of them named only by `mesa_id`, which leaves `c` with its 6
  // seats.
  const tables = [
    table('a', 4),
    table('b', 2),
    table('c', 6, 'circular:90:90:0'),
    table('w', null, 'wall:9:90'),
  ]
  expect(figuresOf([booking('20:00', 3, ['a', 'b']), booking('21:00', 2, [], 'b')], tables)).toEqual({
    bookings: 2,
    pax: 5,
    full: 42,
    freeSeats: 6,
    freeTables: 1,
  })
  // Without seats there is no share to work out, so `full` is null and not zero.
  expect(figuresOf([], [])).toMatchObject({ full: null, freeTables: 0 })
})

const slots = { almuerzo: ['13:00', '13:15', '14:00', '14:15'], cena: ['20:00', '20:15'] }
const noDinner = { ...slots, cena: [] }
const today = '2027-01-30'

// At 14:07 the slot at 14:00 is 7 minutes away and the one at 14:15 is 8, so the earlier one wins.
// On another day the clock only decides between lunch and dinner.
test.each([
  ['the nearest one today', slots, '', today, '14:07', 'almuerzo', '14:00'],
  ['the first one of another day', slots, '', '2027-01-31', '14:07', 'almuerzo', '13:00'],
  ['dinner in the evening', slots, '', '2027-01-31', '18:00', 'cena', '20:00'],
  ['lunch in the evening where there is no dinner', noDinner, '', '2027-01-31', '18:00', 'almuerzo', '13:00'],
  ['the chosen one while the day has it', slots, '20:15', today, '12:00', 'cena', '20:15'],
  ['another one when it has not', noDinner, '20:15', today, '12:00', 'almuerzo', '13:00'],
  ['none on a closed day', { almuerzo: [], cena: [] }, '20:15', today, '12:00', 'cena', ''],
])('offers %s', (_, day, chosen, fecha, time, service, hora) => {
  expect(offerTime(day, chosen, fecha, { date: today, time })).toEqual({ service, hora })
})

test('one long shift has a dinner, a late lunch has none', () => {
  expect(withDinner({ almuerzo: ['16:45', '17:00', '20:00'], cena: [] })).toEqual({
    almuerzo: ['16:45'],
    cena: ['17:00', '20:00'],
  })
  const late = { almuerzo: ['16:45', '17:00'], cena: [] }
  // A slot at 17:00 alone does not make a dinner. `toBe` also demands the very same object back,
  // not a copy.
  expect(withDinner(late)).toBe(late)
})

test('the time that guests were given stays on offer', () => {
  const late = withTime(slots, '13:07')
  expect(late.almuerzo).toEqual(['13:00', '13:07', '13:15', '14:00', '14:15'])
  expect(offerTime(late, '13:07', today, { date: today, time: '18:00' }).hora).toBe('13:07')
  // A time that is already on offer is not added twice.
  expect(withTime(slots, '20:00')).toEqual(slots)
})
