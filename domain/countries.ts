/**
 * Countries and what differs between them: the money, the tax, how people are called and found, and what a ticket says. Whoever
 * wants to know it of a restaurant asks here, by its `config_fiscal`.
 */
import type { FiscalSettings } from './settings.ts'

export interface Currency {
  /** ISO 4217. */
  code: string
  /** Stands after an amount. */
  symbol: string
  taxName: string
  taxPct: number
  decimals: number
}

export interface Country {
  /** As the restaurant keeps it. */
  code: string
  name: string
  /** As maps, browsers and networks call it. */
  region: string
  /** With what a new restaurant starts. */
  money: Currency
  /** All rates of the tax in per cent. */
  taxRates: number[]
  /** So much of the currency buys what a euro buys: a round number, by which the first amounts and rules are set. */
  worthOfEuro: number
  phone: {
    prefix: string
    /** As people there write one. */
    sample: string
    /** How many digits follow the prefix, at least and at most. */
    digits: [least: number, most: number]
    /** Stands between the prefix and a mobile's number, for whoever calls from abroad. */
    mobile: string
    /** Once stood there: some still write it. */
    formerMobile: string
  }
  /** Of an address there; empty where letters come without one. */
  postcode: string
  city: string
  /** The name of the taxpayer's number on tickets and invoices. */
  taxId: string
  /** Whether tickets go by the rules of the Spanish tax agency, and may name it. */
  isVerifactu: boolean
}

type Money = [code: string, symbol: string, worthOfEuro: number, decimals?: number]

const euro: Money = ['EUR', '€', 1]
const dollar: Money = ['USD', '$', 1]

interface Told {
  money: Money
  tax: [name: string, usual: number, ...others: number[]]
  /** "34 600 000 000": the prefix and a number. Shorter numbers of a country have so many digits at least. */
  phone: string
  shortest?: number
  mobile?: string
  formerMobile?: string
  /** "08001 Barcelona" */
  place: string
  taxId: string
  region?: string
  isVerifactu?: boolean
}

function country(code: string, name: string, told: Told): Country {
  const [currency, symbol, worthOfEuro, decimals = 2] = told.money
  const [taxName, taxPct, ...others] = told.tax
  const [prefix, ...groups] = told.phone.split(' ')
  const digits = groups.join('').length
  const [, postcode = '', city] = told.place.match(/^(\S*\d\S*)? ?(.+)$/) ?? []
  return {
    code,
    name,
    region: told.region ?? code,
    money: { code: currency, symbol, taxName, taxPct, decimals },
    taxRates: [...new Set([0, taxPct, ...others])].sort((one, other) => one - other),
    worthOfEuro,
    phone: {
      prefix,
      sample: groups.join(' '),
      digits: [told.shortest ?? digits, digits],
      mobile: told.mobile ?? '',
      formerMobile: told.formerMobile ?? '',
    },
    postcode,
    city,
    taxId: told.taxId,
    isVerifactu: told.isVerifactu ?? false,
  }
}

const spanish = { money: euro, phone: '34 600 000 000', taxId: 'NIF', region: 'ES', isVerifactu: true }

