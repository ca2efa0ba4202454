/** Signing in with Google: there, back again, and the code with which the page comes for its sign-in. */
import type { FastifyInstance } from 'fastify'
import { type GooglePerson, openGoogle, standInPath } from '../../outside/google.ts'
import type { Database } from '../database/index.ts'
import { RequestError } from '../errors.ts'
import type { Ground } from '../ground.ts'
import { sendPage } from './page.ts'
import { emailOf, texts } from './requests.ts'
import { appAddress, pageOfOurs } from './return-address.ts'
import { startSignIn } from './sign-ins.ts'

/** The state to know when Google sends the person back. */
interface Leaving {
  return_to: string
  nonce: string
  /** Hash of the word that only the page knows: nobody else can use the code that it gets. */
  proof: string
}

/**
 * A sign-in takes three requests: `/google` seals the state and gives the address to go to,
 * `/google/return` trades Google's code for one of our own, and `/code` trades that one, together
 * with the page's proof, for the sign-in.
 */
export default async function googleSignIn(app: FastifyInstance, { ground }: { ground: Ground }) {
  const { db, settings, tokens } = ground
  const google = openGoogle(settings)

  app.post<{ Body: { return_to: string; proof: string } }>(
    '/google',
    { schema: { body: texts('return_to', 'proof') } },
    async request => {
      if (!google)
        throw new RequestError(
          400,
          'google_not_set_up',
          'El acceso con Google no está configurado en este sitio.',
        )
      const { return_to, proof } = request.body
      // a guessed one would let somebody else's way back sign a person in
      if (proof.length < 32)
        throw new RequestError(400, 'weak_proof', 'El acceso con Google no se puede empezar así.')
      // Only the hash of the proof goes into the state; the page keeps the word itself until it
      // calls `/code`.
      const [secrets] = await db.withAllRights(query =>
        query<{ nonce: string; proof: string }>(
          'select private.new_secret() as nonce, private.hash($1) as proof',
          [proof],
        ),
      )
      const leaving: Leaving = {
        ...secrets,
        return_to: return_to === appAddress ? appAddress : pageOfOurs(request, settings, return_to).href,
      }
      // The nonce goes out twice, sealed in the state and open to Google, so that on the way back
      // `google.person` can be given the sealed one. The person has 15 minutes to return.
      return {
        url: google.page({ state: await tokens.seal('google', leaving, '15m'), nonce: secrets.nonce }),
      }
    },
  )

  app.get<{ Querystring: { state?: string; code?: string } }>(
    '/google/return',
    async ({ query: sent }, reply) => {
      const leaving = await tokens.unseal<Leaving>('google', sent.state ?? '')
      // Without the state there is no address to go back to, so this failure gets a page here
      // instead of a redirect.
      if (!google || !leaving)
        return sendPage(
          reply.status(400),
          'No se ha podido entrar',
          '<p>Has tardado demasiado. Vuelve a intentarlo.</p><a href="/">Ir a Zantivo</a>',
        )
      const back = new URL(leaving.return_to)
      try {
        // Thrown only to reach the `catch` below, so that a person who turned back is redirected
        // like everybody else.
        if (!sent.code) throw new Error('access_denied')
        const person = await google.person({ code: sent.code, nonce: leaving.nonce })
        back.searchParams.set('code', await codeFor(db, person, leaving.proof))
      } catch (error) {
        // without a code the person turned back, which is nobody's fault
        if (sent.code) console.error('[sign-in] Google', error)
        // Errors travel in the fragment and the code in the query: `#error=access_denied` when no
        // code came, `#error=server_error` when one came but could not be used.
        back.hash = `error=${sent.code ? 'server_error' : 'access_denied'}`
      }
      return reply.redirect(back.href)
    },
  )

  app.post<{ Body: { code: string; proof: string } }>(
    '/code',
    { schema: { body: texts('code', 'proof') } },
    async request => {
      const { code, proof } = request.body
      // Finding and spending the code are one statement, so a second request with it gets no row.
      // The hash must be built as in `codeFor`: the code, a space and the hashed proof. With a
      // wrong proof nothing matches, and the row stays for the right page.
      const [found] = await db.withAllRights(query =>
        query<{ account_id: string }>(
          `delete from private.codes where hash = private.hash($1 || ' ' || private.hash($2))
             and purpose = 'google' and expires_at > now()
           returning account_id`,
          [code, proof],
        ),
      )
      if (!found)
        throw new RequestError(400, 'invalid_code', 'El acceso con Google ha caducado. Inténtalo de nuevo.')
      return startSignIn(ground, request, found.account_id)
    },
  )

  if (settings.google === 'stand-in') showStandIn(app)
}

/** Google has checked the address, so the account is confirmed with it. */
function codeFor(db: Database, { email, metadata }: GooglePerson, proof: string) {
  return db.withAllRights(async query => {
    // An existing account is updated rather than skipped, because `do nothing` would return no id.
    // New metadata wins key by key: `{"a":1,"b":2}` with `{"b":3}` becomes `{"a":1,"b":3}`.
    const [account] = await query<{ id: string }>(
      `insert into private.accounts (email, metadata) values ($1, $2::text::jsonb)
       on conflict (email) do update set metadata = accounts.metadata || excluded.metadata
       returning id`,
      [emailOf(email), JSON.stringify(metadata)],
    )
    const [{ code }] = await query<{ code: string }>(
      `select private.new_secret() as code, private.prove_address($1::text::uuid)`,
      [account.id],
    )
    // `proof` arrives here already hashed, out of the state, so it is not hashed again by itself
    // as `/code` does with the raw word.
    await query(
      `insert into private.codes (hash, account_id, purpose, expires_at)
       values (private.hash($1 || ' ' || $2), $3::text::uuid, 'google', now() + interval '5 minutes')`,
      [code, proof, account.id],
    )
    return code
  })
}

/** Google's page, where the service has no account there: anybody may say who they are. */
function showStandIn(app: FastifyInstance) {
  // Serves both steps at one address: the first visit shows the form, which sends itself back here
  // with an email, and then the redirect carries email and name as JSON in place of Google's code.
  app.get<{ Querystring: { state: string; email?: string; name?: string } }>(
    standInPath.replace('/auth', ''),
    async ({ query: { state, email, name = 'Persona de Prueba' } }, reply) => {
      if (email)
        return reply.redirect(
          `/auth/google/return?${new URLSearchParams({ state, code: JSON.stringify({ email, name }) })}`,
        )
      return sendPage(
        reply,
        'Cuenta de Google de prueba',
        `<form>
          <input type="hidden" name="state" value="${encodeURIComponent(state)}">
          <label>Correo <input name="email" type="email" required></label>
          <label>Nombre <input name="name" required></label>
          <button>Continuar</button>
        </form>`,
      )
    },
  )
}
