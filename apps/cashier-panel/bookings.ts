/** Bookings: how many wait to be confirmed, and a notice when one is cancelled. */
import type { Rows } from '../../domain/rows.ts'
import { momentOf } from '../../domain/wall-clock.ts'
import type { Change } from '../shared/backend/channel.ts'
import { backendClient } from '../shared/backend/index.ts'
import { serviceTime } from '../shared/clock.ts'
import { restaurant } from '../shared/dining-room/restaurant.ts'
import { redraw } from '../shared/draw.ts'
import { oneAtATime } from '../shared/one-at-a-time.ts'
import { playChime } from './chime.ts'
import { mostrarNotificacion } from './notice.ts'

export let pendingBookings = 0

/** Where the till stands. */
const today = () => momentOf(new Date(serviceTime())).date

/** Unconfirmed bookings from today on. Without an answer the old number stands. */
export const countPendingBookings = oneAtATime(async () => {
  // Asks for the exact count with no rows, as only the number is needed.
  const { count } = await backendClient
    .from('reservas')
    .select('id', { count: 'exact', head: true })
    .eq('local_id', restaurant.id)
    .eq('estado', 'pendiente')
    .gte('fecha', today())
  // Only a missing count keeps the old number; a zero is taken as it is.
  pendingBookings = count ?? pendingBookings
  redraw()
})

export const followBookings = () =>
  backendClient
    .channel('reservas-badge')
    .onChange({ table: 'reservas', event: '*', filter: `local_id=eq.${restaurant.id}` }, hear)
    .join()

/**
 * Any change to a booking leads to a new count, but only an update that turns a live booking into
 * a cancelled one is announced.
 */
function hear(change: Change<Rows['reservas']>) {
  countPendingBookings()
  if (change.event !== 'UPDATE') return
  const { old: before, new: booking } = change
  // whoever leaves the waiting list had no booking
  if (['cancelada', 'espera'].includes(before.estado ?? '')) return
  // Dates are compared as text, which works because year, month and day stand in that order.
  // Bookings of past days raise no notice.
  if (booking.estado !== 'cancelada' || booking.fecha < today()) return
  // "20:30:00" is cut to "20:30"; a missing time or party size drops out when the pieces are
  // joined.
  const details = [dayOf(booking.fecha), booking.hora?.slice(0, 5), booking.pax && `${booking.pax} pax`]
  const name = booking.nombre_cliente || 'Sin nombre'
  mostrarNotificacion(`❌ RESERVA CANCELADA — ${name} (${details.filter(Boolean).join(' · ')})`, 'warning')
  playChime(0, 0.4)
}

/**
 * Noon is added because a bare date is read as midnight UTC, which is still the day before in
 * zones west of it.
 */
const dayOf = (date: string) =>
  date === today()
    ? 'HOY'
    : new Date(`${date}T12:00`).toLocaleDateString('es-ES', { day: '2-digit', month: 'short' })
