/** Tells a manager by mail that an owner has let them in. */
import { RequestError } from '../server/errors.ts'
import type { HttpFunction } from '../server/functions.ts'

/**
 * Only owners send it, and only to somebody whom they have let in. The mail has no names in it: whoever opens a restaurant
 * would choose what strangers read. `enviado` is false where the owner has to pass the link on: without a mail server,
 * when it does not take the mail, or when there were too many.
 */
const inviteManager: HttpFunction<{ acceso_id?: string }> = async (
  { acceso_id },
  caller,
  { db, mail, settings },
) => {
  const [invited] = await db.as(caller, query =>
    query<{ local_id: string; email: string; owner: string }>(
      `select local_id, email_usuario as email, access.account() as owner from public.locales_accesos
       where id = $1::text::uuid and local_id in (select access.owned())`,
      [acceso_id ?? null],
    ),
  )
  if (!invited) throw new RequestError(404, 'not_found', 'Este acceso ya no existe.')
  const { local_id, email, owner } = invited
  const [{ may }] = await db.withAllRights(query =>
    query<{ may: boolean }>(
      `select private.may_try('invitation', $1, 20, interval '1 day')
         and private.may_try('invitation', $2, 3, interval '1 day') as may`,
      [owner, email],
    ),
  )
  if (!may) return { enviado: false }
  const sent = mail.send({
    to: email,
    subject: 'Ya puedes entrar como encargado',
    text: `Hola:

Te han dado acceso como encargado de un restaurante en Zantivo. Para entrar, crea tu cuenta con este mismo correo, o usa la que ya tienes:

${settings.siteUrl}/admin-panel/login?encargado=${local_id}

Si no lo esperabas, borra este mensaje.`,
  })
  return { enviado: await sent.then(() => settings.mailUrl !== null, notSent) }
}

export default inviteManager

function notSent(error: unknown) {
  console.error('[invite-manager] mail', error)
  return false
}
