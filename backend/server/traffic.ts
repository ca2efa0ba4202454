/** Memory limits: requests that are being worked on, and answers that nobody has taken in yet, stand in memory. */
import type { IncomingMessage } from 'node:http'
import { Transform } from 'node:stream'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { type Caller, personOf, shareOf, standingOf } from './database/index.ts'
import { RequestError } from './errors.ts'
import { callerOrStranger, type Ground } from './ground.ts'

const kilobyte = 1024
const megabyte = 1024 * kilobyte
/** Neither strangers nor accounts, which anybody can make, can use up what the staff need. */
const most = { anon: 200 * megabyte, account: 200 * megabyte, staff: 400 * megabyte }
/** The memory for a request with a short body or none. */
const least = 64 * kilobyte
/** Timeouts: a client that sends nothing of a body for so long, or takes in nothing of an answer, has gone away. */
const patienceSeconds = { body: 10, answer: 30 }

export function boundTraffic(app: FastifyInstance, ground: Ground) {
  const held = new Map<string, number>()
  const requests = new WeakMap<FastifyRequest, Held>()

  const heldBy = (who: string) => held.get(who) ?? 0

  /** However many want all of it, whoever comes next finds room: nobody holds more than half of what the others leave. */
  function isTooMuch({ all, one, person }: ReturnType<typeof namesOf>) {
    const room = most[all]
    if (heldBy(all) > room || heldBy(one) > (room - heldBy(all)) / 2) return true
    // a third is the most that one restaurant gets
    return person !== null && heldBy(person) > room / 3 - heldBy(one)
  }

  /** Holds so many bytes, and as many more as are added. */
  async function hold(request: FastifyRequest, bytes: number): Promise<Held> {
    const names = namesOf(await callerOrStranger(request, ground))
    let sum = 0
    const add = (more: number) => {
      sum += more
      for (const who of Object.values(names)) {
        if (who === null) continue
        const now = heldBy(who) + more
        if (now) held.set(who, now)
        else held.delete(who)
      }
    }
    add(bytes)
    return { add, letGo: () => add(-sum), isTooMuch: () => isTooMuch(names) }
  }

  app.addHook('onRequest', async (request, reply) => {
    // a page's live connection lasts all day; the header alone makes none
    if ((request.raw as IncomingMessage & { upgrade: boolean }).upgrade) return
    // a load balancer that is refused takes the process away from everybody
    if (request.url.startsWith('/health/')) return
    const own = await hold(request, least)
    requests.set(request, own)
    // whoever leaves meanwhile has left the work here, unless others have taken the connection over
    reply.raw.once('close', () => reply.sent && own.letGo())
    if (own.isTooMuch()) throw tooMuch()
    if (announcedBytes(request)) endSilence(request.raw)
  })

  /** Counts what has arrived of a long body. What is announced takes no room yet. */
  app.addHook('preParsing', async (request, _reply, body) => {
    const own = requests.get(request)
    if (!own || announcedBytes(request) <= least) return body
    const counted = new Transform({
      transform(piece: Buffer, _encoding, done) {
        own.add(piece.length)
        if (!own.isTooMuch()) return done(null, piece)
        // the rest is let pass: a browser hears of a refusal only once it has sent all
        body.unpipe(counted)
        body.resume()
        done(tooMuch())
      },
    })
    body.once('error', error => counted.destroy(error))
    return body.pipe(counted)
  })

  app.addHook('onSend', async (request, reply, answer) => {
    requests.get(request)?.letGo()
    // a short one, as a refusal, goes out in any case
    if ((typeof answer !== 'string' && !Buffer.isBuffer(answer)) || answer.length < least) return answer
    const own = await hold(request, answer.length)
    const isTooMuch = own.isTooMuch()
    if (reply.raw.closed || isTooMuch) own.letGo()
    else reply.raw.once('close', own.letGo)
    if (isTooMuch) throw tooMuch()
    request.raw.socket.setTimeout(patienceSeconds.answer * 1000)
    return answer
  })
}

interface Held {
  add(bytes: number): void
  letGo(): void
  isTooMuch(): boolean
}

/** In whose names a request is counted. */
const namesOf = (caller: Caller) => ({
  all: standingOf(caller),
  one: shareOf(caller),
  person: personOf(caller),
})

function endSilence(request: IncomingMessage) {
  const { socket } = request
  socket.setTimeout(patienceSeconds.body * 1000)
  request.once('end', () => socket.setTimeout(0))
}

/** How long the body will be; one that comes in pieces may have any length. */
export const announcedBytes = ({ headers }: FastifyRequest) =>
  headers['transfer-encoding'] ? Infinity : Number(headers['content-length'] ?? 0)

const tooMuch = () =>
  new RequestError(429, 'too_much_at_once', 'Es demasiado a la vez. Espera unos segundos.')
