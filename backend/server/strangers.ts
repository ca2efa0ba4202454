/** What somebody who has not signed in may ask of the backend: little at a time, and not without end. */
import rateLimit from '@fastify/rate-limit'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isStranger } from './database/index.ts'
import { RequestError } from './errors.ts'
import { callerOrStranger, type Ground, sourceOf } from './ground.ts'
import { announcedBytes } from './traffic.ts'

const seconds = 10
const mostBytes = 200_000

/** The phones of a full dining room share the address of its Wi-Fi, and ask for their tables all the time. */
const atTables = 3

/** `most` is how often they may ask in ten seconds from one address. Whoever sits at a table is counted apart. */
export async function limitStrangers(app: FastifyInstance, ground: Ground, most = 1000) {
  const isKnown = async (request: FastifyRequest) => !isStranger(await callerOrStranger(request, ground))
  await app.register(rateLimit, {
    max: request => (sitsAtTable(request) ? atTables * most : most),
    timeWindow: seconds * 1000,
    allowList: isKnown,
    keyGenerator: request => `${sourceOf(request)}${sitsAtTable(request) ? ' mesas' : ''}`,
    errorResponseBuilder: () =>
      new RequestError(429, 'too_many_requests', 'Demasiadas peticiones. Espera unos segundos.'),
  })
  app.addHook('onRequest', async request => {
    if (announcedBytes(request) > mostBytes && !(await isKnown(request)))
      throw new RequestError(413, 'too_long', 'Para enviar tanto hay que haber entrado.')
  })
}

/** An invented token gains little: whatever strangers ask waits for the staff. */
const sitsAtTable = ({ headers }: FastifyRequest) => !!headers['x-table-token']
