/** The country of a device by its clock, and the clock of a country. Apart from `countries.ts`, as most pages never ask for it. */
import { type Country, countries } from './countries.ts'

/** The time zones of each country: first that of most people, then the others by their last names. */
const clocks: Record<string, string> = {
  ES: 'Europe/Madrid Ceuta',
  IC: 'Atlantic/Canary',
  MX: 'America/Mexico_City Cancun Merida Monterrey Matamoros Chihuahua Ciudad_Juarez Ojinaga Mazatlan Bahia_Banderas Hermosillo Tijuana Ensenada Santa_Isabel',
  AR: 'America/Argentina/Buenos_Aires Cordoba Salta Tucuman Mendoza Jujuy Catamarca La_Rioja San_Juan San_Luis Rio_Gallegos Ushuaia',
  CO: 'America/Bogota',
  PE: 'America/Lima',
  CL: 'America/Santiago Punta_Arenas Coyhaique Easter',
  EC: 'America/Guayaquil Galapagos',
  UY: 'America/Montevideo',
  PY: 'America/Asuncion',
  BO: 'America/La_Paz',
  VE: 'America/Caracas',
  CR: 'America/Costa_Rica',
  PA: 'America/Panama',
  DO: 'America/Santo_Domingo',
  GT: 'America/Guatemala',
  HN: 'America/Tegucigalpa',
  SV: 'America/El_Salvador',
  NI: 'America/Managua',
  BR: 'America/Sao_Paulo Bahia Fortaleza Recife Maceio Belem Santarem Araguaina Manaus Porto_Velho Boa_Vista Cuiaba Campo_Grande Rio_Branco Eirunepe Noronha',
  PT: 'Europe/Lisbon Madeira Azores',
  FR: 'Europe/Paris',
  IT: 'Europe/Rome',
  DE: 'Europe/Berlin Busingen',
  GB: 'Europe/London Belfast',
  US: 'America/New_York Detroit Louisville Indianapolis Chicago Menominee Denver Boise Phoenix Los_Angeles Anchorage Juneau Honolulu',
  AD: 'Europe/Andorra',
}

const clocksOf = ({ code }: Country) => clocks[code].split(' ')

const lastName = (zone: string) => zone.slice(zone.lastIndexOf('/') + 1)

export const countryOfZone = (zone: string) =>
  countries.find(country => clocksOf(country).some(one => lastName(one) === lastName(zone)))

/** Countries in whose language "419" stands for all of them. */
const isInLatinAmerica = (country: Country) =>
  clocks[country.code].startsWith('America') && country.region !== 'US' && country.region !== 'BR'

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
  countryOfZone(ofDevice)?.code === country.code ? ofDevice : clocksOf(country)[0]