/** In the order in which a new owner is offered them. */
export const countries: Country[] = [
  country('ES', 'España', {
    ...spanish,
    tax: ['IVA', 10, 4, 21],
    place: '08001 Barcelona',
  }),
  country('IC', 'España (Canarias)', {
    ...spanish,
    tax: ['IGIC', 7, 3, 9.5, 15],
    place: '35001 Las Palmas',
  }),
  country('MX', 'México', {
    money: ['MXN', '$', 20],
    tax: ['IVA', 16, 8],
    phone: '52 55 0000 0000',
    formerMobile: '1',
    place: '06000 Ciudad de México',
    taxId: 'RFC',
  }),
  country('AR', 'Argentina', {
    money: ['ARS', '$', 1000],
    tax: ['IVA', 21, 10.5],
    phone: '54 11 0000 0000',
    mobile: '9',
    place: 'C1001 Buenos Aires',
    taxId: 'CUIT',
  }),
  country('CO', 'Colombia', {
    money: ['COP', '$', 5000, 0],
    tax: ['IVA', 19, 5, 8],
    phone: '57 300 000 0000',
    place: '110111 Bogotá',
    taxId: 'NIT',
  }),
  country('PE', 'Perú', {
    money: ['PEN', 'S/', 4],
    tax: ['IGV', 18, 10],
    phone: '51 900 000 000',
    shortest: 8,
    place: '15001 Lima',
    taxId: 'RUC',
  }),
  country('CL', 'Chile', {
    money: ['CLP', '$', 1000, 0],
    tax: ['IVA', 19],
    phone: '56 9 0000 0000',
    place: '8320000 Santiago',
    taxId: 'RUT',
  }),
  country('EC', 'Ecuador', {
    money: dollar,
    tax: ['IVA', 15],
    phone: '593 99 000 0000',
    shortest: 8,
    place: '170101 Quito',
    taxId: 'RUC',
  }),
  country('UY', 'Uruguay', {
    money: ['UYU', '$', 50],
    tax: ['IVA', 22, 10],
    phone: '598 99 000 000',
    place: '11000 Montevideo',
    taxId: 'RUT',
  }),
  country('PY', 'Paraguay', {
    money: ['PYG', '₲', 10000, 0],
    tax: ['IVA', 10, 5],
    phone: '595 981 000 000',
    shortest: 8,
    place: '001001 Asunción',
    taxId: 'RUC',
  }),
  country('BO', 'Bolivia', {
    money: ['BOB', 'Bs', 10],
    tax: ['IVA', 13],
    phone: '591 7000 0000',
    place: 'La Paz',
    taxId: 'NIT',
  }),
  country('VE', 'Venezuela', {
    money: ['VES', 'Bs', 200],
    tax: ['IVA', 16, 8],
    phone: '58 412 000 0000',
    place: '1010 Caracas',
    taxId: 'RIF',
  }),
  country('CR', 'Costa Rica', {
    money: ['CRC', '₡', 500, 0],
    tax: ['IVA', 13],
    phone: '506 8000 0000',
    place: '10101 San José',
    taxId: 'Cédula jurídica',
  }),
  country('PA', 'Panamá', {
    money: dollar,
    tax: ['ITBMS', 7, 10],
    phone: '507 6000 0000',
    shortest: 7,
    place: 'Ciudad de Panamá',
    taxId: 'RUC',
  }),
  country('DO', 'Rep. Dominicana', {
    money: ['DOP', 'RD$', 50],
    tax: ['ITBIS', 18, 16],
    phone: '1 809 000 0000',
    place: '10100 Santo Domingo',
    taxId: 'RNC',
  }),
  country('GT', 'Guatemala', {
    money: ['GTQ', 'Q', 10],
    tax: ['IVA', 12, 5],
    phone: '502 5000 0000',
    place: '01001 Guatemala',
    taxId: 'NIT',
  }),
  country('HN', 'Honduras', {
    money: ['HNL', 'L', 25],
    tax: ['ISV', 15, 18],
    phone: '504 9000 0000',
    place: '11101 Tegucigalpa',
    taxId: 'RTN',
  }),
  country('SV', 'El Salvador', {
    money: dollar,
    tax: ['IVA', 13],
    phone: '503 7000 0000',
    place: '1101 San Salvador',
    taxId: 'NIT',
  }),
  country('NI', 'Nicaragua', {
    money: ['NIO', 'C$', 50],
    tax: ['IVA', 15],
    phone: '505 8000 0000',
    place: '11001 Managua',
    taxId: 'RUC',
  }),
  country('BR', 'Brasil', {
    money: ['BRL', 'R$', 5],
    tax: ['ICMS', 18],
    phone: '55 11 90000 0000',
    shortest: 10,
    place: '01000-000 São Paulo',
    taxId: 'CNPJ',
  }),
  country('PT', 'Portugal', {
    money: euro,
    tax: ['IVA', 23, 6, 13],
    phone: '351 910 000 000',
    place: '1000-001 Lisboa',
    taxId: 'NIF',
  }),
  country('FR', 'Francia', {
    money: euro,
    tax: ['TVA', 20, 5.5, 10],
    phone: '33 6 00 00 00 00',
    place: '75001 París',
    taxId: 'N.º TVA',
  }),
  country('IT', 'Italia', {
    money: euro,
    tax: ['IVA', 22, 4, 10],
    phone: '39 300 000 0000',
    shortest: 8,
    place: '00100 Roma',
    taxId: 'P. IVA',
  }),
  country('DE', 'Alemania', {
    money: euro,
    tax: ['MwSt', 19, 7],
    phone: '49 1500 0000000',
    shortest: 8,
    place: '10115 Berlín',
    taxId: 'USt-IdNr.',
  }),
  country('GB', 'Reino Unido', {
    money: ['GBP', '£', 1],
    tax: ['VAT', 20, 5],
    phone: '44 7000 000000',
    place: 'Londres',
    taxId: 'VAT No.',
  }),
  country('US', 'Estados Unidos', {
    money: dollar,
    tax: ['Tax', 0],
    phone: '1 201 000 0000',
    place: '10001 Nueva York',
    taxId: 'EIN',
  }),
  country('AD', 'Andorra', {
    money: euro,
    tax: ['IGI', 4.5],
    phone: '376 300 000',
    place: 'AD500 Andorra la Vella',
    taxId: 'NRT',
  }),
]

