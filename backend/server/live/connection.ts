/** One page's connection: who is there, which channels it has joined, and what it may ask for. */
import { randomUUID } from 'node:crypto'
import type { WebSocket } from '@fastify/websocket'
import { decodeJwt } from 'jose'
import type { Caller } from '../database/index.ts'
import { asRequestError, RequestError } from '../errors.ts'
import { atTable, type Ground } from '../ground.ts'
import { Allowance } from './allowance.ts'
import type { Feeds } from './feeds.ts'
import type { Listener } from './listener.ts'
import type { Membership, Messages } from './messages.ts'
import type { People, Person } from './people.ts'
import { readMessage, readText, readWishes, type Said } from './protocol.ts'

export interface Live {
  ground: Ground
  feeds: Feeds
  messages: Messages
  people: People
}

const mostChannels = 50
const mostMessages = 200
const silenceSeconds = 45
const longestPerson = 2000
/** Whoever has not signed in sends no orders here, only that something is new. */
const longestOfStrangers = 10_000
/** A page that takes nothing in any more is cut off; it catches up when it comes back. */
const mostUnread = 8 * 1024 * 1024

interface Joined {
  name: string
  membership: Membership | null
  leave(): void
}

export class Connection implements Listener {
  readonly id = randomUUID()
  caller: Caller = { role: 'anon', claims: {} }
  posts = ''
  #identified = false
  #live: Live
  #socket: WebSocket
  #address: string
  #own = new Allowance(mostMessages)
  #strangers: Allowance
  #channels = new Map<number, Joined>()
  #shown = false
  #unsent: string[] = []
  #work: Promise<unknown> = Promise.resolve()
  #heardAt = Date.now()
  #expiry: NodeJS.Timeout | undefined

  /** `strangers` is what all who have not signed in may say from this address. */
  constructor(live: Live, socket: WebSocket, address: string, strangers: Allowance) {
    this.#live = live
    this.#socket = socket
    this.#address = address
    this.#strangers = strangers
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

  /** Ends the connection so that the page comes back and reads everything anew. */
  restart() {
    this.#socket.close(1012)
  }

  #receive(text: string) {
    this.#heardAt = Date.now()
    const said = readMessage(text)
    if (!said) return this.#socket.close(1007)
    if (this.#isTooMuch(text)) return this.#socket.close(1008)
    const { type, channel } = said
    if (type === 'identify')
      this.#queue(
        () => this.#identify(said),
        reason => this.#expire(reason),
      )
    else if (type !== 'alive')
      this.#queue(
        async () => this.#identified && this.#act(said),
        reason => this.#say(type === 'join' ? 'ended' : 'refused', { channel, reason }),
      )
  }

  #isTooMuch(text: string) {
    if (!this.#own.spend()) return true
    return this.caller.role === 'anon' && (text.length > longestOfStrangers || !this.#strangers.spend())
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
    const { ground } = this.#live
    const caller: Caller = {
      ...atTable(await ground.tokens.callerOf(typeof token === 'string' ? token : undefined), tableToken),
      address: this.#address,
    }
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
    const { posts, seated } = await rightsOf(this.#live.ground, caller)
    // invented tokens are all the same nobody
    if (!seated) caller.tableToken = undefined
    const same =
      this.#identified &&
      posts === before &&
      caller.role === this.caller.role &&
      caller.claims.session === this.caller.claims.session &&
      caller.tableToken === this.caller.tableToken
    if (!same) await this.#leaveAll()
    this.caller = caller
    this.posts = posts
    this.#identified = true
    return !same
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
    if (this.#channels.size >= mostChannels)
      throw new RequestError(429, 'PGRST100', 'Demasiados canales abiertos.')
    const { feeds, messages, people } = this.#live
    const ends: (() => void)[] = []
    const joined: Joined = {
      name: readText(name),
      membership: null,
      leave: () => {
        for (const end of ends) end()
      },
    }
    try {
      ends.push(await feeds.follow(this, channel, readWishes(changes)))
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
      () => this.#leaveAll(),
      () => {},
    )
    return this.#work
  }
}

async function rightsOf({ db }: Ground, { claims, tableToken }: Caller) {
  if (!claims.session && !tableToken) return { posts: '', seated: false }
  const [{ posts, seated }] = await db.own(query =>
    query<{ posts: string | null; seated: boolean }>(
      `select private.posts_held() as posts, access.table_id() is not null as seated
      from set_config('request.claims', $1, true) claims, set_config('request.table_token', $2, true) token`,
      [JSON.stringify(claims), tableToken ?? ''],
    ),
  )
  if (claims.session && posts === null) throw new RequestError(401, 'PGRST301', 'La sesión se ha cerrado.')
  return { posts: posts ?? '', seated }
}
