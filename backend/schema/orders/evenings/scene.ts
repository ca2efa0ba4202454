/** What somebody has before them who is about to do something. */
import type { dice } from '../../../../tests/support/dice.ts'
import type { House, Shown } from './house.ts'
import type { Sight, Witness } from './witness.ts'

export interface Scene extends ReturnType<typeof dice> {
  house: House
  /** As the screens show it, which may be a moment old. */
  shown: Shown
  /** What is really there: who sits where. */
  witness: Readonly<Witness>
  /** For the log. */
  tell: (words: string) => void
}

/** Something that happens: answers what was seen of it, and nothing where it was refused or there was nothing to do. */
export type Moment = (scene: Scene) => Promise<Sight | undefined>

/** The party that sits at a table, with the table as the screens show it. */
export function someParty({ witness, shown, one, tell }: Scene) {
  const seated = witness.parties.filter(({ isGone }) => !isGone)
  const party = seated.length ? one(seated) : undefined
  const table = shown.tables.find(({ id }) => id === party?.table)
  if (party && table) tell(`${party.name} at ${table.numero_mesa}`)
  return party && table && { party, table }
}
