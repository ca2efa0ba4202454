/** One page's connection: who is there, and how much that page may ask for. */
import { randomUUID } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import type { WebSocket } from '@fastify/websocket'
import { decodeJwt } from 'jose'
import { type Caller, isStranger, shareOf } from '../database/index.ts'
import { asRequestError, asTold, RequestError } from '../errors.ts'
import { atTable, type Ground } from '../ground.ts'
import { Channels, type Parts } from './channels.ts'
import type { Crowd, Group } from './crowd.ts'
import type { Listener } from './listener.ts'
import { readMessage, type Said } from './protocol.ts'
import { groupsOf, rightsOf } from './rights.ts'

export interface Live extends Parts {
  ground: Ground
  crowd: Crowd
}

/** Whoever has not signed in has one small page open, and sends no orders here, only that something is new. */
const most = {
  staff: { channels: 50, wishes: 200, length: Infinity },
  guests: { channels: 10, wishes: 30, length: 10_000 },
}
const silenceSeconds = 45
/** A page that takes nothing in any more is cut off; it catches up when it comes back. */
const mostUnread = 8 * 1024 * 1024

export class Connection implements Listener {
  readonly id = randomUUID()
  caller: Caller = { role: 'anon', claims: {} }
  posts = ''
  restaurants: string[] = []
  #identified = false
  #live: Live
  #socket: WebSocket
  #address: string
  #groups: Group[]
  #channels: Channels
  #unsent: string[] = []
  #work: Promise<unknown> = Promise.resolve()
  #heardAt = Date.now()
  #expiry: NodeJS.Timeout | undefined
  #waitsForDatabase = false

  constructor(live: Live, socket: WebSocket, address: string) {
    this.#live = live
    this.#socket = socket
    this.#address = address
    this.#channels = new Channels(live, this)
    this.#groups = [['newcomers', address]]
    live.crowd.enter(this, this.#groups)
    socket.on('message', data => this.#receive(String(data)))
    socket.on('close', () => this.end())
  }

  tell(message: string) {
    if (!this.#unsent.length) queueMicrotask(() => this.#flush())
    this.#unsent.push(message)
  }

  #flush() {
    const messages = this.#unsent.splice(0)
    if (this.#socket.readyState !== this.#socket.OPEN) return
    if (this.#socket.bufferedAmount > mostUnread) return this.#socket.terminate()
    this.#socket.send(`[${messages}]`)
  }

  #say(type: string, more: object = {}) {
    this.tell(JSON.stringify({ type, ...more }))
  }

  /** Asks for a sign of life; a page that has long given none is gone. */
  checkAlive() {
    if (Date.now() - this.#heardAt > silenceSeconds * 1000) this.#socket.terminate()
    else this.#say('alive')
  }

  /** Others need the room. There is no farewell: until it is answered, a page could go on talking. */
  giveWay() {
    this.#socket.terminate()
  }

  /** Ends the connection so that the page comes back and reads everything anew. */
  restart() {
    this.#socket.close(1012)
  }

  /** Changes may have been missed, but not by a page that is yet to be let in. */
  catchUp() {
    if (!this.#waitsForDatabase) this.restart()
  }

  #receive(text: string) {
    // some may still arrive after the end
    if (this.#socket.readyState !== this.#socket.OPEN) return
    this.#heardAt = Date.now()
    if (text.length > this.#most.length || !this.#maySay()) return this.#socket.terminate()
    const said = readMessage(text)
    if (!said) return this.#socket.close(1007)
    const { type, channel } = said
    if (type === 'identify')
      this.#queue(
        () => this.#identify(said),
        reason => this.#expire(reason),
      )
    else if (type !== 'alive')
      this.#queue(
        async () => this.#identified && this.#socket.readyState === this.#socket.OPEN && this.#act(said),
        reason => this.#say(type === 'join' ? 'ended' : 'refused', { channel, reason }),
      )
  }

  get #isGuest() {
    return isStranger(this.caller)
  }

  get #most() {
    return this.#isGuest ? most.guests : most.staff
  }

  #maySay() {
    return this.#live.crowd.maySay([this.#isGuest ? 'guestPage' : 'staffPage', this.id], ...this.#groups)
  }

  /** One thing after another: a page may send as soon as it has asked to join. */
  #queue(work: () => unknown, refuse: (reason: string) => unknown) {
    this.#work = this.#work
      .then(work)
      .catch(error => {
        const { status, message } = asRequestError(error)
        if (status >= 500) throw error
        return refuse(message)
      })
      .catch(error => {
        console.error('[live]', asTold(error))
        this.restart()
      })
  }

