/*
 * Tables run over real entries of the country list, so a change to a country's data shows here as
 * well as a change to the functions. A house is looked up by its stored code, a device by its
 * clock and language, a phone by the country's name. Each row stands alone, with no state between
 * rows.
 */
import { expect, test } from 'vitest'
import {
  countryNamed,
  countryOf,
  dialled,
  firstPoints,
  fromAbroad,
  sampleAddress,
  samplePhone,
} from './countries.ts'
import { countryOfDevice } from './country-clocks.ts'

// The points are 10 divided by what a euro is worth in the currency: 10 / 1000 = 0.01 for CLP, 10
// / 20 = 0.5 for MXN. The Canaries keep their own code and tax, yet share the region ES.
test.each([
  {
    pais: 'CL',
    money: { code: 'CLP', symbol: '$', taxName: 'IVA', taxPct: 19, decimals: 0 },
    points: 0.01,
    phone: '+56 9 0000 0000',
    address: 'Calle Mayor 1, 8320000 Santiago',
    is: { region: 'CL', taxId: 'RUT', isVerifactu: false },
  },
  {
    pais: 'MX',
    money: { code: 'MXN', symbol: '$', taxName: 'IVA', taxPct: 16, decimals: 2 },
    points: 0.5,
    phone: '+52 55 0000 0000',
    address: 'Calle Mayor 1, 06000 Ciudad de México',
    is: { region: 'MX', taxId: 'RFC', isVerifactu: false },
  },
  {
    pais: 'IC',
    money: { code: 'EUR', symbol: '€', taxName: 'IGIC', taxPct: 7, decimals: 2 },
    points: 10,
    phone: '+34 600 000 000',
    address: 'Calle Mayor 1, 35001 Las Palmas',
    is: { region: 'ES', taxId: 'NIF', isVerifactu: true },
  },
  {
    pais: 'ES',
    money: { code: 'EUR', symbol: '€', taxName: 'IVA', taxPct: 10, decimals: 2 },
    points: 10,
    phone: '+34 600 000 000',
    address: 'Calle Mayor 1, 08001 Barcelona',
    is: { region: 'ES', taxId: 'NIF', isVerifactu: true },
  },
])('a house in $pais', ({ pais, money, points, phone, address, is }) => {
  const country = countryOf({ pais })
  // An unknown code falls back to Spain, so `code` is compared too: otherwise a lost Spanish entry
  // could go unnoticed.
  expect(country).toMatchObject({ code: pais, money, ...is })
  expect([firstPoints(money.code), samplePhone(country), sampleAddress(country)]).toEqual([
    points,
    phone,
    address,
  ])
})

// Zones match by their last names, which is why both spellings of Buenos Aires are found. Plain
// "es" leaves it to the clock, while "419" agrees only with a Latin American one, and neither
// Madrid nor New York is that.
test.each([
  ['Europe/Madrid', 'es-ES', 'España'],
  ['Europe/Madrid', 'es', 'España'],
  ['Atlantic/Canary', 'es-ES', 'España (Canarias)'],
  ['America/Santiago', 'es-419', 'Chile'],
  ['America/Argentina/Buenos_Aires', 'es-AR', 'Argentina'],
  ['America/Buenos_Aires', 'es-AR', 'Argentina'],
  ['Europe/Madrid', 'es-419', undefined],
  ['Europe/Madrid', 'es-MX', undefined],
  ['America/New_York', 'es-419', undefined],
  ['UTC', 'es-MX', undefined],
])('a device with the clock of %s and the language %s is in %s', (zone, language, name) =>
  expect(countryOfDevice(zone, language)?.name).toBe(name),
)

// A prefix typed without "+" or "00" goes only if a whole number follows: after the 55 of "55 3221
// 1234" come 8 digits, fewer than Brazil's 10, so it stays as the area.
test.each([
  ['España', '600 000 311', '600000311', '34600000311'],
  ['España', '0034 600-000-311', '600000311', '34600000311'],
  ['España', '+56 9 8765 0001', '56987650001', '56987650001'],
  ['España', '34600000311', '600000311', '34600000311'],
  ['España', '', '', ''],
  ['Chile', '987650001', '987650001', '56987650001'],
  ['Chile', '+56 9 8765 0001', '987650001', '56987650001'],
  ['Chile', '+34 600 000 311', '34600000311', '34600000311'],
  ['México', '55 1234 5678', '5512345678', '525512345678'],
  ['México', '+52 1 55 1234 5678', '5512345678', '525512345678'],
  ['Argentina', '011 2345 6789', '1123456789', '5491123456789'],
  ['Argentina', '+54 9 11 2345-6789', '1123456789', '5491123456789'],
  ['Uruguay', '099 123 456', '99123456', '59899123456'],
  ['Brasil', '55 3221 1234', '5532211234', '555532211234'],
  ['Estados Unidos', '(201) 555-0123', '2015550123', '12015550123'],
  ['Italia', '06 1234 5678', '0612345678', '390612345678'],
])('in %s "%s" is dialled as %s, and from abroad as %s', (name, phone, within, abroad) => {
  const country = countryOf({ pais: countryNamed(name)?.code })
  expect([dialled(phone, country), fromAbroad(phone, country)]).toEqual([within, abroad])
})
