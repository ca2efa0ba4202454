/** Validation and rate limit of requests for a sign-in. */
import type { FastifyRequest } from 'fastify'
import { RequestError } from '../errors.ts'
import { type Ground, sourceOf } from '../ground.ts'

/** The body's required texts, and the word by which the page's device is known again. */
export const texts = (...names: string[]) => ({
  type: 'object',
  required: names,
  properties: Object.fromEntries(
    ['device', ...names].map(name => [name, { type: 'string', maxLength: 2000 }]),
  ),
})

export const deviceOf = ({ body }: FastifyRequest) => (body as { device?: string } | null)?.device ?? null

/** Accounts are known by their address in lower case. */
export function emailOf(typed: string) {
  const email = typed.trim().toLowerCase()
  if (email.length <= 254 && /^[^\s@,;:<>"()[\]\\]+@[^\s@,;:<>"()[\]\\]+\.[^\s@,;:<>"()[\]\\]+$/.test(email))
    return email
  throw new RequestError(400, 'invalid_email', 'Escribe una dirección de correo válida.')
}

/**
 * How many tries there are in a while: at one account from one place, at it from everywhere, and from one place at all
 * accounts. A restaurant's guests all come from one place; and whoever guesses from there does not lock the owner out
 * at home. A device on which the account has signed in before has as many as one place, for itself.
 */
const limits = {
  password: { here: 10, account: 50, place: 100, span: '10 minutes' },
  // a code is short and guessed in no time
  code: { here: 10, account: 10, place: 100, span: '10 minutes' },
  'sign-up': { here: 6, account: 20, place: 300, span: '1 hour' },
}
type Limited = keyof typeof limits

/** Counts a try, whether the account exists or not, and answers where: what `forgiveTry` takes. */
export async function countTry({ db }: Ground, request: FastifyRequest, what: Limited, email: string) {
  const { here, account, place, span } = limits[what]
  const [{ counted }] = await db.withAllRights(query =>
    query<{ counted: string | null }>(
      // what is refused for one reason does not count for the next
      `select case
         when device is not null then
           case when private.may_try($1, device, $4::text::int, span) then device end
         -- whoever goes on from a place that has none left fills the table with no more rows
         when (select count(*) from private.tries where what = $1 and who = $3 and at > now() - span) >= $6::text::int then null
         when private.may_try($1, here, $4::text::int, span) then
           case when private.may_try($1, $2, $5::text::int, span) then
             case when private.may_try($1, $3, $6::text::int, span) then concat_ws(chr(10), here, $2, $3) end end
         end as counted
       from (select $2::text || ' ' || $3::text as here, $7::text::interval as span,
         private.known_device($2, $8) as device) request`,
      [what, email, sourceOf(request), String(here), String(account), String(place), span, deviceOf(request)],
    ),
  )
  if (!counted) throw tooMany()
  return counted
}

/** A device on which the account has signed in before is counted for itself alone. */
export const isKnownDevice = (counted: string) => !counted.includes('\n')

/** A right try does not count. */
export const forgiveTry = ({ db }: Ground, what: Limited, counted: string) =>
  db.withAllRights(query =>
    query('select private.forgive_try($1, who) from string_to_table($2, chr(10)) who', [what, counted]),
  )

const tooMany = () =>
  new RequestError(429, 'too_many_tries', 'Demasiados intentos. Espera unos minutos y vuelve a probar.')

/**
 * Takes one of the few mails of a kind that go to an address in an hour; devices that it knows have their own. Null when
 * there is none left: then the newest is in the mailbox already, and still holds. So nobody floods a mailbox, and nobody
 * is shut out because others have asked.
 */
export async function takeMail(
  { db }: Ground,
  request: FastifyRequest,
  kind: 'link by mail' | 'code by mail',
  email: string,
) {
  const source = sourceOf(request)
  const [{ place, counted }] = await db.withAllRights(query =>
    query<{ place: boolean; counted: string | null }>(
      // a refusal to a busy place counts no mail, as none is sent
      `select place, case when place and private.may_mail($1, who) then who end as counted
       from (select coalesce(device, $2) as who,
           device is not null or private.may_try('mails', $3, 300, '1 hour') as place
         from (select private.known_device($2, $4) as device) known) request`,
      [kind, email, source, deviceOf(request)],
    ),
  )
  if (!place) throw tooMany()
  return counted
}
