/** The session of this browser tab: who works here, and for which restaurant. */
import { countryOf } from '../../domain/countries.ts'

export interface StaffSession {
  local_id: string
  /** Null for the master PIN. */
  employee_id: string | null
  nombre: string
  /** The roles as stored, joined by commas. */
  rol: string
  roles: string[]
  foto_url: string | null
  restaurant: string
  logo_url: string | null
  color_primario: string | null
  moneda_simbolo: string
  moneda_codigo: string
  impuesto_nombre: string
  impuesto_pct: number
  moneda_decimales: number
  /** The code of the restaurant's country. */
  pais: string
  ts: number
  /** An operator or sales rep who looks into the restaurant. */
  impersonating?: true
}

export interface Person {
  id: string | null
  nombre: string
  rol: string | null
  foto_url?: string | null
}

/** The part of a restaurant that a session takes over. */
export interface SessionRestaurant {
  id: string
  nombre: string
  logo_url: string | null
  color_primario: string | null
  config_fiscal: unknown
}

export const manager: Person = { id: null, nombre: 'Manager', rol: 'Manager' }

/** A visitor of the public site has a record without a restaurant there, which is no session. */
export function session(): StaffSession | null {
  try {
    const kept = JSON.parse(sessionStorage.getItem('zv_session') ?? 'null')
    return kept?.local_id ? kept : null
  } catch {
    return null
  }
}

/** The restaurant of this tab, else the one that the device has last worked for. */
export function currentRestaurant(): string | null {
  return (
    session()?.local_id || localStorage.getItem('current_local_id') || localStorage.getItem('admin_local_id')
  )
}

/** Starts the session of a person in this tab; the device remembers the restaurant. */
export function startSession(person: Person, restaurant: SessionRestaurant): StaffSession {
  const started = sessionOf(person, restaurant)
  sessionStorage.setItem('zv_session', JSON.stringify(started))
  rememberRestaurant(restaurant.id)
  return started
}

export function rememberRestaurant(id: string) {
  localStorage.setItem('current_local_id', id)
  localStorage.setItem('admin_local_id', id)
}

/** From now on its PIN pad opens here, whichever restaurant the device has known. */
export function handDeviceTo(id: string) {
  localStorage.removeItem('zv_device_local_id')
  rememberRestaurant(id)
}

/** The restaurant that the office opened last here. Whoever looks at all of them together has come from one. */
export function rememberedRestaurant() {
  const id = localStorage.getItem('admin_local_id')
  return id === 'global' ? localStorage.getItem('current_local_id') : id
}

export function sessionOf(person: Person, restaurant: SessionRestaurant): StaffSession {
  const rol = person.rol ?? ''
  return {
    local_id: restaurant.id,
    employee_id: person.id,
    nombre: person.nombre,
    rol,
    roles: rolesOf(rol),
    foto_url: small(person.foto_url),
    restaurant: restaurant.nombre,
    logo_url: restaurant.logo_url || null,
    color_primario: restaurant.color_primario || null,
    ...moneyOf(restaurant.config_fiscal),
    ts: Date.now(),
  }
}

const rolesOf = (rol: string) =>
  rol
    .split(',')
    .map(role => role.trim())
    .filter(Boolean)

/** The currency, the tax and the country in a session; a stored 0 counts. */
export function moneyOf(config_fiscal: unknown) {
  const stored = (config_fiscal ?? {}) as Record<string, string | number | null | undefined>
  return {
    moneda_simbolo: String(stored.moneda_simbolo || '€'),
    moneda_codigo: String(stored.moneda || 'EUR'),
    impuesto_nombre: String(stored.impuesto_nombre || 'IVA'),
    impuesto_pct: Number(stored.iva ?? 10),
    moneda_decimales: Number(stored.moneda_decimales ?? 2),
    pais: countryOf(stored).code,
  }
}

/** Photos may be stored as data of megabytes, more than a tab can keep; the initials do as well. */
const small = (photo: string | null | undefined) => (photo && photo.length < 200_000 ? photo : null)
