/*
 * Runs the booking rules on fixed days and made-up lists: which times a day offers to the till and
 * to guests, which blocks take times away, and which booking holds a table. The rules take the day
 * and the current time as arguments, so the results do not hang on the date of the run. One case
 * measures real time and can therefore depend on the machine.
 */
import { describe, expect, test } from 'vitest'
import {
  blocksOn,
  closedDayOn,
  type GuestRules,
  guestSlotsOn,
  guestSteps,
  holdersOfTables,
  isBlocked,
  isClosedWeekday,
  notesWithoutMarks,
  slotsOn,
  tillSteps,
} from './bookings.ts'

/** A Monday. */
const fecha = '2027-02-01'
/**
 * Lunch is fixed, so a case varies only the second shift, under the key of the weekday on which
 * `fecha` falls.
 */
const evening = (inicio: string, fin: string) => ({
  lunes: { abierto: true, inicio: '13:00', fin: '16:00', turno2: { activo: true, inicio, fin } },
})

describe('slots', () => {
  test('on a day that nobody has set the till enters lunch and dinner; guests book when the office shows it open, until half an hour before the end', () => {
    const till = slotsOn({}, fecha, tillSteps)
    // Thirteen quarter-hour steps back from 16:00 begin at 13:00: with `beforeEnd` 0 the end
    // itself is a slot.
    expect([till.almuerzo.length, till.almuerzo.at(-1)]).toEqual([13, '16:00'])
    expect([till.cena.length, till.cena.at(-1)]).toEqual([15, '23:30'])

    const guests = slotsOn(null, fecha, guestSteps)
    expect(guests.almuerzo).toEqual(['13:00', '13:30', '14:00', '14:30', '15:00', '15:30'])
    expect(guests.cena).toEqual([])
  })

  test('a closed weekday has none, and a day without a second shift no dinner', () => {
    const week = { lunes: { abierto: false }, martes: { abierto: true, inicio: '12:10', fin: '13:00' } }
    expect(isClosedWeekday(week, fecha)).toBe(true)
    expect(slotsOn(week, fecha, tillSteps)).toEqual({ almuerzo: [], cena: [] })
    // The last start is 13:00 less 30 minutes, so 12:10 fits and 12:40 does not.
    expect(slotsOn(week, '2027-02-02', guestSteps)).toEqual({ almuerzo: ['12:10'], cena: [] })
  })

  // An end before the begin counts as the next day: 00:30 becomes minute 1470, less 30 is 1440,
  // and slots must stay below 1440. With 20:15 the last start would be 19:45, before the shift
  // begins, so there is no slot.
  test.each([
    ['00:30', '23:30'],
    ['00:00', '23:30'],
    ['22:00', '21:30'],
    ['20:15', undefined],
  ])('an evening from 20:00 to %s lets the last guests in at %s', (fin, last) => {
    expect(slotsOn(evening('20:00', fin), fecha, guestSteps).cena.at(-1)).toBe(last)
  })
})

test('blocks take the times from their begin until just before their end; whole closed days are another matter', () => {
  const closed = [
    { fecha, motivo: 'Inventario', desde: '20:00', hasta: '21:00' },
    { fecha: '2027-02-02', motivo: 'Fiesta', cerrado_completo: true as const },
  ]
  const blocks = blocksOn([{ fecha, desde: '14:00', hasta: '15:00', motivo: 'Grupo' }], closed, fecha)
  expect(blocks.map(block => block.motivo)).toEqual(['Grupo', 'Inventario'])
  expect(['13:30', '14:00', '14:30', '15:00', '20:30'].filter(hora => isBlocked(blocks, hora))).toEqual([
    '14:00',
    '14:30',
    '20:30',
  ])
  // Closed hours alone do not close the day: that needs `cerrado_completo`.
  expect(closedDayOn(closed, fecha)).toBeUndefined()
  expect(closedDayOn(closed, '2027-02-02')?.motivo).toBe('Fiesta')
})

test('a restaurant with any number of blocks keeps nobody else waiting while its guests book', () => {
  // One shared object fills the list. Times outside 13:00 to 14:00 match no block, so each of them
  // walks the whole million; reading the hours anew for each time would multiply the work.
  const bloqueos = Array(1_000_000).fill({ fecha, desde: '13:00', hasta: '14:00', motivo: '' })
  const began = performance.now()
  const slots = guestSlotsOn(
    { bloqueos, horarios: null, dias_cerrados: [] } as unknown as GuestRules,
    fecha,
    {
      weekday: 1,
      date: fecha,
      time: '00:00',
    },
  )
  expect(slots[0]).toBe('14:00')
  expect(performance.now() - began).toBeLessThan(3000)
})

test('a booking holds its tables for two hours before and after; of two the later one in the list names them', () => {
  const booking = (id: string, hora: string, mesas_ids: string[], mesa_id: string | null = null) => ({
    id,
    hora,
    mesa_id,
    mesas_ids,
  })
  const bookings = [
    booking('a', '20:00', ['1', '2'], '1'),
    booking('b', '20:30:00', [], '2'),
    booking('c', '20:30', []),
  ]
  const holders = (hora: string) =>
    Object.fromEntries([...holdersOfTables(bookings, hora)].map(([table, { id }]) => [table, id]))
  // Booking a is 119 minutes away and still holds table 1; at 22:00 it is 120 away and lets go.
  // Table 2 goes to b, which the map sets after a.
  expect(holders('21:59')).toEqual({ 1: 'a', 2: 'b' })
  expect(holders('22:00')).toEqual({ 2: 'b' })
  expect(holders('18:00')).toEqual({})
})

test('notes lose their marks of tables and nothing else', () => {
  expect(notesWithoutMarks('[Mesas: 4, 5] Alergias: nueces')).toBe('Alergias: nueces')
  expect(notesWithoutMarks('[Mesas: 4]')).toBe('')
  expect(notesWithoutMarks(null)).toBe('')
})
