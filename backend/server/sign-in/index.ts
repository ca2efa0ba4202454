/** Signing in and out: what the pages' client asks for under `/auth`. */
import type { FastifyInstance } from 'fastify'
import { callerOf, type Ground } from '../ground.ts'
import confirm from './confirm.ts'
import google from './google.ts'
import mailed from './mailed.ts'
import passwords from './passwords.ts'
import { texts } from './requests.ts'
import { renew, signedOut } from './sign-ins.ts'

/**
 * Registers the four modules on the same ground, then adds the routes that work on a sign-in
 * already made: renewing it, ending it, or ending the account's others with it.
 */
export default async function signIn(app: FastifyInstance, { ground }: { ground: Ground }) {
  await app.register(passwords, { ground })
  await app.register(mailed, { ground })
  await app.register(confirm, { ground })
  await app.register(google, { ground })

  app.post<{ Body: { refresh_token: string; copied?: boolean } }>(
    '/renew',
    { schema: { body: texts('refresh_token') } },
    async request => {
      // The schema names only `refresh_token`, so `copied` counts only when it is exactly `true`.
      const { refresh_token, copied } = request.body
      const signIn = await renew(ground, request, refresh_token, copied === true)
      if (!signIn) throw signedOut()
      return signIn
    },
  )

  app.post<{ Body: { refresh_token: string } }>(
    '/sign-out',
    { schema: { body: texts('refresh_token') } },
    async ({ body }) => {
      // Deletes every renewal token of the sign-in, not just the one sent. An unknown token
      // matches nothing and gets the same empty answer.
      await ground.db.withAllRights(query =>
        query(
          `delete from private.renewal_tokens where sign_in_id =
             (select sign_in_id from private.renewal_tokens where hash = private.hash($1))`,
          [body.refresh_token],
        ),
      )
      return {}
    },
  )

  /** The devices' tokens are worth nothing from here on. */
  app.post('/sign-out-everywhere', async request => {
    const { session } = (await callerOf(request, ground)).claims
    // `and` binds before `or`: the caller's own sign-in always goes, the account's others only if
    // it is not shared. Without a session the id is null and no row matches.
    await ground.db.withAllRights(query =>
      query(
        `delete from private.sign_ins s using private.sign_ins mine
         where mine.id = $1::text::uuid
           and (s.id = mine.id or s.account_id = mine.account_id and not private.is_shared(mine.account_id))`,
        [session ?? null],
      ),
    )
    return {}
  })
}
