/**
 * Somebody who sees the whole evening and remembers it: who sits where, who has ordered what, and what has become of it. He
 * knows nothing of how the service stores that.
 */

/** Unsent: a guest has it in the cart. Unchosen: a dessert for later. */
export type Place = 'unsent' | 'unchosen' | 'en_espera' | 'en_cocina' | 'en_pase' | 'servido'

export interface Portion {
  dish: string
  course: number
  /** The guests for whom it is, by their name. */
  whose: string
  /** Of several phones the one that chose it. */
  phone?: string
  /** The order that took it to the kitchen, once the service has told its name. */
  order?: string
  at: Place
  /** Given back: its money was, and the food goes on. */
  bill: 'owed' | 'paid' | 'given back'
}

/** People who came together and have one bill. */
export interface Party {
  name: string
  /** Where they sit, or sat last. */
  table: string
  isGone: boolean
  phones: string[]
}

export interface Witness {
  /** How many parties have come so far. */
  came: number
  parties: Party[]
  portions: Portion[]
  /** Whose seatings these are in the service's books. */
  seatings: Record<string, string>
}

export const newWitness = (): Witness => ({ came: 0, parties: [], portions: [], seatings: {} })

/** What was seen of a moment. Nothing, when it was refused. */
export type Sight = (witness: Witness) => void

// ---------------------------------------------------------------- people

export const partyAt = ({ parties }: Witness, table: string | null) =>
  parties.find(party => party.table === table && !party.isGone)

/** Whose a seating is, which may have been opened a moment ago. */
export const partyOf = (witness: Witness, seating: string | null, table: string) =>
  seating === null ? undefined : (witness.seatings[seating] ?? partyAt(witness, table)?.name ?? 'nobody')

export const owedBy = ({ portions }: Witness, party: string) =>
  portions.filter(({ whose, at, bill }) => whose === party && at !== 'unsent' && bill === 'owed')

/** They have become one party, with one bill. */
export function join(witness: Witness, party: string, others: string) {
  const [joining, there] = [party, others].map(
    name => witness.parties.find(one => one.name === name) as Party,
  )
  there.phones.push(...joining.phones)
  witness.parties.splice(witness.parties.indexOf(joining), 1)
  for (const portion of witness.portions) if (portion.whose === party) portion.whose = others
  for (const [seating, whose] of Object.entries(witness.seatings))
    if (whose === party) witness.seatings[seating] = others
}

// ---------------------------------------------------------------- food

/** So many portions of a dish, in an order of which the name is known or not, go from one place to another. */
export function move(
  { portions }: Witness,
  { order, dish, units, from, to }: { order: string; dish: string; units: number; from: Place; to: Place },
) {
  portions
    .filter(portion => portion.order === order && portion.dish === dish && portion.at === from)
    .slice(0, units)
    .forEach(portion => {
      portion.at = to
    })
}

/** They are neither cooked nor charged. */
export function forget(witness: Witness, isMeant: (portion: Portion) => boolean) {
  witness.portions = witness.portions.filter(portion => !isMeant(portion))
}
