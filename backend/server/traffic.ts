/** What is being sent here, and what nobody has taken in yet, stands in memory meanwhile. So it has bounds. */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { RequestError } from './errors.ts'
import { callerOf, type Ground } from './ground.ts'

const megabyte = 1024 * 1024
/** Strangers cannot use up what the staff need. */
const most = { eachOne: 64 * megabyte, strangers: 256 * megabyte, known: 512 * megabyte }

export function boundTraffic(app: FastifyInstance, ground: Ground, longestBody: number) {
  const held = new Map<string, number>()
  const add = (who: string, bytes: number) => {
    const sum = (held.get(who) ?? 0) + bytes
    if (sum) held.set(who, sum)
    else held.delete(who)
    return sum
  }

  /** Until the answer is out, or the line is cut. */
  async function hold(request: FastifyRequest, reply: FastifyReply, bytes: number) {
    const { session } = await callerOf(request, ground).then(
      ({ claims }) => claims,
      () => ({ session: undefined }),
    )
    const all = session ? 'known' : 'strangers'
    const one = session ?? request.ip
    const sums = [add(one, bytes), add(all, bytes)]
    reply.raw.once('close', () => {
      add(one, -bytes)
      add(all, -bytes)
    })
    if (sums[0] > most.eachOne || sums[1] > most[all])
      throw new RequestError(429, 'too_much_at_once', 'Es demasiado a la vez. Espera unos segundos.')
  }

  app.addHook('onRequest', async (request, reply) => {
    const { 'content-length': length, 'transfer-encoding': inPieces } = request.headers
    const bytes = inPieces ? longestBody : Number(length ?? 0)
    if (bytes) await hold(request, reply, bytes)
  })
  app.addHook('onSend', async (request, reply, body) => {
    if (typeof body === 'string' || Buffer.isBuffer(body)) await hold(request, reply, body.length)
    return body
  })
}
