import { expect, test } from 'vitest'
import { servicesOf, withServices } from './restaurant-services.ts'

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

test('bookings and orders that have no hours yet get none on days on which the restaurant is closed', () => {
  const { reservas, llevar, domicilio } = withServices(row, { delivery: true }).horarios_servicios
  for (const week of [reservas, llevar, domicilio])
    expect([week?.lunes.abierto, week?.martes.abierto, week?.domingo.abierto]).toEqual([false, true, true])
})

test('the two switches of the delivery are one', () => {
  const stored = { ...row, config_servicio: { delivery: true }, reparto_activo: false }
  expect(servicesOf(stored).delivery).toBe(false)
  expect(servicesOf({ ...stored, ...withServices(stored, { delivery: true }) }).delivery).toBe(true)
  expect(withServices(stored, { salon: false }).reparto_activo).toBe(false)
})
