/** Mails the owner of a restaurant a link with which to choose a new password. */
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'
import { mustOperate } from '../server/operators.ts'
import { mustSend, newLink } from '../server/sign-in/mailed.ts'
import { recoveryMail } from '../server/sign-in/mails.ts'

/**
 * The database work decides who the owner is, whether a mail may go and which token it carries;
 * only when that is done is the mail sent, so the token exists before anybody can follow the link.
 */
export default httpFunction('reset-local-password', async ({ local_id }, caller, ground) => {
  const { db, settings } = ground
  await mustOperate(db, caller)
  // The limit is asked and the mail is sent under the same kind.
  const kind = 'link by mail'
  const { nombre, email, token } = await db.withAllRights(async query => {
    // The join can find two accounts, one by address and one by user id. True sorts above false in
    // descending order, so the account with the owner's address wins.
    const [owner] = await query<{ nombre: string; id: string; email: string }>(
      `select c.nombre, a.id::text, a.email
       from private.customers c join private.accounts a on a.email = c.owner_email or a.id = c.auth_user_id
       where c.id = $1::text::uuid order by a.email is not distinct from c.owner_email desc limit 1`,
      [local_id],
    )
    if (!owner) throw new RequestError(404, 'no_account', 'Este restaurante no tiene una cuenta de dueño.')
    const [{ may }] = await query<{ may: boolean }>('select private.may_mail($1, $2) as may', [
      kind,
      owner.email,
    ])
    // Checked before `newLink`, so a refused request makes no new token.
    if (!may)
      throw new RequestError(
        429,
        'in_mailbox',
        `${owner.email} ya tiene un enlace reciente: vale el último correo. Espera un rato para enviar otro.`,
      )
    return { ...owner, token: await newLink(query, owner.id, 'recovery', '1 hour') }
  })
  // Browsers do not send what follows the # to the server, so the token stays out of the page
  // request.
  const link = `${settings.siteUrl}/admin-panel/reset-password#type=recovery&token=${token}`
  const { enviado } = await mustSend(ground, recoveryMail(email, link), kind, email)
  return { ok: true, local_nombre: nombre, local_email: email, enviado }
})
