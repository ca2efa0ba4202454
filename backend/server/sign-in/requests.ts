/** What a request for a sign-in must look like, and how often it may be made. */
import type { FastifyRequest } from 'fastify'
import { RequestError } from '../errors.ts'
import type { Ground } from '../ground.ts'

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

/** How many tries one account and one place may make in a while; a restaurant's guests all come from one place. */
const limits = {
  password: { account: 10, place: 100, span: '10 minutes' },
  code: { account: 10, place: 100, span: '10 minutes' },
  mail: { account: 6, place: 300, span: '1 hour' },
}

/** Counts a try, whether the account exists or not. */
export async function countTry(
  { db }: Ground,
  { ip }: FastifyRequest,
  what: keyof typeof limits,
  email: string,
) {
  const { account, place, span } = limits[what]
  const [{ may }] = await db.own(query =>
    query<{ may: boolean }>(
      `select case when private.may_try($1, $2, $4::text::int, $6::text::interval)
         then private.may_try($1, private.source($3), $5::text::int, $6::text::interval) end as may`,
      [what, email, ip, String(account), String(place), span],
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
  { ip }: FastifyRequest,
  what: keyof typeof limits,
  email: string,
) {
  await db.own(query =>
    query(`select private.forgive_try($1, $2), private.forgive_try($1, private.source($3))`, [
      what,
      email,
      ip,
    ]),
  )
}
