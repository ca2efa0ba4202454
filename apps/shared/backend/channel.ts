/**
 * Live channels: what changes in the database, what other pages say, and who is there.
 *
 *   backendClient.channel('kitchen')
 *     .onChange({ table: 'comandas', filter: `local_id=eq.${id}` }, change => …)
 *     .join(status => status === 'SUBSCRIBED' && readOrders())
 */
import type { Rows } from '../../../domain/rows.ts'
import { type Heard, LiveConnection, type Member } from './live-connection.ts'
import type { Connection } from './request.ts'

type TableName = keyof Rows & string

/**
 * Rows come whole, as far as the page may read them. A row that it may no longer read, such as a set menu that
 * was switched off, is told as deleted, also to those who follow updates only.
 */
export type Change<Row> =
  | { table: string; event: 'INSERT'; new: Row; old: Partial<Row> }
  | { table: string; event: 'UPDATE'; new: Row; old: Partial<Row> }
  | { table: string; event: 'DELETE'; new: Partial<Row>; old: Row }

export interface Wish<Table> {
  table: Table
  /** All events when left out. */
  event?: '*' | Change<unknown>['event']
  /** `local_id=eq.<id>` or `chat_id=in.(<id>,<id>)`; a row that leaves the filter is told as well. */
  filter?: string
}

/** One who is present; people are told apart by `id`. */
export type Person = { id: string } & Record<string, unknown>

/**
 * SUBSCRIBED: joined, for the first time or after an interruption in which changes may have been missed.
 * CLOSED: interrupted; it comes back by itself. ERROR: refused, for the reason given.
 */
type ChannelStatus = 'SUBSCRIBED' | 'CLOSED' | 'ERROR'

/** What is said during an interruption is still worth hearing for this long. */
const keptFor = 10_000

export class Channel implements Member {
  readonly name: string
  readonly wishes: Wish<TableName>[] = []
  #connection: LiveConnection
  #number: number | null = null
  #joined = false
  #changeListeners: ((change: never) => void)[] = []
  #messageListeners: { event: string; listen: (payload: never) => void }[] = []
  #peopleListeners: ((people: Person[]) => void)[] = []
  #tellStatus: (status: ChannelStatus, reason?: string) => void = () => {}
  #unsent: { event: string; payload: unknown; at: number }[] = []
  #person: Person | null = null

  constructor(connection: LiveConnection, name: string) {
    this.#connection = connection
    this.name = name
  }

  onChange<Table extends TableName>(wish: Wish<Table>, listen: (change: Change<Rows[Table]>) => void): this {
    this.wishes.push(wish)
    this.#changeListeners.push(listen)
    return this
  }

  /** Hears what other pages send; a page does not hear itself. */
  onBroadcast<Payload = Record<string, unknown>>(event: string, listen: (payload: Payload) => void): this {
    this.#messageListeners.push({ event, listen })
    return this
  }

  /** Hears everybody who is present, at first and whenever somebody comes, goes or changes. */
  onPresence(listen: (people: Person[]) => void): this {
    this.#peopleListeners.push(listen)
    return this
  }

  join(tellStatus: (status: ChannelStatus, reason?: string) => void = () => {}): this {
    this.#tellStatus = tellStatus
    this.#number ??= this.#connection.add(this)
    return this
  }

  send(event: string, payload: unknown = {}) {
    if (this.#joined) this.#connection.say({ type: 'send', channel: this.#number, event, payload })
    else this.#unsent.push({ event, payload, at: Date.now() })
  }

  /** Shows this page's person to the others, until the channel is left or the page is gone. */
  track(person: Person) {
    this.#person = person
    if (this.#joined) this.#connection.say({ type: 'track', channel: this.#number, person })
  }

  leave() {
    if (this.#number) this.#connection.remove(this.#number)
    this.#number = null
    this.#joined = false
    this.#person = null
  }

  joined() {
    this.#joined = true
    if (this.#person) this.track(this.#person)
    for (const { event, payload, at } of this.#unsent.splice(0))
      if (Date.now() - at < keptFor) this.send(event, payload)
    this.#tellStatus('SUBSCRIBED')
  }

  interrupted(refusal?: string) {
    this.#joined = false
    if (refusal) console.error(`[live] ${this.name}: ${refusal}`)
    this.#tellStatus(refusal ? 'ERROR' : 'CLOSED', refusal)
  }

  hear(message: Heard) {
    if (message.type === 'change') {
      this.#changeListeners[message.wish](message.change as never)
    } else if (message.type === 'people') {
      for (const listen of this.#peopleListeners) listen(message.people as Person[])
    } else {
      for (const { event, listen } of this.#messageListeners)
        if (event === message.event) listen(message.payload as never)
    }
  }
}

export function openChannels(connection: Connection) {
  const live = new LiveConnection(connection)
  return { channel: (name: string) => new Channel(live, name) }
}
