/*
 * Plays two cashiers with one booking: `before` is what both opened, `mine` what one of them
 * saves, `stored` what the row holds by then. Only the columns that still have to be written may
 * come back.
 */
import { expect, test } from 'vitest'
import { changedBooking, type Written } from './booking-changes.ts'

const before: Written = {
  cliente_id: null,
  nombre_cliente: 'Ana',
  telefono_cliente: '600',
  email_cliente: null,
  fecha: '2027-01-30',
  hora: '21:30',
  pax: 6,
  notas: 'Ventana',
  mesas_ids: ['1', '2'],
}

test('what two cashiers write into one booking stays', () => {
  const stored = { ...before, mesa_id: '1', pax: 7, notas: 'Ventana, celiaca', mesas_ids: ['1', '2', '3'] }
  const mine = { ...before, hora: '22:00', notas: 'Ventana, trona', mesas_ids: ['2'] }
  // Table 1 was dropped here and table 3 added there, which leaves 2 and 3, and `mesa_id` follows
  // the first. The colleague's `pax` of 7 is already stored, so it is missing.
  expect(changedBooking(before, mine, stored)).toEqual({
    hora: '22:00',
    notas: 'Ventana, celiaca\nVentana, trona',
    mesas_ids: ['2', '3'],
    mesa_id: '2',
  })
})

test('nothing is written where nothing was changed, or a colleague has done the same', () => {
  const stored = { ...before, mesa_id: '1' }
  expect(changedBooking(before, before, { ...stored, pax: 7, notas: 'Terraza' })).toBeNull()
  expect(changedBooking(before, { ...before, pax: 7 }, { ...stored, pax: 7 })).toBeNull()
  expect(changedBooking(before, { ...before, notas: null }, stored)).toEqual({ notas: null })
  // older bookings name only one table
  const one = { ...before, mesas_ids: ['1'] }
  // The empty list falls back on `mesa_id`, so the tables count as unchanged.
  expect(changedBooking(one, { ...one, pax: 2 }, { ...stored, mesas_ids: [] })).toEqual({ pax: 2 })
})
