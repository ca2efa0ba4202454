/*
 * Follows a row through reading and saving: `profileOf` shows it, `withProfile` gives the columns
 * to store, and that result can be read as a row again.
 */
import { expect, test } from 'vitest'
import { profileOf, withProfile } from './restaurant-profile.ts'

test('a restaurant that has just signed up shows what it gave there, and saving brings it onto the tickets', () => {
  const business = { cif: 'B1', direccion: 'Calle Mayor 3', telefono: '956 1', average_spend_target: 25 }
  const row = { nombre: 'Casa Paca', datos_fiscales: business, config_impresoras: { kitchen: '10.0.0.5' } }
  expect(profileOf(row)).toMatchObject({ nif: 'B1', address: 'Calle Mayor 3', phone: '956 1', ig: '' })
  // The address was not typed, yet it moves from the sign-up's key to the profile's and onto the
  // tickets, which had no design.
  const saved = withProfile(row, { phone: '956 2', ig: '@paca' })
  expect(saved).toMatchObject({
    datos_fiscales: {
      ...business,
      nif: 'B1',
      address: 'Calle Mayor 3',
      phone: '956 2',
      social: { ig: '@paca' },
    },
    config_impresoras: {
      kitchen: '10.0.0.5',
      ticket_design: { name: 'Casa Paca', cif: 'B1', address: 'Calle Mayor 3', phone: '956 2' },
    },
  })
  // An empty text is not nullish, so `??` does not fall back to the telephone from sign-up.
  const emptied = withProfile(saved, { phone: '' })
  expect(profileOf(emptied).phone).toBe('')
  expect(emptied.config_impresoras.ticket_design).toMatchObject({ phone: '' })
})

test('the tax id of the fiscal tickets is shown, and stays until it is changed with them', () => {
  const row = {
    nombre: 'Casa Paca',
    datos_fiscales: { nif: 'B1' },
    config_impresoras: {},
    nif_fiscal: 'B12345674',
  }
  expect(profileOf(row).nif).toBe('B12345674')
  // The typed "B2" loses to the fiscal id, which also replaces the stored "B1".
  expect(withProfile(row, { nif: 'B2' })).toMatchObject({
    datos_fiscales: { nif: 'B12345674' },
    config_impresoras: { ticket_design: { cif: 'B12345674' } },
  })
})

test('the design of the tickets keeps what only it has', () => {
  const row = {
    nombre: 'Casa Paca',
    datos_fiscales: { phone: '956 1' },
    config_impresoras: {
      ticket_design: { name: 'Paca S.L.', phone: '956 1', footer: 'Adiós', show_qr: false },
    },
  }
  // The name was not typed and the design has one, so "Paca S.L." stays. The missing tax id and
  // address are filled in, though empty.
  expect(withProfile(row, { phone: '956 2' }).config_impresoras.ticket_design).toEqual({
    name: 'Paca S.L.',
    phone: '956 2',
    footer: 'Adiós',
    show_qr: false,
    cif: '',
    address: '',
  })
})
