/** The booking page's requests to the backend. */
import { invoke } from '../shared/backend/functions.ts'
import { callFunction } from '../shared/backend/rows.ts'
import { asStranger, isBrokenLink } from '../shared/backend/stranger.ts'
import { redraw } from '../shared/draw.ts'
import { page } from './state.ts'

/**
 * Also used by send.ts when the chosen time has gone, to get fresh data for a restaurant that is
 * already shown.
 */
export async function loadRestaurant() {
  const { data, error } = await callFunction(asStranger, 'get_public_reservas', { p_local_id: page.localId })
  // An error that isBrokenLink() recognises gets no retry, and neither does an empty answer:
  // asking again would bring the same.
  page.mayRetry = error !== null && !isBrokenLink(error)
  page.waiting = page.mayRetry && error ? error.message : 'Restaurante no encontrado'
  // When nothing came, the restaurant from before stays, and with it the booking page.
  if (data?.length) page.restaurant = data[0]
  redraw()
}

/** Tells how many tables look free; it informs and keeps nobody from booking. */
export async function checkAvailability() {
  const { selectedDate, selectedTime } = page
  if (!selectedDate || !selectedTime) return
  // Only an empty value becomes 'asking'. A count that is already shown stays during a refresh, so
  // the polling does not make it flicker.
  page.tables ??= 'asking'
  redraw()
  const { data } = await callFunction(asStranger, 'get_public_mesas_libres', {
    p_local_id: page.localId,
    p_fecha: selectedDate,
    p_hora: selectedTime,
  })
  // another time has been chosen meanwhile
  if (selectedDate !== page.selectedDate || selectedTime !== page.selectedTime) return
  // No row, or a total of 0, becomes null, and the page then says nothing about tables.
  // freeTables() relies on this, as it divides by total.
  page.tables = data?.[0]?.total ? data[0] : null
  redraw()
}

export const sendBooking = () =>
  invoke(asStranger, 'request-booking', {
    id: page.bookingId,
    local_id: page.localId,
    nombre_cliente: page.guest.name.trim(),
    telefono_cliente: page.guest.phone.trim(),
    email_cliente: page.guest.email.trim(),
    fecha: page.selectedDate ?? '',
    hora: page.selectedTime ?? '',
    pax: page.guest.pax,
    notas: composedNotes(),
  })

/**
 * Empty parts drop out before joining: allergies "nuts", zone "Terraza" and no notes give
 * "Alergias: nuts | Zona: Terraza". With all three empty the result is null.
 */
function composedNotes() {
  const { allergies, zone, notes } = page.guest
  const parts = [allergies.trim() && `Alergias: ${allergies.trim()}`, zone && `Zona: ${zone}`, notes.trim()]
  return parts.filter(Boolean).join(' | ') || null
}
