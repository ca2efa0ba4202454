/*
 * Checks the way from a stored restaurant row to form values and back, through servicesOf and
 * withServices. One fixture row is shared; tests that need other hours or switches spread it into
 * a new object and leave the fixture as it was. The cases cover closed days, defaults, the limits
 * of the preparation time, fallback hours and the delivery switch.
 */
import { expect, test } from 'vitest'
import { servicesOf, withServices } from './restaurant-services.ts'

/**
 * The 200 minutes lie beyond the 120 that typing can give, so a test can tell a kept value from a
 * typed one.
 */
const row = {
  horarios: { lunes: { abierto: false }, martes: { abierto: true } },
  config_servicio: { metodos_pago_domicilio: ['Efectivo'], max_pax_reserva: 12 },
  horarios_servicios: {},
  tiempo_preparacion_min: 200,
  reparto_activo: null,
  dias_cerrados: [
    { fecha: '2027-12-25', motivo: 'Navidad', cerrado_completo: true as const },
    { fecha: '2027-01-06', motivo: '', cerrado_completo: true as const },
  ],
}

test('closed days are kept by their date, and what was not typed stays', () => {
  const evening = { fecha: '2027-12-25', motivo: '', desde: '17:00', hasta: '23:59' }
  const newYear = { fecha: '2028-01-01', motivo: '', cerrado_completo: true as const }
  // Null deletes its date, a stored date is replaced in its place and a new one goes to the end.
  const stored = withServices(row, {
    'cerrado.2027-01-06': null,
    'cerrado.2027-12-25': evening,
    'cerrado.2028-01-01': newYear,
    duracion_reserva: '',
  })
  expect(stored.dias_cerrados).toEqual([evening, newYear])
  expect(stored).toMatchObject({
    config_servicio: {
      ...row.config_servicio,
      salon: true,
      takeaway: true,
      delivery: false,
      reservas: true,
      duracion_reserva: 90,
    },
    tiempo_preparacion_min: 200,
  })
})

test.each([
  ['0', 0],
  ['-5', 0],
  ['200', 120],
  ['', 15],
  ['pronto', 15],
])('"%s" minutes of preparation are %i', (tiempo_preparacion_min, minutes) => {
  expect(withServices(row, { tiempo_preparacion_min }).tiempo_preparacion_min).toBe(minutes)
})

test('a service goes by the hours of the restaurant until it is given its own', () => {
  const hours = { inicio: '18:00', fin: '23:00' }
  const truck = { ...row, horarios: { lunes: { abierto: false }, martes: { abierto: true, ...hours } } }
  expect(servicesOf(truck)).toMatchObject({
    'reservas.lunes.open': false,
    'reservas.martes.from': '18:00',
    'llevar.martes.second': false,
  })
  expect(withServices(truck, { salon: false }).horarios_servicios).toEqual({})
  // One typed field gives reservas a whole week of its own, while llevar and domicilio stay out of
  // the map.
  const { reservas, ...others } = withServices(truck, { 'reservas.martes.to': '22:00' }).horarios_servicios
  expect(reservas?.martes).toMatchObject({ inicio: '18:00', fin: '22:00' })
  expect(others).toEqual({})
})

test('the two switches of the delivery are one', () => {
  // The two switches disagree here, and reparto_activo is expected to win.
  const stored = { ...row, config_servicio: { delivery: true }, reparto_activo: false }
  expect(servicesOf(stored).delivery).toBe(false)
  expect(servicesOf({ ...stored, ...withServices(stored, { delivery: true }) }).delivery).toBe(true)
  expect(withServices(stored, { salon: false }).reparto_activo).toBe(false)
})
