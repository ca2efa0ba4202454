/** Tells a guest by mail that the table is booked. */
import { partyOf } from '../../domain/bookings.ts'
import { dayInWords } from '../../domain/calendar.ts'
import { plainName } from '../outside/mail.ts'
import { RequestError } from '../server/errors.ts'
import type { HttpFunction } from '../server/functions.ts'

interface Booking {
  id: string
  local_id: string
  restaurant: string
  email: string | null
  fecha: string
  hora: string
  pax: number
  token: string
}

/**
 * Only those who keep the restaurant's bookings send it, to the address that the booking holds, and there is an end to the
 * mails.
 */
const sendReservationConfirmation: HttpFunction<{ reserva_id?: string }> = async (
  { reserva_id },
  caller,
  { db, mail, settings },
) => {
  const [booking] = await db.as(caller, query =>
    query<Booking>(
      `select r.id, r.local_id, l.nombre as restaurant, nullif(trim(r.email_cliente), '') as email,
         r.fecha::text, left(r.hora, 5) as hora, r.pax, r.confirmation_token as token
       from public.reservas r join public.locales l on l.id = r.local_id
       where r.id = $1::text::uuid and r.estado = 'confirmada'`,
      [reserva_id ?? null],
    ),
  )
  if (!booking) throw new RequestError(404, 'not_found', 'No hay ninguna reserva confirmada con ese número.')
  const { id, local_id, email } = booking
  if (!email) return { skipped: true }
  const [{ may }] = await db.withAllRights(query =>
    query<{ may: boolean }>(
      `select private.may_try('booking mail', $1, 3, interval '1 day')
         and private.may_try('booking mails', $2, 300, interval '1 day') as may`,
      [id, local_id],
    ),
  )
  if (!may) throw new RequestError(429, 'too_many', 'Ya se han enviado demasiados correos hoy.')
  await mail.send({
    to: email,
    subject: 'Tu reserva está confirmada',
    text: words(booking, settings.siteUrl),
  })
  return { success: settings.mailUrl !== null, email }
}

export default sendReservationConfirmation

const words = ({ restaurant, fecha, hora, pax, token }: Booking, site: string) => `Hola:

Tu mesa en ${plainName(restaurant)} está reservada para el ${dayInWords(fecha)} a las ${hora}, ${partyOf(pax)}.

Si no puedes venir, cancela la reserva aquí:

${site}/confirmar-reserva?token=${token}

¡Te esperamos!`
