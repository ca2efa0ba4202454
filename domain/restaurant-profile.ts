/** A restaurant's profile: where it stands in its row, and where it goes when somebody changes it. */
import type { Rows } from './rows.ts'

interface Stored {
  nif?: string
  address?: string
  phone?: string
  web?: string
  social?: Record<string, string>
  /** As given when the restaurant signed up. */
  cif?: string
  direccion?: string
  telefono?: string
}

type Row = Pick<Rows['locales'], 'nombre' | 'datos_fiscales' | 'config_impresoras'> &
  Partial<Pick<Rows['locales'], 'nif_fiscal'>>
type Profile = Record<keyof typeof blankProfile, string>

export const blankProfile = {
  nombre: '',
  nif: '',
  address: '',
  phone: '',
  web: '',
  ig: '',
  fb: '',
  wa: '',
  tt: '',
}

/**
 * Until it has been saved once, it says what was given at sign-up. What somebody has emptied since stays empty. The tax id is
 * that of the fiscal tickets, once there are any.
 */
export function profileOf({ nombre, datos_fiscales, nif_fiscal }: Row): Profile {
  const data = datos_fiscales as Stored
  return {
    ...blankProfile,
    ...data.social,
    nombre,
    nif: nif_fiscal || (data.nif ?? data.cif ?? ''),
    address: data.address ?? data.direccion ?? '',
    phone: data.phone ?? data.telefono ?? '',
    web: data.web ?? '',
  }
}

/** Where the tickets' design has what the profile has too. */
const onTickets = { name: 'nombre', cif: 'nif', address: 'address', phone: 'phone' } as const

/**
 * The row's columns with what has been typed. On the tickets only that changes, and what they don't have yet. A tax id under
 * which fiscal tickets are issued is not changed from here.
 */
export function withProfile(row: Row, typed: Partial<Profile>) {
  const profile = { ...profileOf(row), ...typed, ...(row.nif_fiscal && { nif: row.nif_fiscal }) }
  const { nombre, nif, address, phone, web, ig, fb, wa, tt } = profile
  const design = row.config_impresoras.ticket_design ?? {}
  const changes = Object.entries(onTickets)
    .filter(([name, field]) => field in typed || !(name in design))
    .map(([name, field]) => [name, profile[field]])
  return {
    nombre,
    datos_fiscales: {
      ...row.datos_fiscales,
      nif,
      address,
      phone,
      web,
      social: { ...(row.datos_fiscales as Stored).social, ig, fb, wa, tt },
    },
    config_impresoras: {
      ...row.config_impresoras,
      ticket_design: { ...design, ...Object.fromEntries(changes) },
    },
  }
}
