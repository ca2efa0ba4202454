/** The options of a group when two people have changed them at once. */
import type { ModifierOption } from './order-line.ts'

/**
 * `before` is what somebody began with and `mine` what it became; `stored` is what stands there by now. What I left alone
 * is as the other has it, and what the other has added is there too. Options are told apart by their names.
 */
export function optionsAfterBoth(before: ModifierOption[], mine: ModifierOption[], stored: ModifierOption[]) {
  const named = (options: ModifierOption[], name: string) => options.find(({ nombre }) => nombre === name)
  const kept = mine.flatMap(option => {
    const first = named(before, option.nombre)
    const isMine = !first || Number(first.precio ?? 0) !== Number(option.precio ?? 0)
    return isMine ? option : (named(stored, option.nombre) ?? [])
  })
  const added = stored.filter(({ nombre }) => !named(before, nombre) && !named(mine, nombre))
  return [...kept, ...added]
}
