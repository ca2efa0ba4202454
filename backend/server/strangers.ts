/** What somebody who has not signed in may ask of the backend: little at a time, and not without end. */
import rateLimit from '@fastify/rate-limit'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { RequestError } from './errors.ts'
import { callerOf, type Ground } from './ground.ts'

const seconds = 10
const mostBytes = 200_000

/** `most` is how often they may ask in ten seconds; all guests of a restaurant may come from one address. */
export async function limitStrangers(app: FastifyInstance, ground: Ground, most = 1000) {
  const isKnown = (request: FastifyRequest) =>
    callerOf(request, ground).then(
      ({ role }) => role !== 'anon',
      () => false,
    )
  await app.register(rateLimit, {
    max: most,
    timeWindow: seconds * 1000,
    allowList: isKnown,
    errorResponseBuilder: () =>
      new RequestError(429, 'too_many_requests', 'Demasiadas peticiones. Espera unos segundos.'),
  })
  app.addHook('onRequest', async request => {
    const { 'content-length': length, 'transfer-encoding': inPieces } = request.headers
    if ((inPieces || Number(length) > mostBytes) && !(await isKnown(request)))
      throw new RequestError(413, 'too_long', 'Para enviar tanto hay que haber entrado.')
  })
}