const [spain] = countries

const countryWith = (code: unknown) => countries.find(one => one.code === code)

export const countryNamed = (name: unknown) => countries.find(one => one.name === name)

/** The country of a restaurant, by its `config_fiscal`. */
export const countryOf = (settings: unknown): Country =>
  countryWith((settings as FiscalSettings | null)?.pais) ?? spain

/** By what a proxy or a browser calls the country. */
export const countryOfRegion = (region: unknown) => countries.find(one => one.region === region)

/** A round amount that buys about as much as these euros. */
export const asMuchAs = (euros: number, currency: string) =>
  euros * (countries.find(({ money }) => money.code === currency)?.worthOfEuro ?? 1)

/** Points for a euro until the restaurant has set its own. */
export const usualPoints = 10

/** The points for a unit of the currency with which a club begins: a first prize takes as much eating everywhere. */
export function firstPoints(currency: string) {
  return usualPoints / asMuchAs(1, currency)
}

/** The label of a field for the taxpayer's number: Spaniards call theirs by two names. */
export const taxIdIn = ({ taxId, isVerifactu }: Country, inSpain = taxId) => (isVerifactu ? inSpain : taxId)

/** The name for all ways of paying but cash and card. */
export const otherWays = ({ isVerifactu }: Country) => (isVerifactu ? 'Bizum/Otros' : 'Otros')

/** The currency as the countries write it that have it. */
export const currencyWith = (code: string) => countries.find(({ money }) => money.code === code)?.money

// ---------------------------------------------------------------- phones

/** A phone as it is dialled there, however it was typed. `private.dialled` does the same. */
export function dialled(phone: string | null | undefined, { code, phone: form }: Country) {
  const mark = form.mobile || form.formerMobile
  const own = form.prefix + (mark && `${mark}?`)
  const number = (phone ?? '')
    .replace(/[^\d+]/g, '')
    .replace(new RegExp(`^(\\+|00)(${own})?|^${own}(?=\\d{${form.digits.join()}}$)`), '')
    .replaceAll('+', '')
  // the zero before an area is for calls within the country; Italians dial it from everywhere
  return code === 'IT' ? number : number.replace(/^0/, '')
}

/** The phone with its country's prefix, as it is called from anywhere. A foreign one stays as it was typed. */
export function fromAbroad(phone: string, country: Country) {
  const { prefix, digits, mobile } = country.phone
  const typed = phone.replace(/[^\d+]/g, '')
  const number = dialled(phone, country)
  const isForeign = /^(\+|00)/.test(typed) && !typed.replace(/^(\+|00)/, '').startsWith(prefix)
  const isWhole = number.length >= digits[0] && number.length <= digits[1]
  return isWhole && !isForeign ? prefix + mobile + number : typed.replace(/^00|\+/g, '')
}

/** "+56 9 0000 0000" */
export const samplePhone = ({ phone: { prefix, sample } }: Country) => `+${prefix} ${sample}`

// ---------------------------------------------------------------- addresses

/** How a postcode looks there, as a part of a pattern. Without postcodes nothing is one. */
export const postcodeForm = ({ postcode }: Country) =>
  postcode.replace(/\d/g, '\\d').replace(/[A-Z]/g, '[A-Z]?') || '(?!)'

/** "Calle Mayor 1, 08001 Barcelona" */
export const sampleAddress = ({ postcode, city }: Country) =>
  `Calle Mayor 1, ${[postcode, city].filter(Boolean).join(' ')}`
