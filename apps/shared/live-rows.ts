/**
 * Rows that every device of a restaurant changes all evening, its orders and tables, as they stand now. They come from
 * reads, from the change feed and from this page's own steps, in any order: the newest version stands.
 *
 *   export const orders = liveRows('comandas', { read, isFollowed: order => !isClosed(order), inOrder, changed: redraw })
 *   orders.refresh()                    at the start, after an interruption, and now and then: repairs what was missed
 *   channel.onChange({ table: 'comandas', event: '*', filter }, orders.hear)
 *   orders.all(), orders.get(id)        rows and list are replaced by a change, never changed in place
 *   await orders.change(id, order => serveDish(order, seen))    shows at once, and goes back if it is refused
 */
import type { Changes, Rows } from '../../domain/rows.ts'
import { changeRow, type Versioned } from './backend/change-row.ts'
import type { Change } from './backend/channel.ts'
import { backendClient } from './backend/index.ts'
import type { Answer } from './backend/rows.ts'
import { oneAtATime } from './one-at-a-time.ts'

interface LiveRow {
  id: string
  version: number
}

interface Options<Row> {
  /** Reads all rows that the page follows, with as many columns as it needs. */
  read: () => PromiseLike<Answer<Row[]>>
  /** Whether a row belongs to them; one that does not any more leaves the list. */
  isFollowed: (row: Row) => boolean
  /** The list is another one now. */
  changed: () => void
  /** The order in which they stand. */
  inOrder: (one: Row, other: Row) => number
  /** What happened to one row, whoever did it. Without `before` it is new here, without `now` it was deleted. */
  tell?: (before: Row | undefined, now: Row | undefined) => void
}

/** Rows that have left the list are remembered for a while: a late answer cannot bring them back. */
const keptLeft = 50

/** Milliseconds after which a step is sent again while there is no network. */
const patience = 2000

export function liveRows<Name extends Versioned, Row extends LiveRow>(
  table: Name,
  { read, isFollowed, changed, inOrder, tell = () => {} }: Options<Row>,
) {
  type Step = (row: Row) => Changes[Name] | null

  /** As they are stored, each with the moment at which it was last heard of. */
  const stored = new Map<string, { row: Row; heard: number }>()
  /** Steps of this page that are still to be stored. They stand on top of what is. */
  const steps = new Map<string, { step: Step; written: Promise<unknown> }[]>()
  let moment = 0
  let list: Row[] | undefined

  function withSteps(row: Row): Row {
    let now = row
    for (const { step } of steps.get(row.id) ?? []) now = { ...now, ...step(now) }
    return now
  }

  function show() {
    list = undefined
    changed()
  }

  /** `before` is how the row stood on this page, or elsewhere when it is new here. */
  function keep(row: Row, before = get(row.id)) {
    const last = stored.get(row.id)?.row
    const isNews = !last || last.version < row.version
    stored.set(row.id, { row: isNews ? row : last, heard: ++moment })
    if (isNews) tell(before, withSteps(row))
  }

  function get(id: string | null) {
    const found = id && stored.get(id)
    return found ? withSteps(found.row) : undefined
  }

  function drop(id: string) {
    const last = get(id)
    stored.delete(id)
    if (last) tell(last, undefined)
  }

  /** Followed rows that an answer does not hold, and of which nothing was heard since it was asked for. */
  const missingFrom = (answer: Row[], asked: number) => {
    const ids = new Set(answer.map(({ id }) => id))
    return [...stored.values()].flatMap(({ row, heard }) =>
      ids.has(row.id) || heard > asked || !isFollowed(row) ? [] : row.id,
    )
  }

  /** Reads all rows again, and asks what has become of those that are not among them. */
  const refresh = oneAtATime(async () => {
    const asked = moment
    const { data } = await read()
    if (!data) return
    const missing = missingFrom(data, asked)
    for (const row of data) keep(row)
    if (missing.length) await lookFor(missing)
    const left = [...stored.values()].filter(({ row }) => !isFollowed(row)).sort((a, b) => a.heard - b.heard)
    for (const { row } of left.slice(0, -keptLeft)) stored.delete(row.id)
    show()
  })

  /** Without an answer they stay, and the next read looks again: no change may get lost. */
  async function lookFor(ids: string[]) {
    const { data } = await backendClient
      .from(table as 'comandas')
      .select()
      .in('id', ids)
    if (!data) return
    for (const row of data as unknown as Row[]) keep(row)
    for (const id of ids) if (!data.some(row => row.id === id)) drop(id)
  }

  /**
   * A step of this page: it stands at once and is stored after the ones before it. `step` is applied to the row as it
   * stands by then; `done` says whether it still had something to do there. What is refused stands as it is stored.
   * `patient` sends it again until there is a network.
   */
  async function change(id: string, step: Step, { patient = false } = {}) {
    const earlier = steps.get(id) ?? []
    let done = false
    const write = async (): Promise<Answer<Rows[Name]>> => {
      const answer = await changeRow(table, id, row => {
        const changes = step(row as unknown as Row)
        done = changes !== null
        return changes
      })
      if (!patient || answer.error?.code !== 'network') return answer
      await new Promise(resolve => setTimeout(resolve, patience))
      return write()
    }
    const own = { step, written: Promise.resolve(earlier.at(-1)?.written).then(write) }
    steps.set(id, [...earlier, own])
    show()

    const { data, error } = await own.written
    const shown = get(id)
    const others = (steps.get(id) ?? []).filter(one => one !== own)
    if (others.length) steps.set(id, others)
    else steps.delete(id)
    // what the page has shown already is no news
    if (data) keep(data as unknown as Row, shown)
    show()
    return { done: done && !error, error }
  }

  return {
    all() {
      list ??= [...stored.values()]
        .map(({ row }) => withSteps(row))
        .filter(isFollowed)
        .sort(inOrder)
      return list
    },
    get,
    refresh,
    change,
    /** Takes over a row that this page has just stored otherwise. */
    take(row: Row) {
      keep(row)
      show()
    },
    hear({ event, new: now, old }: Change<Rows[Name]>) {
      const row = now as unknown as Row
      if (event === 'DELETE') drop((old as unknown as Row).id)
      else keep(row, get(row.id) ?? (event === 'UPDATE' ? (old as unknown as Row) : undefined))
      show()
    },
  }
}
