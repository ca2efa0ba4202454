/** Requests that are being worked on, and answers that nobody has taken in yet, stand in memory. So it has bounds. */
import type { IncomingMessage } from 'node:http'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { shareOf, standingOf } from './database/index.ts'
import { RequestError } from './errors.ts'
import { callerOrStranger, type Ground } from './ground.ts'

const kilobyte = 1024
const megabyte = 1024 * kilobyte
/** Neither strangers nor accounts, which anybody can make, can use up what the staff need. */
const most = { eachOne: 100 * megabyte, anon: 200 * megabyte, account: 200 * megabyte, staff: 400 * megabyte }
/** What a request takes without any body. */
const least = 64 * kilobyte
/** Whoever takes in nothing of an answer for so long has gone away with it. */
const patienceSeconds = 30

export function boundTraffic(app: FastifyInstance, ground: Ground) {
  const held = new Map<string, number>()
  const bodies = new WeakMap<FastifyRequest, () => void>()

  function add(who: string, bytes: number) {
    const sum = (held.get(who) ?? 0) + bytes
    if (sum) held.set(who, sum)
    else held.delete(who)
    return sum
  }

  /** Answers how to let it go, and whether it is too much. */
  async function hold(request: FastifyRequest, bytes: number) {
    const caller = await callerOrStranger(request, ground)
    const one = shareOf(caller)
    const all = standingOf(caller)
    const sums = [add(one, bytes), add(all, bytes)]
    let isHeld = true
    const letGo = () => {
      if (!isHeld) return
      isHeld = false
      add(one, -bytes)
      add(all, -bytes)
    }
    return { letGo, isTooMuch: sums[0] > most.eachOne || sums[1] > most[all] }
  }

  app.addHook('onRequest', async (request, reply) => {
    // a page's live connection lasts all day; the header alone makes none
    if ((request.raw as IncomingMessage & { upgrade: boolean }).upgrade) return
    // a load balancer that is refused takes the process away from everybody
    if (request.url.startsWith('/health/')) return
    const { bodyLimit } = request.routeOptions
    const { letGo, isTooMuch } = await hold(request, least + Math.min(announcedBytes(request), bodyLimit))
    bodies.set(request, letGo)
    // whoever leaves meanwhile has left the work here, unless others have taken the connection over
    reply.raw.once('close', () => reply.sent && letGo())
    if (isTooMuch) throw tooMuch()
  })

  app.addHook('onSend', async (request, reply, answer) => {
    bodies.get(request)?.()
    // a short one, as a refusal, goes out in any case
    if ((typeof answer !== 'string' && !Buffer.isBuffer(answer)) || answer.length < least) return answer
    const { letGo, isTooMuch } = await hold(request, answer.length)
    if (reply.raw.closed || isTooMuch) letGo()
    else reply.raw.once('close', letGo)
    if (isTooMuch) throw tooMuch()
    request.raw.socket.setTimeout(patienceSeconds * 1000)
    return answer
  })
}

/** How long the body will be; one that comes in pieces may have any length. */
export const announcedBytes = ({ headers }: FastifyRequest) =>
  headers['transfer-encoding'] ? Infinity : Number(headers['content-length'] ?? 0)

const tooMuch = () =>
  new RequestError(429, 'too_much_at_once', 'Es demasiado a la vez. Espera unos segundos.')
