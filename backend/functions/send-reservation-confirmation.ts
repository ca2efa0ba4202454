/** Tells a guest by mail that the table is booked. */
import { partyOf } from '../../domain/bookings.ts'
import { dayInWords } from '../../domain/calendar.ts'
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'
import { sendForRestaurant } from '../server/restaurant-mails.ts'

/**
 * A row of the query below, whose aliases must match these names.
 */
interface Booking {
  id: string
  local_id: string
  /**
   * Null when the booking holds no address or only spaces, because the query trims it first.
   */
  email: string | null
  fecha: string
  hora: string
  pax: number
  token: string
}

/** Only those who keep the restaurant's bookings send it, to the address that the booking holds. */
export default httpFunction('send-reservation-confirmation', async ({ reserva_id }, caller, ground) => {
  const { db, settings } = ground
  // The query runs with the caller's own rights, so a booking that the caller may not see gives no
  // row, just like one that is not confirmed. Both end in the same 404, which does not tell
  // whether the booking exists.
  const [booking] = await db.as(caller, query =>
    query<Booking>(
      `select r.id, r.local_id, nullif(trim(r.email_cliente), '') as email,
         r.fecha::text, left(r.hora, 5) as hora, r.pax, r.confirmation_token as token
       from public.reservas r
       where r.id = $1::text::uuid and r.estado = 'confirmada'`,
      [reserva_id],
    ),
  )
  if (!booking) throw new RequestError(404, 'not_found', 'No hay ninguna reserva confirmada con ese número.')
  const { local_id: restaurant, email } = booking
  // A booking without an address is no error: the answer says skipped, and no mail is attempted.
  if (!email) return { skipped: true }
  await sendForRestaurant(ground, { restaurant, kind: 'booking', to: email, caller }, ({ name }) => ({
    subject: 'Tu reserva está confirmada',
    text: words(name, booking, settings.siteUrl),
  }))
  // Without a mail server the send passes without an error, so success comes from the settings.
  return { success: settings.mailUrl !== null, email }
})

const words = (restaurant: string, { fecha, hora, pax, token }: Booking, site: string) => `Hola:

Tu mesa en ${restaurant} está reservada para el ${dayInWords(fecha)} a las ${hora}, ${partyOf(pax)}.

Ver o cancelar la reserva:
${site}/confirmar-reserva?token=${token}

¡Te esperamos!`
