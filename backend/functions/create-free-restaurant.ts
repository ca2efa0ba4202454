/** Gives an account its first restaurant, ready to be entered with its master PIN. */
import { randomInt } from 'node:crypto'
import { type Country, countryNamed, countryOf, firstPoints, usualPoints } from '../../domain/countries.ts'
import { zoneIn } from '../../domain/country-clocks.ts'
import type { BodyOf } from '../../domain/http-functions/index.ts'
import { plainName } from '../../domain/plain-name.ts'
import type { FiscalSettings } from '../../domain/settings.ts'
import { RequestError } from '../server/errors.ts'
import type { Ground } from '../server/ground.ts'
import { httpFunction } from '../server/http-function.ts'

/**
 * The stored restaurant as the query answers it, with is_new telling whether this very request
 * made it.
 */
interface Made {
  id: string
  nombre: string
  logo_url: string | null
  color_primario: string | null
  config_fiscal: object
  is_new: boolean
  owner_email: string
}

/**
 * The database function decides whether the account gets a new restaurant or the one it has. The
 * PIN is drawn beforehand because it has to be stored along with the row, and it is told only when
 * the restaurant is new.
 */
export default httpFunction('create-free-restaurant', async (given, { claims }, ground) => {
  if (!claims.session) throw new RequestError(401, 'signed_out', 'Inicia sesión para crear tu restaurante.')
  // Numbers from 0 to 9999, filled up with zeros to four digits: 42 becomes 0042.
  const pin = String(randomInt(10_000)).padStart(4, '0')
  // The owner's address and is_new are taken out here, so neither goes back in the answer.
  const [{ is_new, owner_email, ...restaurant }] = await ground.db.withAllRights(query =>
    query<Made>(
      `select (restaurant).id, (restaurant).nombre, (restaurant).logo_url, (restaurant).color_primario,
         (restaurant).config_fiscal, (restaurant).owner_email, is_new
       from private.first_restaurant($1::text::uuid, $2::text::jsonb, $3)`,
      [claims.session as string, JSON.stringify(rowOf(given)), pin],
    ),
  )
  // The PIN drawn above was not stored for this restaurant, so telling it would hand out one that
  // doesn't work.
  if (!is_new) return restaurant
  return { ...restaurant, pin_maestro: pin, pin_enviado: await mailMasterPin(owner_email, pin, ground) }
})

/**
 * Answers whether the mail went out. Whoever signs up chooses the address and the restaurant's name: only who has confirmed the
 * address may be told that name, strangers get none of these words.
 */
export async function mailMasterPin(to: string, pin: string, { mail, settings }: Ground, name = '') {
  // With an empty name the bracket adds nothing and the sentence reads on without a gap. The
  // handler above passes no name, so its mail never shows the one that was chosen.
  const text = `Hola:

Tu restaurante ${name && `«${plainName(name)}» `}ya está en Zantivo. Este es su PIN maestro, con el que entras como encargado en cualquier dispositivo del restaurante:

${pin}

Guárdalo bien y no lo compartas con el equipo: cada persona tiene su propio PIN. Si lo pierdes, puedes crear otro en la pantalla donde se pide.

${settings.siteUrl}/admin-panel/login`
  try {
    await mail.send({ to, subject: 'El PIN maestro de tu restaurante', text })
    // Sending can succeed without a mail server, when mails are only kept. That must not be told
    // as sent.
    return settings.mailUrl !== null
  } catch (error) {
    // The restaurant exists by now, so a failed mail must not fail the request: the owner still
    // gets the PIN in the answer.
    console.error('[ZV] master PIN by mail', error)
    return false
  }
}

/**
 * Turns the form into the row to be stored. Each text passes through text(), so a missing field
 * becomes an empty one.
 */
function rowOf(given: BodyOf<'create-free-restaurant'>) {
  // What was typed wins over what was located, and further down each fills in for the other: with
  // only geo_city set to Bogotá, ciudad and geo_city both become Bogotá.
  const ciudad = text(given.ciudad) || text(given.geo_city)
  const pais = text(given.pais) || text(given.geo_country)
  const telefono = text(given.telefono)
  // A country that isn't recognised gets the default settings, while its name is stored as it was
  // written.
  const country = countryNamed(pais) ?? countryOf(null)
  return {
    nombre: text(given.nombre) || 'Mi Restaurante',
    zona_horaria: zoneIn(country, timeZone(given.zona_horaria)),
    telefono,
    ciudad,
    pais,
    geo_country: text(given.geo_country) || pais,
    geo_city: text(given.geo_city) || ciudad,
    geo_country_code: text(given.geo_country_code),
    datos_fiscales: {
      cif: '',
      razon_social: '',
      direccion: text(given.localidad),
      ciudad,
      pais,
      telefono,
      empleados: text(given.empleados),
    },
    config_servicio: { telefono },
    ...firstSettings(country, {
      iva: given.impuesto_pct ?? undefined,
      moneda: text(given.moneda_codigo),
      moneda_simbolo: text(given.moneda_simbolo),
      impuesto_nombre: text(given.impuesto_nombre),
      moneda_decimales: given.moneda_decimales ?? undefined,
    }),
  }
}

/** The money of the country, as far as the owner has not chosen another one, and rules of the club that fit it. */
export function firstSettings({ code, money }: Country, chosen: FiscalSettings = {}) {
  // An empty text counts as not chosen, hence || here, whereas the numbers go through number() so
  // that a 0 is kept.
  const moneda = chosen.moneda || money.code
  // The points follow the currency chosen, not the country. Where they equal the usual ones, no
  // club is written at all.
  const points = firstPoints(moneda)
  return {
    config_fiscal: {
      serie: '001',
      pais: code,
      iva: number(chosen.iva, money.taxPct),
      moneda,
      moneda_simbolo: chosen.moneda_simbolo || money.symbol,
      impuesto_nombre: chosen.impuesto_nombre || money.taxName,
      moneda_decimales: number(chosen.moneda_decimales, money.decimals),
    },
    // the usual ones are made for euros
    ...(points !== usualPoints && {
      club: { puntos_por_euro: points, porcentaje_cashback: 5, puntos_meta: 100 },
    }),
  }
}

/**
 * Anything but a string becomes empty. Runs of white space, line breaks included, shrink to one
 * space, and at most 200 characters are kept.
 */
export const text = (given: unknown) =>
  typeof given === 'string' ? given.replace(/\s+/g, ' ').trim().slice(0, 200) : ''
/** Zero is a value: some countries have no tax, or no decimals. */
const number = (given: unknown, usual: number) => (typeof given === 'number' && given >= 0 ? given : usual)

export function timeZone(given: unknown) {
  try {
    // Intl throws a RangeError for a zone it doesn't know, and that is the check. A valid name
    // comes back as Intl resolves it, while an empty or unknown one ends in the catch.
    return new Intl.DateTimeFormat('es', { timeZone: text(given) }).resolvedOptions().timeZone
  } catch {
    return 'Europe/Madrid'
  }
}
