/** A sign-in's answer, and how the sign-in goes on. */
import type { FastifyRequest } from 'fastify'
import type { Query } from '../database/index.ts'
import { RequestError } from '../errors.ts'
import type { Ground } from '../ground.ts'
import { accessSeconds } from '../tokens.ts'
import { deviceOf } from './requests.ts'

interface SignInAnswer {
  access_token: string
  refresh_token: string
  expires_in: number
  user: Person
}

/** An account, or staff who signed in with a PIN: then there is no e-mail. */
export interface Person {
  id: string
  email: string | null
  metadata: Record<string, unknown>
}

export const signedOut = () => new RequestError(401, 'signed_out', 'Tu sesión ha terminado. Vuelve a entrar.')

/** Signs an account in. Staff come with a token from their PIN, and renew it. */
export function startSignIn(ground: Ground, request: FastifyRequest, account: string): Promise<SignInAnswer> {
  return ground.db.withAllRights(async query => {
    const [{ token }] = await query<{ token: string }>(
      'select private.start_sign_in($1::text::uuid) as token',
      [account],
    )
    return (await answerFor(ground, request, query, token)) as SignInAnswer
  })
}

/** Goes on with a sign-in; null when it has ended, or the person no longer works there. */
export function renew(
  ground: Ground,
  request: FastifyRequest,
  token: string,
  copied: boolean,
): Promise<SignInAnswer | null> {
  return ground.db.withAllRights(async query => {
    const [renewed] = await query<{ token: string | null }>(
      'select private.renew($1, $2::text::boolean) as token',
      [token, String(copied)],
    )
    return renewed.token && answerFor(ground, request, query, renewed.token)
  }) as Promise<SignInAnswer | null>
}

async function answerFor(
  { tokens }: Ground,
  request: FastifyRequest,
  query: Query,
  token: string,
): Promise<SignInAnswer | null> {
  const [found] = await query<{ id: string }>(
    'select sign_in_id as id from private.renewal_tokens where hash = private.hash($1)',
    [token],
  )
  const person = await personOf(query, found.id)
  if (!person) return null
  const { restaurant, employee, roles, demo, ...user } = person
  const device = deviceOf(request)
  if (!restaurant && device) await query('select private.know_device($1::text::uuid, $2)', [user.id, device])
  const access_token = await (restaurant
    ? tokens.sign('staff', {
        sub: user.id,
        session: found.id,
        local_id: restaurant,
        employee_id: employee,
        roles,
        ...(demo && { demo: true }),
      })
    : tokens.sign('account', { sub: user.id, session: found.id }))
  return { access_token, refresh_token: token, expires_in: accessSeconds, user }
}

interface Behind extends Person {
  restaurant: string | null
  employee: string | null
  roles: string[]
  demo: boolean
}

/** The person behind a sign-in, or null when there is nobody any more. */
export async function personOf(query: Query, signIn: string): Promise<Behind | null> {
  const [person] = await query<Behind>(
    `select coalesce(s.account_id, s.employee_id, s.local_id) as id, a.email, coalesce(a.metadata, '{}') as metadata,
       s.local_id as restaurant, s.employee_id as employee,
       regexp_split_to_array(coalesce(e.rol, 'Manager'), '\\s*,\\s*') as roles,
       l.es_demo is true and private.is_visitors_demo(l.id) as demo
     from private.sign_ins s
     left join private.accounts a on a.id = s.account_id
     left join public.locales l on l.id = s.local_id and l.eliminado_el is null
     left join public.employees e on e.id = s.employee_id and e.local_id = l.id and e.estado = 'activo'
     where s.id = $1::text::uuid and (a.id is not null or l.id is not null and s.employee_id is not distinct from e.id)`,
    [signIn],
  )
  return person ?? null
}
