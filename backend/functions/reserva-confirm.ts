/** Shows a booking to the guest who holds its link, and confirms or cancels it. */
import { isOff } from '../../domain/bookings.ts'
import type { GuestBooking } from '../../domain/http-functions/guests-from-home.ts'
import { httpFunction } from '../server/http-function.ts'

interface Booking extends GuestBooking {
  is_over: boolean
}

const states = new Map([
  ['confirm', 'confirmada'],
  ['cancel', 'cancelada'],
])

/**
 * Answers `{ reserva }`, or `{ error }` with what the guest reads. Guests who sit at their table, or whose day is over, change
 * nothing any more; pressing twice is idempotent.
 */
export default httpFunction('reserva-confirm', async ({ token, action }, _caller, { db }) => {
  if (!token) return { error: 'Enlace inválido.' }
  const wanted = action === undefined ? null : states.get(action)
  if (wanted === undefined) return { error: 'Enlace inválido.' }
  const [booking] = await db.withAllRights(async query => {
    if (wanted)
      await query(
        `update public.reservas b set estado = $2 from public.locales l
         where b.confirmation_token = $1 and l.id = b.local_id and b.estado in ('pendiente', 'confirmada')
           and b.estado <> $2 and b.fecha >= (now() at time zone l.zona_horaria)::date`,
        [token, wanted],
      )
    return query<Booking>(
      `select l.nombre as restaurant, l.color_primario, b.fecha::text, b.hora, b.pax, b.estado,
         b.fecha < (now() at time zone l.zona_horaria)::date as is_over
       from public.reservas b join public.locales l on l.id = b.local_id
       where b.confirmation_token = $1 and l.eliminado_el is null`,
      [token],
    )
  })
  if (!booking) return { error: 'No encontramos esta reserva. Comprueba el enlace.' }
  const { is_over, ...reserva } = booking
  const isComing = ['pendiente', 'confirmada'].includes(reserva.estado) && !is_over
  if (wanted ? reserva.estado === wanted : isOff(reserva) || isComing) return { reserva }
  return { error: 'Esta reserva ya no se puede cambiar.' }
})
