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
  /** The first one is that of most people. */
  zones: string[]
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
  /** By their last names, but for the first. */
  zones: string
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
    zones: told.zones.split(' '),
  }
}

const spanish = { money: euro, phone: '34 600 000 000', taxId: 'NIF', region: 'ES', isVerifactu: true }

/** In the order in which a new owner is offered them. */
export const countries: Country[] = [
  country('ES', 'España', {
    ...spanish,
    tax: ['IVA', 10, 4, 21],
    place: '08001 Barcelona',
    zones: 'Europe/Madrid Ceuta',
  }),
  country('IC', 'España (Canarias)', {
    ...spanish,
    tax: ['IGIC', 7, 3, 9.5, 15],
    place: '35001 Las Palmas',
    zones: 'Atlantic/Canary',
  }),
  country('MX', 'México', {
    money: ['MXN', '$', 20],
    tax: ['IVA', 16, 8],
    phone: '52 55 0000 0000',
    formerMobile: '1',
    place: '06000 Ciudad de México',
    taxId: 'RFC',
    zones:
      'America/Mexico_City Cancun Merida Monterrey Matamoros Chihuahua Ciudad_Juarez Ojinaga Mazatlan Bahia_Banderas Hermosillo Tijuana Ensenada Santa_Isabel',
  }),
  country('AR', 'Argentina', {
    money: ['ARS', '$', 1000],
    tax: ['IVA', 21, 10.5],
    phone: '54 11 0000 0000',
    mobile: '9',
    place: 'C1001 Buenos Aires',
    taxId: 'CUIT',
    zones:
      'America/Argentina/Buenos_Aires Cordoba Salta Tucuman Mendoza Jujuy Catamarca La_Rioja San_Juan San_Luis Rio_Gallegos Ushuaia',
  }),
  country('CO', 'Colombia', {
    money: ['COP', '$', 5000, 0],
    tax: ['IVA', 19, 5, 8],
    phone: '57 300 000 0000',
    place: '110111 Bogotá',
    taxId: 'NIT',
    zones: 'America/Bogota',
  }),
  country('PE', 'Perú', {
    money: ['PEN', 'S/', 4],
    tax: ['IGV', 18, 10],
    phone: '51 900 000 000',
    shortest: 8,
    place: '15001 Lima',
    taxId: 'RUC',
    zones: 'America/Lima',
  }),
  country('CL', 'Chile', {
    money: ['CLP', '$', 1000, 0],
    tax: ['IVA', 19],
    phone: '56 9 0000 0000',
    place: '8320000 Santiago',
    taxId: 'RUT',
    zones: 'America/Santiago Punta_Arenas Coyhaique Easter',
  }),
  country('EC', 'Ecuador', {
    money: dollar,
    tax: ['IVA', 15],
    phone: '593 99 000 0000',
    shortest: 8,
    place: '170101 Quito',
    taxId: 'RUC',
    zones: 'America/Guayaquil Galapagos',
  }),
  country('UY', 'Uruguay', {
    money: ['UYU', '$', 50],
    tax: ['IVA', 22, 10],
    phone: '598 99 000 000',
    place: '11000 Montevideo',
    taxId: 'RUT',
    zones: 'America/Montevideo',
  }),
  country('PY', 'Paraguay', {
    money: ['PYG', '₲', 10000, 0],
    tax: ['IVA', 10, 5],
    phone: '595 981 000 000',
    shortest: 8,
    place: '001001 Asunción',
    taxId: 'RUC',
    zones: 'America/Asuncion',
  }),
  country('BO', 'Bolivia', {
    money: ['BOB', 'Bs', 10],
    tax: ['IVA', 13],
    phone: '591 7000 0000',
    place: 'La Paz',
    taxId: 'NIT',
    zones: 'America/La_Paz',
  }),
  country('VE', 'Venezuela', {
    money: ['VES', 'Bs', 200],
    tax: ['IVA', 16, 8],
    phone: '58 412 000 0000',
    place: '1010 Caracas',
    taxId: 'RIF',
    zones: 'America/Caracas',
  }),
  country('CR', 'Costa Rica', {
    money: ['CRC', '₡', 500, 0],
    tax: ['IVA', 13],
    phone: '506 8000 0000',
    place: '10101 San José',
    taxId: 'Cédula jurídica',
    zones: 'America/Costa_Rica',
  }),
  country('PA', 'Panamá', {
    money: dollar,
    tax: ['ITBMS', 7, 10],
    phone: '507 6000 0000',
    shortest: 7,
    place: 'Ciudad de Panamá',
    taxId: 'RUC',
    zones: 'America/Panama',
  }),
  country('DO', 'Rep. Dominicana', {
    money: ['DOP', 'RD$', 50],
    tax: ['ITBIS', 18, 16],
    phone: '1 809 000 0000',
    place: '10100 Santo Domingo',
    taxId: 'RNC',
    zones: 'America/Santo_Domingo',
  }),
  country('GT', 'Guatemala', {
    money: ['GTQ', 'Q', 10],
    tax: ['IVA', 12, 5],
    phone: '502 5000 0000',
    place: '01001 Guatemala',
    taxId: 'NIT',
    zones: 'America/Guatemala',
  }),
  country('HN', 'Honduras', {
    money: ['HNL', 'L', 25],
    tax: ['ISV', 15, 18],
    phone: '504 9000 0000',
    place: '11101 Tegucigalpa',
    taxId: 'RTN',
    zones: 'America/Tegucigalpa',
  }),
  country('SV', 'El Salvador', {
    money: dollar,
    tax: ['IVA', 13],
    phone: '503 7000 0000',
    place: '1101 San Salvador',
    taxId: 'NIT',
    zones: 'America/El_Salvador',
  }),
  country('NI', 'Nicaragua', {
    money: ['NIO', 'C$', 50],
    tax: ['IVA', 15],
    phone: '505 8000 0000',
    place: '11001 Managua',
    taxId: 'RUC',
    zones: 'America/Managua',
  }),
  country('BR', 'Brasil', {
    money: ['BRL', 'R$', 5],
    tax: ['ICMS', 18],
    phone: '55 11 90000 0000',
    shortest: 10,
    place: '01000-000 São Paulo',
    taxId: 'CNPJ',
    zones:
      'America/Sao_Paulo Bahia Fortaleza Recife Maceio Belem Santarem Araguaina Manaus Porto_Velho Boa_Vista Cuiaba Campo_Grande Rio_Branco Eirunepe Noronha',
  }),
  country('PT', 'Portugal', {
    money: euro,
    tax: ['IVA', 23, 6, 13],
    phone: '351 910 000 000',
    place: '1000-001 Lisboa',
    taxId: 'NIF',
    zones: 'Europe/Lisbon Madeira Azores',
  }),
  country('FR', 'Francia', {
    money: euro,
    tax: ['TVA', 20, 5.5, 10],
    phone: '33 6 00 00 00 00',
    place: '75001 París',
    taxId: 'N.º TVA',
    zones: 'Europe/Paris',
  }),
  country('IT', 'Italia', {
    money: euro,
    tax: ['IVA', 22, 4, 10],
    phone: '39 300 000 0000',
    shortest: 8,
    place: '00100 Roma',
    taxId: 'P. IVA',
    zones: 'Europe/Rome',
  }),
  country('DE', 'Alemania', {
    money: euro,
    tax: ['MwSt', 19, 7],
    phone: '49 1500 0000000',
    shortest: 8,
    place: '10115 Berlín',
    taxId: 'USt-IdNr.',
    zones: 'Europe/Berlin Busingen',
  }),
  country('GB', 'Reino Unido', {
    money: ['GBP', '£', 1],
    tax: ['VAT', 20, 5],
    phone: '44 7000 000000',
    place: 'Londres',
    taxId: 'VAT No.',
    zones: 'Europe/London Belfast',
  }),
  country('US', 'Estados Unidos', {
    money: dollar,
    tax: ['Tax', 0],
    phone: '1 201 000 0000',
    place: '10001 Nueva York',
    taxId: 'EIN',
    zones:
      'America/New_York Detroit Louisville Indianapolis Chicago Menominee Denver Boise Phoenix Los_Angeles Anchorage Juneau Honolulu',
  }),
  country('AD', 'Andorra', {
    money: euro,
    tax: ['IGI', 4.5],
    phone: '376 300 000',
    place: 'AD500 Andorra la Vella',
    taxId: 'NRT',
    zones: 'Europe/Andorra',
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

// ---------------------------------------------------------------- where somebody is

const lastName = (zone: string) => zone.slice(zone.lastIndexOf('/') + 1)

export const countryOfZone = (zone: string) =>
  countries.find(({ zones }) => zones.some(one => lastName(one) === lastName(zone)))

/** Countries in whose language "419" stands for all of them. */
const isInLatinAmerica = ({ zones: [zone], region }: Country) =>
  /^America/.test(zone) && region !== 'US' && region !== 'BR'

/**
 * The country of a device, by its clock and its language: "es-CL", "es-419" or plain "es". Undefined where the two do not
 * agree, so that somebody has to be asked.
 */
export function countryOfDevice(timeZone: string, language: string): Country | undefined {
  const here = countryOfZone(timeZone)
  const region = language.match(/-([A-Z]{2}|\d{3})\b/i)?.[1].toUpperCase()
  if (!here || !region || region === here.region) return here
  return region === '419' && isInLatinAmerica(here) ? here : undefined
}

/** The clock of a restaurant that was made on this device, which may stand in another country. */
export const zoneIn = (country: Country, ofDevice: string) =>
  countryOfZone(ofDevice)?.code === country.code ? ofDevice : country.zones[0]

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
