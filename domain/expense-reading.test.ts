/*
 * Passes raw answers, as a model may give them, through `expenseReading` and compares the whole
 * result. The day that counts as today is fixed, so the outcome doesn't depend on the clock.
 */
import { expect, test } from 'vitest'
import { expenseReading } from './expense-reading.ts'

const today = '2026-03-10'
const read = (given: object) => expenseReading(given as Record<string, unknown>, today)

test('whatever a model answers, numbers, days and texts come out', () => {
  // Fields left out here, such as `base_10`, must come out as 0 too. Half a cent of a refund
  // rounds away from zero: -2.005 gives -2.01.
  const wrong = {
    proveedor: { a: 1 },
    nif: null,
    fecha: 'ayer',
    base_4: 'nada',
    iva_4: -2.005,
    total: '−1.234,50 €',
    lineas: 'x',
  }
  expect(read(wrong)).toEqual({
    proveedor: '',
    nif: '',
    fecha: null,
    base_4: 0,
    base_10: 0,
    base_21: 0,
    iva_4: -2.01,
    iva_10: 0,
    iva_21: 0,
    total: -1234.5,
    lineas: [],
  })
  // The first three have no product name and are dropped; in the fourth, 1e300 becomes 0.
  const lineas = [
    null,
    7,
    { producto: ' ' },
    { producto: 'Sal\n\0 fina\ud83c', cantidad: '2,5', precio_unitario: 0.01234, total: 1e300 },
  ]
  expect(read({ lineas }).lineas).toEqual([
    { producto: 'Sal fina', cantidad: 2.5, unidad: '', precio_unitario: 0.0123, total: 0, iva_pct: 0 },
  ])
})

// With no month 31, 12/31/2025 is taken month first, while 3.1.26 stays 3 January. 2026-03-11 is
// the day after `today`.
test.each([
  ['2026-03-10', '2026-03-10'],
  ['2024-02-29', '2024-02-29'],
  ['2026-02-29', null],
  ['31/12/2025', '2025-12-31'],
  ['3.1.26', '2026-01-03'],
  ['12/31/2025', '2025-12-31'],
  ['2025/12/31 14:35', '2025-12-31'],
  ['31-12-2025 14:35:10', '2025-12-31'],
  ['miércoles, 31 de diciembre de 2025', '2025-12-31'],
  ['martes 3 mar. 2026', '2026-03-03'],
  ['Dec 31, 2025', '2025-12-31'],
  ['31/02/2026', null],
  ['13/13/2025', null],
  ['31/12', null],
  ['2026-03-11', null],
  ['0026-03-01', null],
  ['2026-13-01', null],
  ['', null],
])('the day "%s" is %s', (fecha, known) => expect(read({ fecha }).fecha).toBe(known))
