/** The owner hears that guests cannot pay by card, and why: in the office until they can again, and by mail once a day. */
import { plainName } from '../../domain/plain-name.ts'
import type { Mailer } from '../outside/mail.ts'
import type { Database } from '../server/database/index.ts'

export type TellOwner = ReturnType<typeof ownerOfCheckouts>

export const ownerOfCheckouts =
  (db: Database, mail: Mailer, site: string) => async (checkout: string, reason: string | null) => {
    const [owner] = await db.withAllRights(query =>
      query<{ address: string | null; restaurant: string }>(
        'select * from private.note_card_refusal($1::text::uuid, $2)',
        [checkout, reason],
      ),
    )
    if (!owner?.address) return
    const text = `Hola:

Un cliente ha querido pagar con tarjeta desde su móvil en ${plainName(owner.restaurant)}, y Stripe no lo ha aceptado. Esto es lo que ha contestado:

«${reason}»

Hasta que se arregle, nadie podrá pagar así. Revisa tu cuenta en Stripe y la clave que tienes guardada:

${site}/admin-panel/index#payments`
    // the guest does not wait for it
    mail
      .send({ to: owner.address, subject: 'Tus clientes no pueden pagar con tarjeta', text })
      .catch(error =>
        console.error('[pago con móvil] aviso al dueño:', error.responseCode ?? error.code ?? ''),
      )
  }
