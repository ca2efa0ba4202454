/** What a request for a sign-in must look like, and how often it may be made. */
import type { FastifyRequest } from 'fastify'
import { RequestError } from '../errors.ts'
import { type Ground, sourceOf } from '../ground.ts'

/** The body's required texts. */
export const texts = (...names: string[]) => ({
  type: 'object',
  required: names,
  properties: Object.fromEntries(names.map(name => [name, { type: 'string', maxLength: 2000 }])),
})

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
 * at home.
 */
const limits = {
  password: { here: 10, account: 50, place: 100, span: '10 minutes' },
  // a code is short and guessed in no time
  code: { here: 10, account: 10, place: 100, span: '10 minutes' },
  mail: { here: 6, account: 20, place: 300, span: '1 hour' },
}

/** Counts a try, whether the account exists or not. */
export async function countTry(
  { db }: Ground,
  request: FastifyRequest,
  what: keyof typeof limits,
  email: string,
) {
  const { here, account, place, span } = limits[what]
  const [{ may }] = await db.withAllRights(query =>
    query<{ may: boolean }>(
      // what is refused for one reason does not count for the next
      `select case when private.may_try($1, $2::text || ' ' || source, $4::text::int, span) then
         case when private.may_try($1, $2, $5::text::int, span) then
           private.may_try($1, source, $6::text::int, span) end end as may
       from (select $3::text as source, $7::text::interval as span) request`,
      [what, email, sourceOf(request), String(here), String(account), String(place), span],
    ),
  )
  if (!may)
    throw new RequestError(
      429,
      'too_many_tries',
      'Demasiados intentos. Espera unos minutos y vuelve a probar.',
    )
}

/** A right try does not count. */
export async function forgiveTry(
  { db }: Ground,
  request: FastifyRequest,
  what: keyof typeof limits,
  email: string,
) {
  const source = sourceOf(request)
  await db.withAllRights(query =>
    query('select private.forgive_try($1, who) from unnest(array[$2::text, $3::text, $4::text]) who', [
      what,
      `${email} ${source}`,
      email,
      source,
    ]),
  )
}
