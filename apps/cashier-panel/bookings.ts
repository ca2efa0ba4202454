/** News of bookings: the pending ones are counted, and the floor hears when one is cancelled. */
import type { Rows } from '../../domain/rows.ts'
import type { Change } from '../shared/backend/channel.ts'
import { backendClient } from '../shared/backend/index.ts'
import { restaurant } from '../shared/dining-room/restaurant.ts'
import { countWaiting, today } from './badges.ts'
import { playChime } from './chime.ts'
import { mostrarNotificacion } from './notice.ts'

export const followBookings = () =>
  backendClient
    .channel('reservas-badge')
    .onChange({ table: 'reservas', event: '*', filter: `local_id=eq.${restaurant.id}` }, hear)
    .join()

function hear(change: Change<Rows['reservas']>) {
  countWaiting()
  if (change.event !== 'UPDATE') return
  const { old: before, new: booking } = change
  if (before.estado === 'cancelada' || booking.estado !== 'cancelada' || booking.fecha < today()) return
  const details = [dayOf(booking.fecha), booking.hora?.slice(0, 5), booking.pax && `${booking.pax} pax`]
  const name = booking.nombre_cliente || 'Sin nombre'
  mostrarNotificacion(`❌ RESERVA CANCELADA — ${name} (${details.filter(Boolean).join(' · ')})`, 'warning')
  playChime(0, 0.4)
}

const dayOf = (date: string) =>
  date === today()
    ? 'HOY'
    : new Date(`${date}T12:00`).toLocaleDateString('es-ES', { day: '2-digit', month: 'short' })
