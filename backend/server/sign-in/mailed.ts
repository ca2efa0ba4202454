/** Links and codes by mail: to confirm an address, to set a new password, to sign in without one. */
import { randomInt } from 'node:crypto'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Mail } from '../../outside/mail.ts'
import type { Query } from '../database/index.ts'
import { RequestError } from '../errors.ts'
import type { Ground } from '../ground.ts'
import { faceOfKnown } from '../restaurant-mails.ts'
import { codeMail, confirmMail, noAccountMail, recoveryMail } from './mails.ts'
import { countTry, emailOf, forgiveTry, takeMail, texts } from './requests.ts'
import { pageInMail } from './return-address.ts'
import { startSignIn } from './sign-ins.ts'

/** The request may name a club. */
const forCode = {
  ...texts('email'),
  properties: { ...texts('email').properties, local_id: { type: 'string', format: 'uuid' } },
}

export default async function mailed(app: FastifyInstance, { ground }: { ground: Ground }) {
  const { db, settings } = ground

  /** Whether there is an account shows neither in the answer nor in how long it takes: a mail goes out in any case. */
  app.post<{ Body: { email: string; return_to: string } }>(
    '/recover',
    { schema: { body: texts('email', 'return_to') } },
    async request => {
      const email = emailOf(request.body.email)
      const page = pageInMail(request, settings, request.body.return_to)
      const counted = await takeMail(ground, request, 'link by mail', email)
      if (!counted) return inMailbox(ground)
      const token = await db.withAllRights(async query => {
        // operators are named in the settings, and get their account here
        await query(
          `insert into private.accounts (email) select email from public.superadmins where email = $1
           on conflict do nothing`,
          [email],
        )
        const [account] = await query<{ id: string }>('select id from private.accounts where email = $1', [
          email,
        ])
        return account && newLink(query, account.id, 'recovery', '1 hour')
      })
      if (token) page.hash = `type=recovery&token=${token}`
      const mail = token ? recoveryMail(email, page.href) : noAccountMail(email, settings.siteUrl)
      return mustSend(ground, mail, 'link by mail', counted)
    },
  )

  app.post<{ Body: { email: string; local_id?: string } }>(
    '/send-code',
    { schema: { body: forCode } },
    async request => {
      const email = emailOf(request.body.email)
      const counted = await takeMail(ground, request, 'code by mail', email)
      if (!counted) return inMailbox(ground)
      const code = String(randomInt(1_000_000)).padStart(6, '0')
      await db.withAllRights(async query => {
        await query('insert into private.accounts (email) values ($1) on conflict do nothing', [email])
        await query(
          `insert into private.codes (hash, account_id, purpose, expires_at)
           select private.hash($1), id, 'email', now() + interval '1 hour'
           from private.accounts where email = $2
           on conflict (account_id) where purpose = 'email'
           do update set hash = excluded.hash, expires_at = excluded.expires_at`,
          [`${email} ${code}`, email],
        )
      })
      const { local_id } = request.body
      const restaurant = local_id ? await faceOfKnown(ground, local_id) : undefined
      return mustSend(ground, codeMail(email, code, restaurant), 'code by mail', counted)
    },
  )

  /** A mailed code or link signs in once, and shows that the address is the account's. */
  app.post<{ Body: { type: 'email' | 'recovery'; email?: string; token: string } }>(
    '/verify',
    { schema: { body: texts('type', 'token') } },
    async request => {
      const { type, token } = request.body
      const account =
        type === 'email'
          ? await withCode(request, emailOf(request.body.email ?? ''), token.trim())
          : await spend(type, token)
      if (!account)
        throw new RequestError(400, 'invalid_code', 'El código o el enlace ya no vale. Pide uno nuevo.')
      await db.withAllRights(query =>
        query(
          'select private.prove_address(id), private.forget_tries(email) from private.accounts where id = $1::text::uuid',
          [account],
        ),
      )
      return startSignIn(ground, request, account)
    },
  )

  async function withCode(request: FastifyRequest, email: string, code: string) {
    const counted = await countTry(ground, request, 'code', email)
    const account = await spend('email', `${email} ${code}`)
    if (account) await forgiveTry(ground, 'code', counted)
    return account
  }

  async function spend(purpose: string, secret: string): Promise<string | undefined> {
    const [code] = await db.withAllRights(query =>
      query<{ account_id: string }>(
        `delete from private.codes where hash = private.hash($1) and purpose = $2 and expires_at > now()
         returning account_id`,
        [secret, purpose],
      ),
    )
    return code?.account_id
  }
}

/**
 * Mails the link that confirms an address, unless one is still on its way. Nobody waits for it: when the mail server
 * does not take it, the next sign-in sends another.
 */
export async function askToConfirm(
  ground: Ground,
  { id, email }: { id: string; email: string },
  page: URL | null,
) {
  const { db, mail, settings } = ground
  try {
    const token = await db.withAllRights(async query => {
      const [sent] = await query(
        `select from private.codes where account_id = $1::text::uuid and purpose = 'confirm' and expires_at > now()`,
        [id],
      )
      return sent ? null : newLink(query, id, 'confirm', '7 days')
    })
    if (!token) return
    const link = new URLSearchParams(page ? { token, volver: page.href } : { token })
    await mail.send(confirmMail(email, `${settings.siteUrl}/auth/confirm?${link}`)).catch(async error => {
      await db.withAllRights(query =>
        query('delete from private.codes where hash = private.hash($1)', [token]),
      )
      throw error
    })
  } catch (error) {
    console.error('[sign-in] confirmation mail', error)
  }
}

export async function newLink(query: Query, account: string, purpose: string, lasts: string) {
  const [{ token }] = await query<{ token: string }>('select private.new_secret() as token')
  await query(
    `insert into private.codes (hash, account_id, purpose, expires_at)
     values (private.hash($1), $2::text::uuid, $3, now() + $4::text::interval)`,
    [token, account, purpose, lasts],
  )
  return token
}

/** Enough mails have gone out: the newest one is the answer to this request too. */
const inMailbox = ({ settings }: Ground) => ({ enviado: settings.mailUrl !== null, ya_estaba: true })

/** For a mail that the person waits for. Without a mail server it is only kept, and the page must not promise it. */
export async function mustSend({ db, mail, settings }: Ground, message: Mail, kind: string, counted: string) {
  try {
    await mail.send(message)
    return { enviado: settings.mailUrl !== null }
  } catch (error) {
    console.error('[sign-in] mail', error)
    // it would be taken for one that is in the mailbox
    await db.withAllRights(query => query('select private.forgive_try($1, $2)', [kind, counted]))
    throw new RequestError(
      503,
      'mail_failed',
      'No se pudo enviar el correo. Inténtalo de nuevo en unos minutos.',
    )
  }
}
