/**
 * A cache of what a page works out of its state, kept for as long as that is the same:
 *
 *   const dishesByCategory = derived(() => [page.dishes], dishes => groupBy(dishes, dish => dish.categoria_id))
 */
export function derived<Sources extends unknown[], Result>(
  read: () => [...Sources],
  workOut: (...sources: NoInfer<Sources>) => Result,
) {
  let last: { sources: Sources; result: Result } | undefined
  return () => {
    const sources = read()
    if (!last || sources.some((source, place) => source !== last?.sources[place]))
      last = { sources, result: workOut(...sources) }
    return last.result
  }
}
