/** Things by what they have in common, in the order in which they stand. What has nothing (null) is left out. */
export function groupBy<Thing, Key>(things: Iterable<Thing>, keyOf: (thing: Thing) => Key) {
  const groups = new Map<NonNullable<Key>, Thing[]>()
  for (const thing of things) {
    const key = keyOf(thing)
    if (key === null || key === undefined) continue
    const group = groups.get(key)
    if (group) group.push(thing)
    else groups.set(key, [thing])
  }
  return groups
}
