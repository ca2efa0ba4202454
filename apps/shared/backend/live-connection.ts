/**
 * The page's one connection for all its live channels. It comes back by itself, says anew who is signed in,
 * and joins its channels again.
 */
import type { Connection } from './request.ts'

/** One channel as the connection knows it. */
export interface Member {
  readonly name: string
  readonly wishes: object[]
  /** Joined, and again after each interruption. */
  joined(): void
  /** Nothing is heard for now. With a reason the backend has refused the channel. */
  interrupted(refusal?: string): void
  hear(message: Heard): void
}

export type Heard = Spoken | { type: 'change'; wish: number; change: unknown }
type Spoken = { type: 'broadcast'; event: string; payload: unknown } | { type: 'people'; people: unknown[] }

/** What the backend tells. */
type Told =
  | { type: 'identified'; seconds: number | null; rejoin: boolean }
  | { type: 'expired' | 'alive' }
  | { type: 'joined'; channel: number }
  | { type: 'ended' | 'refused'; channel: number; reason: string }
  | { type: 'change'; to: [channel: number, wish: number][]; change: unknown }
  | (Spoken & { channel: number })

type State = 'unasked' | 'asked' | 'joined' | 'refused'

/** The backend gives a sign of life every 15 seconds. */
const longestSilence = 40_000
const longestWait = 15_000
/** A line that stood for long is seldom lost alone: all pages of a process that died come back within this time. */
const spread = 5000

export class LiveConnection {
  #connection: Connection
  #members = new Map<number, { member: Member; state: State }>()
  #lastNumber = 0
  #socket: WebSocket | null = null
  #known = { token: '', tableToken: '' as string | undefined }
  #identified = false
  #tries = 0
  #openedAt = 0
  #retry: ReturnType<typeof setTimeout> | undefined
  #silence: ReturnType<typeof setTimeout> | undefined
  #renewal: ReturnType<typeof setTimeout> | undefined
  #heardAt = 0

  constructor(connection: Connection) {
    this.#connection = connection
    globalThis.window?.addEventListener('online', () => this.#hurry())
    globalThis.document?.addEventListener('visibilitychange', () => document.hidden || this.#hurry())
  }

  /** The answer is the channel's number, by which it sends and leaves. */
  add(member: Member): number {
    const number = ++this.#lastNumber
    this.#members.set(number, { member, state: 'unasked' })
    if (this.#identified) void this.#identify()
    else if (!this.#socket && !this.#retry) this.#open()
    return number
  }

  remove(number: number) {
    const asked = this.#members.get(number)?.state !== 'unasked'
    this.#members.delete(number)
    if (asked) this.say({ type: 'leave', channel: number })
  }

  say(message: object) {
    if (this.#socket?.readyState === WebSocket.OPEN) this.#socket.send(JSON.stringify(message))
  }

  // ---------------------------------------------------------------- coming and going

  #open() {
    clearTimeout(this.#retry)
    this.#retry = undefined
    const address = new URL(`${this.#connection.settings.backendUrl}/live`, globalThis.location?.href)
    address.protocol = address.protocol.replace('http', 'ws')
    const socket = new WebSocket(address)
    this.#socket = socket
    this.#openedAt = Date.now()
    this.#expectWord()
    socket.onopen = () => void this.#identify()
    socket.onclose = () => this.#lose(socket)
    socket.onmessage = ({ data }) => {
      if (socket !== this.#socket) return
      this.#expectWord()
      for (const message of JSON.parse(data) as Told[]) this.#take(message)
    }
  }

  #expectWord() {
    this.#heardAt = Date.now()
    clearTimeout(this.#silence)
    const { readyState } = this.#socket ?? {}
    const patience = readyState === WebSocket.OPEN ? longestSilence : longestWait
    this.#silence = setTimeout(() => this.#lose(this.#socket), patience)
  }

  /** A dead line can take minutes to say so; it is given up without waiting for that. */
  #lose(socket: WebSocket | null) {
    if (!socket || socket !== this.#socket) return
    this.#socket = null
    socket.close()
    clearTimeout(this.#silence)
    const hasStood = Date.now() - this.#openedAt > longestWait
    if (hasStood) this.#tries = 0
    this.#forgetJoins()
    const wait = hasStood ? spread * Math.random() : this.#nextWait()
    if (this.#members.size) this.#retry = setTimeout(() => this.#open(), wait)
  }

  /** At once, then ever more rarely; by chance, so that a whole restaurant does not come back in one moment. */
  #nextWait() {
    return Math.min(200 * 2 ** this.#tries++, longestWait) * (0.5 + Math.random() / 2)
  }

  /** The network is back, or somebody looks at the page again. */
  #hurry() {
    if (this.#retry) this.#open()
    else if (Date.now() - this.#heardAt > longestSilence / 2) this.#lose(this.#socket)
  }

  // ---------------------------------------------------------------- who is signed in

  /** Says who is signed in if that is news, then joins what waits. */
  async #identify() {
    const socket = this.#socket
    const token = await this.#connection.auth.accessToken()
    if (socket !== this.#socket) return
    const { tableToken } = this.#connection
    if (this.#identified && this.#known.token === token && this.#known.tableToken === tableToken)
      return this.#joinWaiting()
    this.#known = { token, tableToken }
    this.#identified = false
    this.say({ type: 'identify', token, tableToken })
  }

  #welcome(seconds: number | null, rejoin: boolean) {
    if (rejoin) this.#forgetJoins()
    this.#identified = true
    if (seconds) {
      clearTimeout(this.#renewal)
      this.#renewal = setTimeout(() => void this.#identify(), Math.max(seconds - 60, 1) * 1000)
    }
    this.#joinWaiting()
  }

  async #renewSignIn() {
    const socket = this.#socket
    this.#forgetJoins()
    await this.#connection.auth.renew()
    setTimeout(() => socket === this.#socket && void this.#identify(), this.#nextWait())
  }

  // ---------------------------------------------------------------- channels

  #joinWaiting() {
    for (const [channel, known] of this.#members) {
      if (known.state !== 'unasked') continue
      known.state = 'asked'
      this.say({ type: 'join', channel, name: known.member.name, changes: known.member.wishes })
    }
  }

  #forgetJoins() {
    this.#identified = false
    for (const [channel, { state }] of this.#members)
      this.#hand(channel, member => state === 'joined' && member.interrupted(), 'unasked')
  }

  #take(message: Told) {
    switch (message.type) {
      case 'alive':
        return this.say({ type: 'alive' })
      case 'identified':
        return this.#welcome(message.seconds, message.rejoin)
      case 'expired':
        return void this.#renewSignIn()
      case 'change':
        for (const [channel, wish] of message.to)
          this.#hand(channel, member => member.hear({ type: 'change', wish, change: message.change }))
        return
      case 'joined':
        return this.#hand(message.channel, member => member.joined(), 'joined')
      case 'ended':
        return this.#hand(message.channel, member => member.interrupted(message.reason), 'refused')
      case 'refused':
        return console.error(`[live] ${this.#members.get(message.channel)?.member.name}: ${message.reason}`)
      default:
        this.#hand(message.channel, member => member.hear(message))
    }
  }

  /** A listener that fails takes nothing away from the others. */
  #hand(channel: number, tell: (member: Member) => unknown, state?: State) {
    const known = this.#members.get(channel)
    if (!known) return
    if (state) known.state = state
    try {
      tell(known.member)
    } catch (error) {
      console.error(`[live] ${known.member.name}:`, error)
    }
  }
}
