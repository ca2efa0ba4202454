/** Sends a guest the link to the invoice that was just issued. */
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'
import { sendForRestaurant } from '../server/restaurant-mails.ts'

interface Issued {
  numero_factura: string
  local_id: string
  email: string
}

/**
 * Only who has issued the invoice knows its id. Nobody has confirmed the address that it holds: so the mail has no words
 * of the guest in it, and few are sent in a day.
 */
export default httpFunction('send-invoice', async ({ id }, caller, ground) => {
  const { db, settings } = ground
  const [issued] = await db.withAllRights(query =>
    query<Issued>(
      `select numero_factura, local_id, cliente_email as email from public.facturas_clientes
       where id = $1::text::uuid and cliente_email <> '' and rectifica_id is null`,
      [id],
    ),
  )
  if (!issued) throw new RequestError(404, 'not_found', 'No hay ninguna factura que enviar.')
  const { local_id: restaurant, email: to, numero_factura } = issued
  await sendForRestaurant(ground, { restaurant, kind: 'invoice', to, caller }, () => ({
    subject: `Tu factura ${numero_factura}`,
    text: `Hola:

Esta es la factura que has pedido con el QR de tu ticket.

Descargar la factura:
${settings.siteUrl}/factura/?id=${id}`,
  }))
  return { enviado: settings.mailUrl !== null }
})
