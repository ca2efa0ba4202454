/**
 * The card provider's webhook: it tells that somebody has paid. Each restaurant has its own address for it, and a secret that
 * signs what comes there. A notice only makes us ask the provider.
 */
import type { FastifyInstance } from 'fastify'
import type { Ground } from './ground.ts'

export default async function cardNotices(app: FastifyInstance, { ground }: { ground: Ground }) {
  const { db, payments, checkouts } = ground
  // the signature is that of the text as it came
  app.removeAllContentTypeParsers()
  app.addContentTypeParser('application/json', { parseAs: 'string' }, (_request, body, done) =>
    done(null, body),
  )
  app.post<{ Params: { restaurant: string }; Body: string }>('/:restaurant', async (request, reply) => {
    const [secret] = await db.withAllRights(query =>
      query<{ value: string }>(
        `select value from private.secrets where local_id::text = $1 and name = 'stripe_webhook_secret'`,
        [request.params.restaurant],
      ),
    )
    const signature = request.headers['stripe-signature']
    const notice =
      secret && typeof signature === 'string' ? payments.noticed(request.body, signature, secret.value) : null
    if (!notice) return reply.status(400).send({})
    // it sends what nobody has asked for too, and gives an address up that keeps refusing
    if (notice.checkout) await checkouts.check(notice.checkout)
    return {}
  })
}
