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
import { type Answer, table } from './rows.ts'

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

/** As it is told: of a long row only the short columns, and the page reads the rest. */
type Told = Change<Row> & { isShort?: true }
type Row = Record<string, unknown>

/** Answers the row as it stands now, if it is still there. */
type ReadRow = (table: TableName, id: unknown) => Promise<Answer<Row[]>>

export class Channel implements Member {
  readonly name: string
  readonly wishes: Wish<TableName>[] = []
  #connection: LiveConnection
  #readRow: ReadRow
  #number: number | null = null
  #joined = false
  #changeListeners: ((change: Told) => void)[] = []
  #messageListeners: { event: string; listen: (payload: never) => void }[] = []
  #peopleListeners: ((people: Person[]) => void)[] = []
  #tellStatus: (status: ChannelStatus, reason?: string) => void = () => {}
  #unsent: { event: string; payload: unknown; at: number }[] = []
  #person: Person | null = null
  /** By the ids of rows that are being read: what happens to one is told in its order. */
  #reading = new Map<unknown, Promise<unknown>>()

  constructor(connection: LiveConnection, readRow: ReadRow, name: string) {
    this.#connection = connection
    this.#readRow = readRow
    this.name = name
  }

  onChange<Table extends TableName>(wish: Wish<Table>, listen: (change: Change<Rows[Table]>) => void): this {
    this.wishes.push(wish)
    this.#changeListeners.push(listen as never)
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
      this.#hearChange(message.wish, message.change as Told)
    } else if (message.type === 'people') {
      for (const listen of this.#peopleListeners) listen(message.people as Person[])
    } else {
      for (const { event, listen } of this.#messageListeners)
        if (event === message.event) listen(message.payload as never)
    }
  }

  #hearChange(wish: number, change: Told) {
    const isWhole = !change.isShort || change.event === 'DELETE'
    const { id } = change.event === 'DELETE' ? change.old : change.new
    const earlier = this.#reading.get(id)
    if (isWhole && !earlier) return this.#changeListeners[wish](change)
    const told = Promise.resolve(earlier)
      .then(() => (isWhole ? change : this.#complete(wish, change)))
      .then(whole => whole && this.#number !== null && this.#changeListeners[wish](whole))
      .catch(error => console.error(`[live] ${this.name}:`, error))
      .finally(() => this.#reading.get(id) === told && this.#reading.delete(id))
    this.#reading.set(id, told)
  }

  /** Null for a row that is gone: that is told next. */
  async #complete(wish: number, change: Told): Promise<Told | null> {
    const { data, error } = await this.#readRow(this.wishes[wish].table, change.new.id)
    // as after an interruption, pages read what they have missed
    if (error && this.#joined) this.#tellStatus('SUBSCRIBED')
    const [row] = data ?? []
    if (!row) return null
    const old = change.event === 'UPDATE' ? { ...row, ...change.old } : change.old
    return { ...change, new: row, old } as Told
  }
}

export function openChannels(connection: Connection) {
  const live = new LiveConnection(connection)
  const readRow: ReadRow = async (name, id) =>
    table(connection, name as 'comandas')
      .select()
      .eq('id', id as string) as PromiseLike<Answer<unknown[]>> as PromiseLike<Answer<Row[]>>
  return { channel: (name: string) => new Channel(live, readRow, name) }
}
