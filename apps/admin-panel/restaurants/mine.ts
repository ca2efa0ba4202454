/** The restaurants of an account: those that it owns, and those whose owners have let it in as a manager. */
import { backendClient } from '../../shared/backend/index.ts'
import { type Answer, quoted } from '../../shared/backend/rows.ts'
import { type SessionRestaurant, session } from '../../shared/session.ts'

export interface Restaurant extends SessionRestaurant {
  cif_nif: string | null
  /** Whether it is the account's own; an operator of the service stands in for every owner. */
  isOwn: boolean
}

/** The own ones first. With them comes `open`, the one in which the person is, as operators are in those of others. */
export async function readRestaurants(email: string, open = ''): Promise<Answer<Restaurant[]>> {
  const [rights, inCare] = await Promise.all([
    backendClient.from('locales_accesos').select('local_id').eq('email_usuario', email),
    session()?.impersonating ? backendClient.rpc('check_comercial_local', { p_local_id: open }) : null,
  ])
  if (rights.error) return rights
  const granted = rights.data.map(right => right.local_id)
  // a sales rep manages the restaurants in the own care, and owns none of them
  if (inCare?.data) granted.push(open)
  const ids = open ? [...granted, open] : granted
  const { data, ...answer } = await backendClient
    .from('locales')
    .select('id, nombre, logo_url, color_primario, config_fiscal, cif_nif, owner_email')
    .or([`owner_email.eq.${quoted(email)}`, ...(ids.length ? [`id.in.(${ids})`] : [])].join())
    .order('creado_el')
  if (!data) return { data, ...answer } as Answer<Restaurant[]>
  const restaurants = data.map(({ owner_email, ...restaurant }) => ({
    ...restaurant,
    isOwn: owner_email === email || !granted.includes(restaurant.id),
  }))
  return { data: restaurants.toSorted((one, other) => +other.isOwn - +one.isOwn), error: null, count: null }
}
