/** The options of a group as they are stored, also when two people have changed them at once. */
import type { ModifierOption } from './order-line.ts'

/**
 * Kitchens read an option without its group. In one that only says what is left out, "Cebolla" would be more onion: there it is
 * called "Sin cebolla".
 */
export const namedForKitchen = (group: string, options: ModifierOption[]) =>
  options.map(option => {
    const nombre = option.nombre.trim()
    const isClear = !/^sin(\s+ingredientes)?$/i.test(group.trim()) || saysHow.test(nombre)
    return { ...option, nombre: isClear ? nombre : `Sin ${asInSentence(nombre)}` }
  })

const saysHow = /^(sin|con|no|nada|ninguno|ninguna)(\s|$)/i

/** "BBQ" stays as it is. */
const asInSentence = (name: string) =>
  /^\p{Lu}{2}/u.test(name) ? name : name.charAt(0).toLowerCase() + name.slice(1)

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
