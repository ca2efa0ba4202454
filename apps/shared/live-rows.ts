/**
 * Rows that every device of a restaurant changes all evening, its orders and tables, as they stand now. They come from
 * reads, from the change feed and from this page's own steps, in any order: the newest version stands.
 *
 *   export const orders = liveRows('comandas', { restaurant, read, isFollowed: order => !isClosed(order), inOrder, changed: redraw })
 *   orders.refresh()                    at the start, after an interruption, and now and then: repairs what was missed
 *   channel.onChange({ table: 'comandas', event: '*', filter }, orders.hear)
 *   orders.onNews((before, now) => …)   what others did to a row
 *   orders.all(), orders.get(id)        rows and list are replaced by a change, never changed in place
 *   await tables.change(id, () => ({ pax: 3 }))    shows at once, and goes back if it is refused
 *   await orders.show(ids, step, send)             the same for what a function stores: see take-step.ts
 */
import type { Changes, Rows } from '../../domain/rows.ts'
import { changeRow, type Versioned } from './backend/change-row.ts'
import type { Change } from './backend/channel.ts'
import { backendClient } from './backend/index.ts'
import type { BackendError } from './backend/request.ts'
import type { Answer } from './backend/rows.ts'
import { newsOf } from './news.ts'
import { oneAtATime } from './one-at-a-time.ts'

interface LiveRow {
  id: string
  version: number
}

interface Options<Row> {
  /** Whose rows they are. */
  restaurant: () => string
  /** Reads all rows that the page follows, with as many columns as it needs. */
  read: () => PromiseLike<Answer<Row[]>>
  /** Whether a row belongs to them; one that does not any more leaves the list. */
  isFollowed?: (row: Row) => boolean
  /** The order in which they stand. */
  inOrder: (one: Row, other: Row) => number
  /** What the database works out from the rest of a row: with it a step shows all that it changes. */
  workedOut?: (row: Row) => Partial<Row>
  /** The list is another one now. Told once for all that comes together. */
  changed: () => void
}

/** Without `before` the row is new here, without `now` it was deleted. */
type Listener<Row> = (before: Row | undefined, now: Row | undefined) => void

/** Rows that have left the list are remembered for a while: a late answer cannot bring them back. */
const keptLeft = 50

/** More changed rows than these come sooner with the whole list. */
const mostSingle = 50

interface Sending<Row> {
  /** Sends the change again until there is a network. It has to have nothing to do where it has been done. */
  patient?: boolean
  /** After a lost answer: tells a row that holds this very change from one on which somebody else has done the same. */
  isStored?: (row: Row) => boolean
}

/** Milliseconds after which a change is sent again while there is no network. */
const patience = 2000

/** What has become of a step: of each row the columns that it has changed, at least. */
interface Outcome<Row> {
  done: boolean
  error: BackendError | null
  rows?: (Partial<Row> & LiveRow)[]
}

