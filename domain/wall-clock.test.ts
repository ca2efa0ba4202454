/*
 * Sets the time zone that the module keeps and reads moments by it, on the screen and on tickets,
 * then goes the other way, from an hour on the wall to its moment.
 */
import { afterEach, expect, test } from 'vitest'
import { dateAndTime, hourAndMinutes } from './tickets/texts.ts'
import { goByClockOf, instantOf, momentOf } from './wall-clock.ts'

// The zone outlives a test, so without this the next one would go by it.
afterEach(() => goByClockOf(undefined))

test('a device from elsewhere goes by the clock of its restaurant, on the screen and on paper', () => {
  const moment = new Date('2027-01-01T23:30Z')
  goByClockOf('Asia/Tokyo')
  expect(momentOf(moment)).toEqual({ weekday: 6, date: '2027-01-02', time: '08:30' })
  expect([hourAndMinutes(moment), dateAndTime(moment)]).toEqual(['08:30', '2/1/2027, 8:30:00'])
  goByClockOf('America/Lima')
  expect([hourAndMinutes(moment), dateAndTime(moment)]).toEqual(['18:30', '1/1/2027, 18:30:00'])
})

test('a tablet that is too old to know the time zone still tells the time', () => {
  // No such zone exists: the device's own is used, so only the form of the time can be checked.
  goByClockOf('America/Ciudad_Nueva')
  expect(hourAndMinutes(new Date())).toMatch(/^\d+:\d\d$/)
})

// 01:30 on 28 March needs the second look in `instantOf`: the first lands on 23:30Z, where the
// wall shows 00:30, and an hour is added.
test.each([
  ['in winter', 'Europe/Madrid', '2027-01-29', '22:30', '2027-01-29T21:30Z'],
  ['in summer', 'Europe/Madrid', '2027-07-29', '00:30', '2027-07-28T22:30Z'],
  ['before the clocks are put forward', 'Europe/Madrid', '2027-03-28', '01:30', '2027-03-28T00:30Z'],
  ['after that', 'Europe/Madrid', '2027-03-28', '03:30', '2027-03-28T01:30Z'],
  ['after they are put back', 'Europe/Madrid', '2027-10-31', '03:30', '2027-10-31T02:30Z'],
  ['far away', 'America/Mexico_City', '2027-01-29', '20:00', '2027-01-30T02:00Z'],
])('an hour on the wall is a moment: %s', (_, timeZone, date, time, moment) => {
  expect(instantOf(date, time, timeZone)).toEqual(new Date(moment))
})
