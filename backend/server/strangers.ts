/** Nobody asks the backend without end, and whoever has not signed in asks for little at a time. */
import rateLimit from '@fastify/rate-limit'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isStranger, shareOf } from './database/index.ts'
import { RequestError } from './errors.ts'
import { callerOrStranger, type Ground, sourceOf } from './ground.ts'
import { announcedBytes } from './traffic.ts'

const seconds = 10
const mostBytes = 200_000

/**
 * How many times as much others may ask: the phones of a full dining room, which share the address of its Wi-Fi, an account
 * on all its devices, and the whole staff of a restaurant.
 */
const times = { table: 3, anon: 1, account: 3, staff: 20 }

/** `most` is how often a stranger may ask in ten seconds from one address. Whoever sits at a table is counted apart. */
export async function limitStrangers(app: FastifyInstance, ground: Ground, most = 1000) {
  const callerOf = (request: FastifyRequest) => callerOrStranger(request, ground)
  await app.register(rateLimit, {
    max: async request => most * times[sitsAtTable(request) ? 'table' : (await callerOf(request)).role],
    timeWindow: seconds * 1000,
    keyGenerator: async request =>
      sitsAtTable(request) ? `${sourceOf(request)} mesas` : shareOf(await callerOf(request)),
    errorResponseBuilder: () =>
      new RequestError(429, 'too_many_requests', 'Demasiadas peticiones. Espera unos segundos.'),
  })
  app.addHook('onRequest', async request => {
    if (announcedBytes(request) > mostBytes && isStranger(await callerOf(request)))
      throw new RequestError(413, 'too_long', 'Para enviar tanto hay que haber entrado.')
  })
}

/** An invented token gains little: whatever strangers ask waits for the staff. */
const sitsAtTable = ({ headers }: FastifyRequest) => !!headers['x-table-token']
