/** Accounts with a password: making one, signing in, changing the password. */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Query } from '../database/index.ts'
import { RequestError } from '../errors.ts'
import { callerOf, type Ground, sourceOf } from '../ground.ts'
import { askToConfirm } from './mailed.ts'
import { hashOf, isPassword, nobodysHash } from './password-hash.ts'
import { countTry, deviceOf, emailOf, forgiveTry, isKnownDevice, texts } from './requests.ts'
import { pageInMail } from './return-address.ts'
import { type Person, personOf, signedOut, startSignIn } from './sign-ins.ts'

/**
 * The row that the sign-in reads. `password_hash` may be null: such an account is refused like an
 * unknown one, after a hash of the same cost.
 */
interface Account {
  id: string
  email: string
  password_hash: string | null
  confirmed: boolean
}

/** `return_to` is the page to which the mail about the address leads back. */
const withPassword = { ...texts('email', 'password', 'return_to'), required: ['email', 'password'] }

export default async function passwords(app: FastifyInstance, { ground }: { ground: Ground }) {
  const { db } = ground
  // Null for a missing or empty `return_to`. A foreign page throws here, before a try is counted,
  // a hash made or an account written.
  const cameFrom = (request: FastifyRequest<{ Body: { return_to?: string } }>) =>
    request.body.return_to ? pageInMail(request, ground.settings, request.body.return_to) : null

  app.post<{ Body: { email: string; password: string; metadata?: object; return_to?: string } }>(
    '/sign-up',
    { schema: { body: withPassword } },
    async request => {
      const { password, metadata = {} } = request.body
      const email = emailOf(request.body.email)
      const page = cameFrom(request)
      refuseShort(password)
      const about = JSON.stringify(metadata)
      // Measured on the JSON text, so quotes, braces and keys count towards the 4000 as well.
      if (about.length > 4000)
        throw new RequestError(413, 'too_long', 'Los datos de la cuenta son demasiado largos.')
      // Ahead of the slow hash, so a refused request costs none. Nothing gives this try back, even
      // when the account is made: the seventh sign-up within an hour for one address from one
      // place gets 429.
      await countTry(ground, request, 'sign-up', email)
      const hash = await hashOf(password, sourceOf(request))
      const [account] = await db.withAllRights(query =>
        query<{ id: string }>(
          `insert into private.accounts (email, password_hash, metadata) values ($1, $2, $3::text::jsonb)
           on conflict do nothing returning id`,
          [email, hash, about],
        ),
      )
      // pages look for "already registered" to offer the sign-in
      if (!account)
        throw new RequestError(
          409,
          'user_exists',
          'Ya hay una cuenta con este correo (User already registered).',
        )
      // Not awaited: the answer does not wait for the mail, so the account is signed in while its
      // address is still unconfirmed.
      askToConfirm(ground, { id: account.id, email }, page)
      return startSignIn(ground, request, account.id)
    },
  )

  app.post<{ Body: { email: string; password: string; return_to?: string } }>(
    '/sign-in',
    { schema: { body: withPassword } },
    async request => {
      const email = emailOf(request.body.email)
      const page = cameFrom(request)
      // Counted before the password is checked, so guesses sent side by side cannot outrun the
      // limit. `counted` names what the try was booked on: the device alone, or three lines with
      // address and place, address, and place.
      const counted = await countTry(ground, request, 'password', email)
      const [account] = await db.withAllRights(query =>
        query<Account>(
          `select id, email, password_hash, confirmed_at is not null as confirmed
           from private.accounts where email = $1`,
          [email],
        ),
      )
      // an unknown account takes as long as a wrong password
      const right = await isPassword(
        request.body.password,
        account?.password_hash ?? (await nobodysHash),
        sourceOf(request),
        isKnownDevice(counted),
      )
      // pages compare this text word for word
      if (!account?.password_hash || !right)
        throw new RequestError(400, 'invalid_credentials', 'Invalid login credentials')
      // Reached with the right password alone; a wrong one has thrown above and stays counted.
      // Takes back just what `counted` names.
      await forgiveTry(ground, 'password', counted)
      if (!account.confirmed) askToConfirm(ground, account, page)
      return startSignIn(ground, request, account.id)
    },
  )

  app.get('/user', async request => userOf(await db.withAllRights(query => signedIn(request, query))))

  app.put<{ Body: { password: string } }>('/user', { schema: { body: texts('password') } }, async request => {
    refuseShort(request.body.password)
    // a hash takes its time, and nobody else may ask for one
    await db.withAllRights(async query =>
      query('select private.must_be_own_account($1::text::uuid)', [(await signedIn(request, query)).id]),
    )
    // Made between two calls to the database, not within one, as it may wait for its turn. The
    // sign-in can end in that time, which is why the person is looked up again below before
    // anything is written.
    const hash = await hashOf(request.body.password, sourceOf(request))
    return db.withAllRights(async query => {
      const person = await signedIn(request, query)
      await changePassword(query, person, hash, deviceOf(request))
      return userOf(person)
    })
  })

  // Finds the person through the sign-in's row, not from the token alone: a token whose row is
  // gone gets `signedOut`, even if it has not expired. `session` goes along so that
  // `changePassword` can spare it.
  async function signedIn(request: FastifyRequest, query: Query) {
    const { session } = (await callerOf(request, ground)).claims
    const person = session && (await personOf(query, session))
    if (!person) throw signedOut()
    return { ...person, session }
  }
}

/** A new password ends the account's other sign-ins, and their devices are strangers' again: whoever knew the old one is out. */
async function changePassword(
  query: Query,
  { id, email, session }: Person & { session: string },
  hash: string,
  device: ReturnType<typeof deviceOf>,
) {
  // Has to come before the first write: the tries further down are forgotten by address.
  if (!email) throw signedOut()
  await query('update private.accounts set password_hash = $2 where id = $1::text::uuid', [id, hash])
  // A recovery link mailed earlier would otherwise still open the account after the change.
  await query(`delete from private.codes where account_id = $1::text::uuid and purpose = 'recovery'`, [id])
  // whoever forgot the password has tried it, and must not be locked out with the new one
  await query('select private.forget_tries($1)', [email])
  // With `<>`, a null on either side would match no row and leave devices known; `is distinct
  // from` treats null as a value of its own.
  await query(
    'delete from private.account_devices where account_id = $1::text::uuid and hash is distinct from private.hash($2)',
    [id, device],
  )
  // The sign-in that asked for the change is kept, so its page can go on renewing its token.
  await query('delete from private.sign_ins where account_id = $1::text::uuid and id <> $2::text::uuid', [
    id,
    session,
  ])
}

/**
 * Picks the fields by name, so that the `session` added by `signedIn` does not get into the
 * answer.
 */
const userOf = ({ id, email, metadata }: Person): Person => ({ id, email, metadata })

function refuseShort(password: string) {
  // Nothing is trimmed, here or before hashing: spaces count and belong to the password. Five
  // characters are refused, six pass.
  if (password.length < 6)
    throw new RequestError(400, 'weak_password', 'La contraseña debe tener al menos 6 caracteres.')
}
