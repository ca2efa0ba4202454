/** Rate limits: nobody asks the backend without end, and strangers ask for little at a time. */
import rateLimit from '@fastify/rate-limit'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { followDemos } from '../demo/visitors.ts'
import { type Caller, isStranger, personOf, shareOf, standingOf } from './database/index.ts'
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
    max: async request => most * times[sitsAtTable(request) ? 'table' : standingOf(await callerOf(request))],
    timeWindow: seconds * 1000,
    keyGenerator: async request =>
      sitsAtTable(request) ? `${sourceOf(request)} mesas` : shareOf(await callerOf(request)),
    errorResponseBuilder: () =>
      new RequestError(429, 'too_many_requests', 'Demasiadas peticiones. Espera unos segundos.'),
  })
  const noteDemo = followDemos(ground.db)
  app.addHook('onRequest', async request => {
    const caller = await callerOf(request)
    if (caller.claims.demo && caller.claims.local_id) noteDemo(caller.claims.local_id)
    if (announcedBytes(request) > mostBytes && (isStranger(caller) || caller.claims.demo))
      throw new RequestError(413, 'too_long', 'Para enviar tanto hay que haber entrado.')
  })
  const calls = ['/rest/rpc/:name', '/rest/reading/:name']
  const written = new WeakMap<FastifyRequest, () => void>()
  app.addHook('preHandler', async request => {
    // pages that only look on call functions every few seconds: where it is known which of them write, those are counted
    if (request.method !== 'GET' && !calls.includes(request.routeOptions.url ?? ''))
      written.set(request, boundWriting(await callerOf(request), writtenBytes(request)))
  })
  app.addHook('onResponse', async (request, reply) => {
    if (reply.statusCode < 400) written.get(request)?.()
  })
}

/** Nobody has said the length of a body that came in pieces. */
function writtenBytes(request: FastifyRequest) {
  const announced = announcedBytes(request)
  return Number.isFinite(announced) ? announced : JSON.stringify(request.body ?? '').length
}

/** An invented token gains little: whatever strangers ask waits for the staff. */
const sitsAtTable = ({ headers }: FastifyRequest) => !!headers['x-table-token']

/** The bytes that a visitor may write into a demo. */
const demoBytes = 10_000_000
/** A small change takes more room than its words. */
const leastBytes = 1000
/**
 * The bytes that all devices of a restaurant, or of an account, may write in a day: more than a year's photos and invoices. What
 * is stored of it counts in the database (`ground/room.sql`), which refuses long things long before; this is for short ones
 * without end.
 */
const dailyBytes = 1_000_000_000
const day = 24 * 60 * 60 * 1000

const stored = new Map<string, { bytes: number; since: number }>()

/** Short words may become many rows, and each of them takes its room. */
export const boundRows = (caller: Caller, rows: number) => boundWriting(caller, rows * leastBytes)()

/** Refuses what is too much, and answers how to count it once it is stored: what is refused fills nothing. */
export function boundWriting(caller: Caller, bytes: number): () => void {
  if (isStranger(caller)) return () => {}
  const { demo } = caller.claims
  const [who, person] = [shareOf(caller), personOf(caller)]
  const now = Date.now()
  const soFar = (name: string) => {
    const before = stored.get(name)
    return before && (demo || before.since > now - day) ? before : { since: now, bytes: 0 }
  }
  const more = bytes + (demo ? leastBytes : 0)
  const sum = soFar(who).bytes + more
  if (demo && sum > demoBytes)
    throw new RequestError(
      413,
      'demo_full',
      'En esta demostración ya no cabe más. Empieza otra, o crea tu cuenta gratis.',
    )
  // nobody closes the restaurant for the others: each may take half of what they leave
  if (sum > dailyBytes - (person ? soFar(person).bytes : 0))
    throw new RequestError(
      413,
      'day_full',
      'Hoy ya habéis guardado muchísimo. Seguid mañana, o escribid a soporte.',
    )
  return () => {
    for (const name of [who, person]) {
      if (!name) continue
      const { since, bytes } = soFar(name)
      // the one used last stands last
      stored.delete(name)
      stored.set(name, { since, bytes: bytes + more })
      if (stored.size > 10_000) stored.delete(stored.keys().next().value as string)
    }
  }
}
