/** The member who is signed in, as the restaurant's card knows them. */
import type { Place } from '../../../domain/delivery.ts'
import type { Functions } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import type { User } from '../../shared/backend/kept-sign-in.ts'
import { redraw } from '../../shared/draw.ts'
import { forgetMember, saveCart } from '../cart.ts'
import { lacksHouse } from '../house-number.ts'
import { form, isDelivery, page } from '../state.ts'

/** Why somebody who is signed in has no card here. */
export const card = {
  missing: null as 'unconfirmed' | 'unread' | null,
}

/** A person's data in the account. The address is for the restaurant to which it was given. */
export interface About {
  nombre?: string
  telefono?: string
  direccion?: Pick<Place, 'formatted'> & Partial<Place> & { local_id: string }
}

type Card = Functions['claim_cliente_row']['answer'][number]

/** A card is made for who has none here yet. Nobody has one before the e-mail address is confirmed. */
export async function claimCard({ email, metadata }: User) {
  const { nombre, telefono, direccion } = metadata as About
  const address = direccion?.local_id === page.localId ? direccion : null
  const { data, error } = await backendClient.rpc('claim_cliente_row', {
    p_local_id: page.localId,
    p_nombre: nombre,
    p_telefono: telefono,
    p_direccion: address?.formatted,
    p_direccion_lat: address?.lat,
    p_direccion_lng: address?.lng,
    p_direccion_lugar: address?.place_id ?? undefined,
  })
  if (error) console.warn('[po] claim_cliente_row error:', error.message)
  // ended elsewhere, as when the address was confirmed with a code
  if (error?.code === '28000') return leaveClub()
  // the card that is known is better than none
  if (error && page.cliente?.id) return
  const member = data?.[0]
  card.missing = member ? null : error ? 'unread' : 'unconfirmed'
  page.cliente = member
    ? { ...member, nombre: member.nombre ?? '' }
    : { id: null, nombre: nombre ?? '', puntos: 0, saldo_cashback: 0 }

  const { values } = form
  values.nombre ||= page.cliente.nombre
  values.email ||= member?.email ?? email ?? ''
  values.telefono ||= member?.telefono ?? telefono ?? ''
  if (member && isDelivery()) bringHome(member)
  redraw()
}

/** To the saved address, unless the guest has chosen another one. What the map does not know is asked for once more. */
function bringHome({ direccion, direccion_normalizada, direccion_lugar: place_id, ...saved }: Card) {
  const { direccion_lat: lat, direccion_lng: lng } = saved
  const formatted = direccion_normalizada || direccion || ''
  const { from, picked } = page.delivery
  if (from && place_id && lat !== null && lng !== null) {
    const isThere = picked?.place_id === place_id
    if (!picked || isThere)
      deliverTo(isThere && !lacksHouse(picked) ? picked : { lat, lng, formatted, place_id })
  } else if (!picked) form.values.direccion ||= formatted
}

/**
 * An address that the member has given to keep needs no second look. Where postcodes decide, it is only the text that the
 * guest may write anew.
 */
export function deliverTo(place: Place) {
  form.values.direccion = place.formatted
  if (page.delivery.from) Object.assign(page.delivery, { picked: place, isConfirmed: true })
}

/** While nothing is sold, the cart of before stays on the phone as it is. */
export const keepCart = () => page.motivoCierre === null && saveCart()

export async function leaveClub() {
  forgetMember()
  keepCart()
  redraw()
  await backendClient.auth.signOut()
}
