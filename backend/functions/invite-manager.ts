/** Tells a manager by mail that an owner has let them in. */
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'
import { sendForRestaurant } from '../server/restaurant-mails.ts'

/**
 * Only owners send it, and only to somebody whom they have let in. The mail has no names in it: whoever opens a restaurant
 * would choose what strangers read. `enviado` is false where the owner has to pass the link on: without a mail server,
 * when it does not take the mail, or when there were too many.
 */
export default httpFunction('invite-manager', async ({ acceso_id }, caller, ground) => {
  const { db, settings } = ground
  const [invited] = await db.as(caller, query =>
    query<{ restaurant: string; to: string }>(
      `select local_id as restaurant, email_usuario as to from public.locales_accesos
       where id = $1::text::uuid and local_id in (select access.owned())`,
      [acceso_id],
    ),
  )
  if (!invited) throw new RequestError(404, 'not_found', 'Este acceso ya no existe.')
  const sent = sendForRestaurant(ground, { ...invited, kind: 'invitation', caller }, () => ({
    subject: 'Ya puedes entrar como encargado',
    text: `Hola:

Te han dado acceso como encargado de un restaurante en Zantivo. Para entrar, crea tu cuenta con este mismo correo, o usa la que ya tienes:

${settings.siteUrl}/admin-panel/login?encargado=${invited.restaurant}

Si no lo esperabas, borra este mensaje.`,
  }))
  return { enviado: await sent.then(() => settings.mailUrl !== null, isRefusal) }
})

function isRefusal(error: unknown) {
  if (error instanceof RequestError) return false
  throw error
}