export function liveRows<Name extends Versioned, Row extends LiveRow>(
  table: Name,
  { restaurant, read, isFollowed = () => true, inOrder, workedOut = () => ({}), changed }: Options<Row>,
) {
  type Changed = (row: Row) => Changes[Name] | null
  type Step = (row: Row) => Partial<Row> | null
  type Sent = Outcome<Row>

  /**
   * As they are stored, each with the moment at which it was last heard of. Of a later version than the row's own some columns
   * may be `known` already.
   */
  const stored = new Map<string, { row: Row; heard: number; known?: number; deleted?: boolean }>()
  /** Steps of this page that are still to be stored. They stand on top of what is. */
  const steps = new Map<string, { step: Step; written: Promise<unknown> }[]>()
  /** What a step is being written on. A newer row may hold the step already: it shows once there is an answer. */
  const writtenOn = new Map<string, Row>()
  let moment = 0
  let list: Row[] | undefined

  // ---------------------------------------------------------------- as they stand on this page

  function ground(id: string) {
    const last = stored.get(id)
    return last && !last.deleted ? (writtenOn.get(id) ?? last.row) : undefined
  }

  function get(id: string | null): Row | undefined {
    const row = id ? ground(id) : undefined
    return row && (steps.get(row.id) ?? []).reduce((now, { step }) => after(step, now), row)
  }

  function after(step: Step, row: Row): Row {
    const changes = step(row)
    if (!changes) return row
    const now = { ...row, ...changes }
    return { ...now, ...workedOut(now) }
  }

  const followed = () => [...stored.keys()].flatMap(id => get(id) ?? []).filter(isFollowed)

  function all() {
    list ??= followed().sort(inOrder)
    return list
  }

  // ---------------------------------------------------------------- what happens to them

  const listeners: Listener<Row>[] = []
  const news: Parameters<Listener<Row>>[] = []
  let spreading = false

  /** After all that has come together: a table changes with its orders. */
  function spread() {
    list = undefined
    if (spreading) return
    spreading = true
    queueMicrotask(() => {
      spreading = false
      changed()
      for (const [before, now] of news.splice(0)) for (const listen of listeners) listen(before, now)
    })
  }

  /** Takes over what is known of a row by now. What the page did not show before is news. */
  function learn(id: string, take: () => void, earlier?: Row) {
    const last = ground(id)
    const before = get(id) ?? earlier
    take()
    if (ground(id) === last) return
    news.push([before, get(id)])
    spread()
  }

  function store(row: Row) {
    const last = stored.get(row.id)
    const isNewer = !last || (last.row.version < row.version && (last.known ?? 0) <= row.version)
    stored.set(row.id, { ...(isNewer ? { row } : last), heard: ++moment })
  }

  /** `earlier` is how a row stood that is new here. */
  const keep = (row: Row, earlier?: Row) => learn(row.id, () => store(row), earlier)

  const drop = (row: Row) => learn(row.id, () => stored.set(row.id, { row, heard: ++moment, deleted: true }))

  function hear({ event, new: now, old }: Change<Rows[Name]>) {
    if (event === 'DELETE') drop(old as unknown as Row)
    else keep(now as unknown as Row, event === 'UPDATE' ? (old as unknown as Row) : undefined)
  }

  // ---------------------------------------------------------------- reading

  /** The restaurant whose rows have all been read, and what stands for them when news are asked for. */
  let known: { restaurant: string; mark?: string } | undefined
  /** Changed rows that the page has still to read, with their versions; null for those that are gone. */
  const unread = new Map<string, number | null>()

  /** Brings the rows up to date: whatever was missed is there after it. Answers why it could not. */
  const refresh = oneAtATime(async () => {
    const here = restaurant()
    const error = known?.restaurant === here ? await readNews(known) : await readAll({ restaurant: here })
    if (error) return error
    // time alone may take a row out of the list, and a device's clock that is put right brings it back
    if (list && !(list.every(isFollowed) && list.length === followed().length)) spread()
    const left = [...stored.values()].filter(({ row, deleted }) => deleted || !isFollowed(row))
    for (const { row } of left.sort((a, b) => a.heard - b.heard).slice(0, -keptLeft)) stored.delete(row.id)
    return null
  })

  /** Reads what has changed since, but for what the feed has told already. */
  async function readNews({ restaurant, mark }: NonNullable<typeof known>) {
    const news = await newsOf(restaurant, mark)
    if (news.error) return news.error
    if (!mark || !news.rows) return readAll({ restaurant, mark: news.mark })
    known = { restaurant, mark: news.mark }
    for (const [id, version] of Object.entries(news.rows[table] ?? {})) unread.set(id, version)
    for (const [id, version] of unread) if (isThere(id, version)) unread.delete(id)
    if (unread.size > mostSingle) return readAll(known)
    if (!unread.size) return null
    const ids = [...unread.keys()]
    const error = await lookFor(ids)
    if (!error) for (const id of ids) unread.delete(id)
    return error
  }

  function isThere(id: string, version: number | null) {
    const last = stored.get(id)
    return version === null ? !last || last.deleted : last !== undefined && last.row.version >= version
  }

  /** Reads all rows again, and asks what has become of those that are not among them. */
  async function readAll(reading: NonNullable<typeof known>) {
    const asked = moment
    const { data, error } = await read()
    if (!data) return error
    const missing = missingFrom(data, asked)
    for (const row of data) keep(row)
    // without an answer they stay, and the next read looks again: no change may get lost
    const failure = missing.length ? await lookFor(missing) : null
    known = failure ? undefined : reading
    if (!failure) unread.clear()
    return null
  }

  /** Followed rows that an answer does not hold, and of which nothing was heard since it was asked for. */
  function missingFrom(answer: Row[], asked: number) {
    const ids = new Set(answer.map(({ id }) => id))
    return [...stored.values()].flatMap(({ row, heard, deleted }) =>
      deleted || ids.has(row.id) || heard > asked || !isFollowed(row) ? [] : row.id,
    )
  }

  async function lookFor(ids: string[]) {
    const { data, error } = await backendClient
      .from(table as 'comandas')
      .select()
      .in('id', ids)
    if (!data) return error
    for (const row of data as unknown as Row[]) keep(row)
    for (const id of ids) {
      const last = stored.get(id)
      if (last && !last.deleted && !data.some(row => row.id === id)) drop(last.row)
    }
    return null
  }

  // ---------------------------------------------------------------- this page's own steps

  /**
   * Shows a step on these rows at once. `send` stores it when the ones before it are stored, and answers whether it had something
   * to do, with what it has changed. What is refused stands as it is stored.
   */
  async function show(ids: string[], step: Step, send: () => Promise<Sent>) {
    const before = ids.flatMap(id => steps.get(id)?.at(-1)?.written ?? [])
    const write = async () => {
      // news of the step itself may come before its answer
      for (const id of ids) hold(id)
      return send()
    }
    const own = { step, written: Promise.all(before).then(write) }
    for (const id of ids) steps.set(id, [...(steps.get(id) ?? []), own])
    spread()

    const { done, error, rows = [] } = await own.written
    for (const id of ids) {
      const takeOff = () => {
        const others = (steps.get(id) ?? []).filter(one => one !== own)
        if (others.length) steps.set(id, others)
        else steps.delete(id)
      }
      // going back is no news either
      if (error) takeOff()
      learn(id, () => {
        writtenOn.delete(id)
        const changed = rows.find(row => row.id === id)
        if (changed) complete(changed)
        takeOff()
      })
    }
    spread()
    return { done: done && !error, error }
  }

  function hold(id: string) {
    const row = stored.get(id)?.row
    if (row) writtenOn.set(id, row)
  }

  /** Some columns of a row. Where it has been changed otherwise as well, it is still to be read. */
  function complete(changed: Partial<Row> & LiveRow) {
    const last = stored.get(changed.id)
    if (!last || last.row.version >= changed.version) return
    const isAll = last.row.version === changed.version - 1
    const row = { ...last.row, ...changed, version: isAll ? changed.version : last.row.version }
    stored.set(changed.id, { ...last, row, known: changed.version, heard: ++moment })
  }

  /** A change of one row, written on the row as it stands by then. */
  function change(id: string, step: Changed, { patient = false, isStored = () => true }: Sending<Row> = {}) {
    /** It may have been stored, but no answer came. */
    let inDoubt = false
    const write = async (): Promise<Sent> => {
      let done = false
      const { data, error } = await changeRow(table, id, row => {
        learn(id, () => {
          writtenOn.delete(id)
          store(row as unknown as Row)
        })
        hold(id)
        const changes = step(row as unknown as Row)
        done = changes !== null || (inDoubt && isStored(row as unknown as Row))
        return changes
      })
      if (!patient || error?.code !== 'network')
        return { done, error, rows: data ? [data as unknown as Row] : [] }
      inDoubt = done
      await new Promise(resolve => setTimeout(resolve, patience))
      return write()
    }
    return show([id], step as Step, write)
  }

  return {
    all,
    /** Also a row that has left the list lately. */
    get,
    refresh,
    hear,
    /** Takes over a row that this page has just stored otherwise. */
    take: (row: Row) => keep(row),
    change,
    show,
    onNews: (listen: Listener<Row>) => void listeners.push(listen),
  }
}
