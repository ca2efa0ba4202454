/** Guests who have been here before: found while a name or a number is typed, with what they booked until now. */
import { backendClient } from '../../../shared/backend/index.ts'
import { digitsOf, phonePattern } from '../../../shared/customer-search.ts'
import { restaurant } from '../../../shared/dining-room/restaurant.ts'
import { redraw } from '../../../shared/draw.ts'
import { saveRow } from '../../../shared/kit/index.ts'
import { knownCustomer } from '../../../shared/known-customer.ts'
import { type Customer, findCustomers } from '../../find-customers.ts'
import type { Entry } from './entry.ts'

export type Searched = 'nombre_cliente' | 'telefono_cliente'

export const search = { typed: '', field: '' as Searched | '', found: [] as Customer[] }

/** From this many letters on. */
const least = { nombre_cliente: 2, telefono_cliente: 3 }

export function clearSearch() {
  Object.assign(search, { typed: '', found: [] })
  redraw()
}

/** Moving on to another field closes the list of found guests, which would lie over it. */
export function leaveSearch({ target }: Event) {
  const at = (target as Element).closest<HTMLElement>('[data-search]')?.dataset.search
  if (search.found.length && at !== search.field) clearSearch()
}

export async function searchGuests(field: Searched, typed: string) {
  const words = typed.trim()
  Object.assign(search, { typed: words, field })
  if (words.length < least[field]) return clearSearch()
  const found = await findCustomers(words, 5)
  // another letter has been typed since
  if (!found || search.typed !== words) return
  search.found = found
  redraw()
}

export const isVip = ({ is_vip, tags }: Customer) => is_vip || tags.includes('VIP')

// ---------------------------------------------------------------- choosing one

export function chooseGuest(entry: Entry, customer: Customer) {
  const { id, nombre, telefono, email, direccion } = customer
  const { form, guest } = entry
  Object.assign(form.values, {
    nombre_cliente: nombre ?? '',
    telefono_cliente: telefono ?? '',
    // what was typed stays, what belongs to the one chosen before does not
    email_cliente: email || (guest ? '' : form.values.email_cliente),
    direccion: direccion || (guest ? '' : form.values.direccion),
  })
  form.wrong = {}
  entry.guest = { id, nombre: nombre ?? '', telefono: telefono ?? '', isVip: isVip(customer) }
  entry.showsMore ||= Boolean(email || direccion)
  clearSearch()
  readPast(entry)
}

/** By the customer and by the phone: not every booking knows whose it is. */
export async function readPast(entry: Entry) {
  const phone = digitsOf(entry.form.values.telefono_cliente)
  const { guest } = entry
  if (!phone && !guest) return
  entry.past = { state: 'loading', rows: [], missed: 0 }
  redraw()
  const { data, error } = await backendClient
    .from('reservas')
    .select()
    .eq('local_id', restaurant.id)
    .or(
      [guest && `cliente_id.eq.${guest.id}`, phone && `telefono_cliente.ilike.${phonePattern(phone)}`]
        .filter(Boolean)
        .join(),
    )
    .order('fecha', { ascending: false })
    .order('hora', { ascending: false })
    .limit(50)
  // another guest has been chosen since
  if (entry.guest !== guest) return
  if (error) console.error('Error cargando historial de reservas:', error.message)
  const rows = (data ?? []).filter(
    ({ id, cliente_id, telefono_cliente }) =>
      id !== entry.booking?.id &&
      ((guest && cliente_id === guest.id) || digitsOf(telefono_cliente) === phone),
  )
  const missed = rows.filter(({ estado }) => estado === 'no_show').length
  entry.past = { state: error ? 'failed' : 'read', rows: rows.slice(0, 15), missed }
  redraw()
}

// ---------------------------------------------------------------- keeping them

/** Keeps the guest as a customer, known the next time, and returns the id. */
export async function keepGuest({ form, booking, guest, newGuest }: Entry) {
  const row = customerIn(form.values)
  const { nombre, telefono, email } = row
  // neither the name nor the number is that of the chosen customer: somebody else calls
  const isOther = guest && guest.nombre !== nombre && digitsOf(guest.telefono) !== digitsOf(telefono)
  const known = (!isOther && guest?.id) || (await knownCustomer(restaurant.id, telefono, email))
  if (known) {
    // an older booking does not undo what has been put right at the customer since
    const before = known === booking?.cliente_id ? customerIn(form.first) : { local_id: restaurant.id }
    const { error } = await saveRow('clientes', { ...before, id: known }, row)
    if (error) console.error('[Reservas] customer:', error.message)
    return { id: known, error: null }
  }
  const { error } = await saveRow('clientes', undefined, {
    ...row,
    id: newGuest,
    is_vip: false,
  })
  return { id: newGuest, error }
}

/** Fields that were left empty say nothing about the customer. */
function customerIn({ nombre_cliente, telefono_cliente, email_cliente, direccion }: Entry['form']['values']) {
  const [email, address] = [email_cliente.trim(), direccion.trim()]
  return {
    local_id: restaurant.id,
    nombre: nombre_cliente.trim(),
    telefono: telefono_cliente.trim(),
    ...(email && { email }),
    ...(address && { direccion: address }),
  }
}
