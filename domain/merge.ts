/** Two people changed the same thing at once, such as one set menu: what each of them changed counts. */

interface Row {
  id: string
}

const same = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
const isRows = (value: unknown): value is Row[] => Array.isArray(value) && value.every(one => one?.id)

/**
 * `before` is what both had in front of them. Rows of a list are known by their `id`; other lists are changed as a whole.
 * Where both changed the very same value, `clash` hears of it and `mine` counts.
 */
export function merge<Thing>(before: Thing, mine: Thing, theirs: Thing, clash: () => void): Thing {
  if (same(mine, theirs) || same(mine, before)) return theirs
  if (same(theirs, before)) return mine
  const all: unknown[] = [before, mine, theirs]
  if (all.every(isRows)) return mergeRows(all[0], all[1], all[2], clash) as Thing
  if (all.every(isObject)) {
    const [first, own, other] = all
    const merged = Object.keys(own).map(key => [key, merge(first[key], own[key], other[key], clash)])
    return Object.fromEntries(merged)
  }
  clash()
  return mine
}

function mergeRows(before: Row[], mine: Row[], theirs: Row[], clash: () => void) {
  const rowWith = (rows: Row[], id: string) => rows.find(row => row.id === id)
  return mergeOrder(before, mine, theirs, clash).flatMap(
    id => merge(rowWith(before, id), rowWith(mine, id), rowWith(theirs, id), clash) ?? [],
  )
}

/** The ids of all rows, as whoever moved them has them; what only the other one has follows the same row as there. */
function mergeOrder(before: Row[], mine: Row[], theirs: Row[], clash: () => void) {
  const [first, own, other] = [before, mine, theirs].map(rows => rows.map(({ id }) => id))
  const shared = (ids: string[]) => ids.filter(id => [first, own, other].every(all => all.includes(id)))
  const [wasMoved, wasMovedToo] = [own, other].map(ids => !same(shared(ids), shared(first)))
  if (wasMoved && wasMovedToo && !same(shared(own), shared(other))) clash()
  const [lead, rest] = wasMoved ? [own, other] : [other, own]
  const order = [...lead]
  rest.forEach((id, place) => {
    if (!order.includes(id)) order.splice(order.indexOf(rest[place - 1]) + 1, 0, id)
  })
  return order
}