  #act(said: Said) {
    switch (said.type) {
      case 'join':
        return this.#join(said)
      case 'leave':
        return this.#channels.leave(said.channel)
      case 'send':
        return this.#channels.send(said)
      case 'track':
        return this.#channels.show(said)
      default:
        throw new RequestError(400, 'PGRST100', `Mensaje desconocido: «${said.type}».`)
    }
  }

  async #join(said: Said) {
    if (await this.#channels.join(said, this.#most)) this.#say('joined', { channel: said.channel })
    else this.giveWay()
  }

  // ---------------------------------------------------------------- who is there

  async #identify({ token, tableToken }: Said) {
    const { ground, crowd } = this.#live
    const caller: Caller = {
      ...atTable(await ground.tokens.callerOf(typeof token === 'string' ? token : undefined), tableToken),
      address: this.#address,
    }
    const isAsked = caller.claims.session ?? caller.tableToken
    if (isAsked && !crowd.maySay(['introductions', shareOf(caller)]))
      throw new RequestError(429, 'too_many_requests', 'Demasiadas conexiones. Espera unos segundos.')
    const rejoin = await this.#takeOnOncePossible(caller)
    clearTimeout(this.#expiry)
    const until = caller.claims.session && decodeJwt(token as string).exp
    const seconds = until ? until - Date.now() / 1000 : null
    const expire = (reason: string) => this.#expire(reason)
    if (seconds)
      this.#expiry = setTimeout(
        () => this.#queue(() => expire('El acceso ha caducado.'), expire),
        seconds * 1000,
      )
    this.#say('identified', { seconds, rejoin })
  }

  /** A page that comes while the database is away is let in as soon as it is back. */
  async #takeOnOncePossible(caller: Caller) {
    for (;;) {
      try {
        return await this.#takeOn(caller)
      } catch (error) {
        if (asRequestError(error).status !== 503 || this.#socket.readyState !== this.#socket.OPEN) throw error
      }
      this.#waitsForDatabase = true
      await pause(500 + 1000 * Math.random())
      this.#waitsForDatabase = false
    }
  }

  /** Tells whether the caller's rights are others than before; then nothing joined with the old ones stays. */
  async #takeOn(caller: Caller, before = this.posts) {
    const rights = await rightsOf(this.#live.ground, caller)
    const { posts, restaurants, seated } = rights
    // invented tokens are all the same nobody
    if (!seated) caller.tableToken = undefined
    this.#joinGroups(groupsOf(caller, rights))
    const same =
      this.#identified &&
      posts === before &&
      caller.role === this.caller.role &&
      caller.claims.session === this.caller.claims.session &&
      caller.tableToken === this.caller.tableToken
    if (!same) await this.#channels.leaveAll()
    this.caller = caller
    this.posts = posts
    this.restaurants = restaurants
    this.#identified = true
    return !same
  }

  #joinGroups(groups: Group[]) {
    if (String(groups) === String(this.#groups)) return
    this.#live.crowd.leave(this, this.#groups)
    this.#groups = groups
    this.#live.crowd.enter(this, groups)
  }

  /** Somebody's posts have changed: those of one sign-in, or with an empty one anybody's. */
  recheck(signIn: string) {
    const { session } = this.caller.claims
    if (!session || (signIn && signIn !== session)) return
    const before = this.posts
    // until it is known, nobody else is asked for this listener, nor this one for others
    this.posts = this.id
    this.#queue(
      async () => {
        if (await this.#takeOn(this.caller, before)) this.#say('identified', { seconds: null, rejoin: true })
      },
      reason => this.#expire(reason),
    )
  }

  async #expire(reason: string) {
    this.#identified = false
    this.#say('expired', { reason })
    await this.#channels.leaveAll()
  }

  /** Leaves everything behind in order. */
  end(): Promise<unknown> {
    clearTimeout(this.#expiry)
    this.#queue(
      () => {
        this.#joinGroups([])
        return this.#channels.leaveAll()
      },
      () => {},
    )
    return this.#work
  }
}
