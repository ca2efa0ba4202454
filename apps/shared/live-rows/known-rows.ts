/** Rows as a page knows them: as they are stored, and on top of that its own steps that are still to be stored. */

export interface LiveRow {
  id: string
  version: number
}

export interface Shown<Row> {
  /** Whether a row belongs to the list; one that does not any more leaves it. */
  isFollowed?: (row: Row) => boolean
  /** The order in which they stand. */
  inOrder: (one: Row, other: Row) => number
  /** What the database works out from the rest of a row: with it a step shows all that it changes. */
  workedOut?: (row: Row, before: Row) => Partial<Row>
  /** The list is another one now. Told once for all that comes together. */
  changed: () => void
}

interface Stored<Row> {
  row: Row
  /** The moment at which it was last heard of. */
  heard: number
  /** The later version of which some columns are in the row already. */
  known?: number
  deleted?: boolean
}

export interface OwnStep<Row> {
  step: (row: Row) => Partial<Row> | null
  written: Promise<unknown>
}

/** Without `before` the row is new here, without `now` it was deleted. */
type Listener<Row> = (before: Row | undefined, now: Row | undefined) => void

export type KnownRows<Row extends LiveRow> = ReturnType<typeof knownRows<Row>>

/** Rows that have left the list are remembered for a while: a late answer cannot bring them back. */
const keptLeft = 50

let moment = 0
/** Counts on with all that is heard. */
export const lastMoment = () => moment
export const nextMoment = () => ++moment

export function knownRows<Row extends LiveRow>({
  isFollowed = () => true,
  inOrder,
  workedOut = () => ({}),
  changed,
}: Shown<Row>) {
  const stored = new Map<string, Stored<Row>>()
  const steps = new Map<string, OwnStep<Row>[]>()
  /** What a step is being written on. A newer row may hold the step already: it shows once there is an answer. */
  const writtenOn = new Map<string, Row>()
  const { tell, onNews } = teller<Row>(changed)
  let list: Row[] | undefined

  function ground(id: string) {
    const last = stored.get(id)
    return last && !last.deleted ? (writtenOn.get(id) ?? last.row) : undefined
  }

  function get(id: string | null): Row | undefined {
    const row = id ? ground(id) : undefined
    return row && (steps.get(row.id) ?? []).reduce(after, row)
  }

  function after(row: Row, { step }: OwnStep<Row>): Row {
    const changes = step(row)
    if (!changes) return row
    const now = { ...row, ...changes }
    return { ...now, ...workedOut(now, row) }
  }

  const followed = () => [...stored.keys()].flatMap(id => get(id) ?? []).filter(isFollowed)

  function all() {
    list ??= followed().sort(inOrder)
    return list
  }

  function spread(...news: Parameters<Listener<Row>>[]) {
    list = undefined
    tell(news)
  }

  /** Takes over what is known of a row by now. What the page did not show before is news. */
  function learn(id: string, take: () => void, earlier?: Row) {
    const last = ground(id)
    const before = get(id) ?? earlier
    take()
    if (ground(id) !== last) spread([before, get(id)])
  }

  function store(row: Row) {
    const last = stored.get(row.id)
    const isNewer = !last || (last.row.version < row.version && (last.known ?? 0) <= row.version)
    stored.set(row.id, { ...(isNewer ? { row } : last), heard: nextMoment() })
  }

  return {
    stored,
    steps,
    writtenOn,
    isFollowed,
    all,
    get,
    spread,
    learn,
    store,
    /** `earlier` is how a row stood that is new here. */
    keep: (row: Row, earlier?: Row) => learn(row.id, () => store(row), earlier),
    drop: (row: Row) => learn(row.id, () => stored.set(row.id, { row, heard: nextMoment(), deleted: true })),
    /** Time alone may take a row out of the list, and a device's clock that is put right brings it back. */
    tidy() {
      if (list && !(list.every(isFollowed) && list.length === followed().length)) spread()
      const left = [...stored.values()].filter(({ row, deleted }) => deleted || !isFollowed(row))
      for (const { row } of left.sort((a, b) => a.heard - b.heard).slice(0, -keptLeft)) stored.delete(row.id)
    },
    onNews,
  }
}

/** Tells news after all that has come together: a table changes with its orders. */
function teller<Row>(changed: () => void) {
  const listeners: Listener<Row>[] = []
  const untold: Parameters<Listener<Row>>[] = []
  let isTelling = false
  return {
    tell(news: typeof untold) {
      untold.push(...news)
      if (isTelling) return
      isTelling = true
      queueMicrotask(() => {
        isTelling = false
        changed()
        for (const [before, now] of untold.splice(0)) for (const listen of listeners) listen(before, now)
      })
    },
    onNews: (listen: Listener<Row>) => void listeners.push(listen),
  }
}
