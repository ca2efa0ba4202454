/** One page's connection: who is there, which channels it has joined, and what it may ask for. */
import { randomUUID } from 'node:crypto'
import type { WebSocket } from '@fastify/websocket'
import { decodeJwt } from 'jose'
import { type Caller, isStranger, shareOf } from '../database/index.ts'
import { asRequestError, RequestError } from '../errors.ts'
import { atTable, type Ground } from '../ground.ts'
import type { Crowd, Group } from './crowd.ts'
import type { Feeds } from './feeds.ts'
import type { Listener } from './listener.ts'
import type { Membership, Messages } from './messages.ts'
import type { People, Person } from './people.ts'
import { readMessage, readText, readWishes, type Said } from './protocol.ts'
import { groupsOf, rightsOf } from './rights.ts'

export interface Live {
  ground: Ground
  crowd: Crowd
  feeds: Feeds
  messages: Messages
  people: People
}

/** Whoever has not signed in has one small page open, and sends no orders here, only that something is new. */
const most = {
  staff: { channels: 50, wishes: 200, length: Infinity },
  guests: { channels: 10, wishes: 30, length: 10_000 },
}
const silenceSeconds = 45
const longestPerson = 300
/** A page that takes nothing in any more is cut off; it catches up when it comes back. */
const mostUnread = 8 * 1024 * 1024

interface Joined {
  name: string
  wishes: number
  membership: Membership | null
  leave(): void
}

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
  #channels = new Map<number, Joined>()
  #shown = false
  #unsent: string[] = []
  #work: Promise<unknown> = Promise.resolve()
  #heardAt = Date.now()
  #expiry: NodeJS.Timeout | undefined

  constructor(live: Live, socket: WebSocket, address: string) {
    this.#live = live
    this.#socket = socket
    this.#address = address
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
    this.#work = this.#work.then(work).catch(error => {
      const { status, message } = asRequestError(error)
      if (status < 500) return refuse(message)
      console.error('[live]', error)
      this.restart()
    })
  }

  #act(said: Said) {
    switch (said.type) {
      case 'join':
        return this.#join(said)
      case 'leave':
        return this.#leave(said.channel)
      case 'send':
        return this.#member(said.channel).send(readText(said.event), said.payload)
      case 'track':
        return this.#show(said.channel, said.person as Person)
      default:
        throw new RequestError(400, 'PGRST100', `Mensaje desconocido: «${said.type}».`)
    }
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
    const rejoin = await this.#takeOn(caller)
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
    if (!same) await this.#leaveAll()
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
    await this.#leaveAll()
  }

  // ---------------------------------------------------------------- channels

  async #join({ channel, name, changes }: Said) {
    // asked again when word of new rights crossed the first request
    await this.#leave(channel)
    const wishes = readWishes(changes)
    const followed = [...this.#channels.values()].reduce((sum, { wishes }) => sum + wishes, wishes.length)
    if (this.#channels.size >= this.#most.channels || followed > this.#most.wishes) return this.giveWay()
    const { feeds, messages, people } = this.#live
    const ends: (() => void)[] = []
    const joined: Joined = {
      name: readText(name),
      wishes: wishes.length,
      membership: null,
      leave: () => {
        for (const end of ends) end()
      },
    }
    try {
      ends.push(feeds.follow(this, channel, wishes))
      joined.membership = await messages.join(this, channel, joined.name)
      if (joined.membership) ends.push(joined.membership.leave)
      if (joined.membership?.withPeople) ends.push(await people.watch(this, channel, joined.name))
    } catch (error) {
      joined.leave()
      throw error
    }
    if (this.#socket.readyState !== this.#socket.OPEN) return joined.leave()
    this.#channels.set(channel, joined)
    this.#say('joined', { channel })
  }

  #member(channel: number): Membership {
    const membership = this.#channels.get(channel)?.membership
    if (!membership) throw new RequestError(403, '42501', 'Este canal no lleva mensajes.')
    return membership
  }

  async #show(channel: number, person: Person) {
    const { name } = this.#channels.get(channel) ?? {}
    if (!name || !this.#member(channel).withPeople || typeof person?.id !== 'string')
      throw new RequestError(400, 'PGRST100', 'Aquí no se puede mostrar quién está presente.')
    if (JSON.stringify(person).length > longestPerson)
      throw new RequestError(413, 'PGRST100', 'Los datos de la persona son demasiado largos.')
    this.#shown = true
    await this.#live.people.show(this, name, person)
  }

  async #leave(channel: number) {
    const joined = this.#channels.get(channel)
    this.#channels.delete(channel)
    joined?.leave()
    if (this.#shown && joined?.membership?.withPeople) await this.#live.people.hide(this, joined.name)
  }

  async #leaveAll() {
    for (const joined of this.#channels.values()) joined.leave()
    this.#channels.clear()
    if (!this.#shown) return
    this.#shown = false
    await this.#live.people.hide(this)
  }

  /** Leaves everything behind in order. */
  end(): Promise<unknown> {
    clearTimeout(this.#expiry)
    this.#queue(
      () => {
        this.#joinGroups([])
        return this.#leaveAll()
      },
      () => {},
    )
    return this.#work
  }
}
