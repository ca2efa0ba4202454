/** The places that the dragged ones held before, among all others, are theirs in the new order. */
export function reordered(all: string[], dragged: string[]) {
  const moved = new Set(dragged)
  const next = dragged.values()
  return all.map(id => (moved.has(id) ? (next.next().value as string) : id))
}
