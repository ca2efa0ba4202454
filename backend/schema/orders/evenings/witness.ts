/**
 * Somebody who sees the whole evening and remembers it: who sits where, who has ordered what, and what has become of it. He
 * knows nothing of how the service stores that.
 */
import { roundMoney } from '../../../../domain/money.ts'
import type { Shown } from './house.ts'

/** Unsent: a guest has it in the cart. Unchosen: a dessert for later. */
export type Place = 'unsent' | 'unchosen' | 'en_espera' | 'en_cocina' | 'en_pase' | 'servido' | 'cancelado'

export interface Portion {
  dish: string
  course: number
  /** The guests or the customer for whom it is, by their name. */
  whose: string
  /** The set menu to which it belongs. */
  menu?: string
  /** The phone that has chosen it. */
  phone?: string
  /** The order that took it to the kitchen, once the service has told its name. */
  order?: string
  at: Place
  /** Where it was when the till called its order ready. */
  wasAt?: Place
  /** Given back: its money was, and the food goes on. */
  bill: 'owed' | 'paid' | 'given back'
  /** On the house. */
  isFree?: boolean
  /** It was ready before more was ordered: no step brings it back. */
  isDone?: boolean
  /** What the kitchen's paper says of it. */
  paper?: { place: string; isHeld: boolean; isStopped?: boolean }
  /** It was cooked before it was cancelled. */
  wasCooked?: boolean
}

/** People who came together and have one bill. */
interface Party {
  name: string
  /** Where they sit, or sat last. */
  table: string
  isGone: boolean
  phones: string[]
  /** Cashback that pays for what they owe. */
  cashback: number
  /** Paid for all of it, not for certain dishes. */
  parts: number
}

export interface Witness {
  /** How many have come so far, to sit down or to take something along. */
  came: number
  parties: Party[]
  portions: Portion[]
  /** Whose seatings these are in the service's books. */
  seatings: Record<string, string>
  /** Orders that their customers have taken home: the food in them stays there. */
  handedOver: string[]
  /** Cashback that the member of the club has used and not got back. */
  spent: number
  /** How much of it has paid for a bill, by the first of its orders. */
  used: Record<string, number>
  /** What a cook could not make sense of on a ticket. */
  misread: string[]
}

export const newWitness = (): Witness => ({
  came: 0,
  parties: [],
  portions: [],
  seatings: {},
  handedOver: [],
  spent: 0,
  used: {},
  misread: [],
})

/** What was seen of a moment, and what the screens show after it. */
export type Sight = (witness: Witness, shown: Shown) => void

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
  there.cashback += joining.cashback
  there.parts += joining.parts
  witness.parties.splice(witness.parties.indexOf(joining), 1)
  for (const portion of witness.portions) if (portion.whose === party) portion.whose = others
  for (const [seating, whose] of Object.entries(witness.seatings))
    if (whose === party) witness.seatings[seating] = others
}

/** A set menu costs its price while any dish of it is left, but for one that is on the house or has been paid: then all of it is. */
export function costOf({ portions }: Readonly<Witness>, owed: Portion[]) {
  const menusIn = (some: Portion[]) => new Set(some.flatMap(({ menu }) => menu ?? []))
  const settled = menusIn(portions.filter(({ isFree, bill }) => isFree || bill === 'paid'))
  const menus = menusIn(owed.filter(({ at }) => at !== 'unchosen'))
  const dishes = owed.filter(({ menu, isFree }) => !menu && !isFree)
  return 5 * dishes.length + 12 * [...menus].filter(menu => !settled.has(menu)).length
}

interface Bill {
  mesa_id: string
  sesion_id: string | null
  comandas: { id: string }[]
}

/** Whose it is, what is on it, and what is due for that. */
export function readBill(witness: Witness, { mesa_id, sesion_id, comandas }: Bill) {
  const payer = partyOf(witness, sesion_id, mesa_id)
  const party = witness.parties.find(({ name }) => name === payer)
  const onIt = witness.portions.filter(
    ({ whose, order }) => whose === payer && (order === undefined || comandas.some(({ id }) => id === order)),
  )
  const owed = onIt.filter(({ at, bill }) => at !== 'unsent' && bill === 'owed')
  const { cashback = 0, parts = 0 } = party ?? {}
  return { party, onIt, owed, due: roundMoney(Math.max(0, costOf(witness, owed) - cashback - parts)) }
}

/** All that was owed is paid, with the cashback that lay on it. What that was too much, its member has again. */
export function payBill(witness: Witness, paid: Bill) {
  const { party, owed } = readBill(witness, paid)
  const used = Math.min(costOf(witness, owed), party?.cashback ?? 0)
  for (const portion of owed) portion.bill = 'paid'
  for (const { id } of paid.comandas.slice(0, 1)) witness.used[id] = used
  if (!party) return
  witness.spent -= party.cashback - used
  Object.assign(party, { cashback: 0, parts: 0 })
}

/**
 * The guests are let go: what they owed is paid, or is forgotten with all that nobody has sent. Who has eaten for nothing, or has
 * paid for it in parts, owes nothing: that is as good as paid.
 */
export function closeBill(witness: Witness, closed: Bill, how: 'paid' | 'let go' | 'cancelled') {
  const { party, onIt, due } = readBill(witness, closed)
  // they have just moved
  if (party && party.table !== closed.mesa_id) return
  const isFree = !due && (party?.parts || onIt.some(({ at }) => at === 'en_pase' || at === 'servido'))
  if (how === 'paid' || (how === 'let go' && isFree)) payBill(witness, closed)
  cancel(witness, portion => onIt.includes(portion) && portion.bill === 'owed')
  if (!party) return
  witness.spent -= party.cashback
  Object.assign(party, { cashback: 0, parts: 0, isGone: party.isGone || how !== 'paid' })
}

// ---------------------------------------------------------------- food

export interface Wish {
  dish: string
  course: number
  units: number
  at?: Place
}

/** Somebody wants that. Whose order has just left its guests behind is nobody's. */
export function want({ portions }: Witness, wishes: Wish[], whose: string, more: Partial<Portion> = {}) {
  for (const { dish, course, units, at = 'en_cocina' } of wishes)
    for (let unit = 0; unit < units; unit++) portions.push({ dish, course, whose, at, bill: 'owed', ...more })
}

/** Portions of a dish as they stand on a screen. */
export interface Seen {
  order: string
  dish: string
  units: number
  at: Place
  bill: Portion['bill']
  isFree: boolean
  isOnPaper: boolean
  /** Its set menu, as the service calls it. */
  menu?: string
}

/** A menu that was chosen on a phone has a longer name there. */
export const isOfMenu = ({ menu }: Portion, name?: string) => !!menu && !!name?.endsWith(menu)

/** Of the same menu, or of none either. */
export const isLikewiseOf = (one: Portion, menu?: string) => (menu ? isOfMenu(one, menu) : !one.menu)

/** Those that somebody means who has seen them, as far as they are there and can be meant. */
export function meant({ portions }: Witness, seen: Seen, canBe: (portion: Portion) => boolean) {
  const isLike = (one: Portion) =>
    [
      one.at === seen.at,
      one.bill === seen.bill,
      !!one.isFree === seen.isFree,
      !!one.paper === seen.isOnPaper,
    ].filter(Boolean).length
  return portions
    .filter(one => one.dish === seen.dish && one.at !== 'unsent' && (one.order ?? seen.order) === seen.order)
    .filter(one => isLikewiseOf(one, seen.menu))
    .filter(canBe)
    .sort((one, other) => isLike(other) - isLike(one))
    .slice(0, seen.units)
}

/** They are neither cooked nor charged. */
export function cancel(witness: Witness, isMeant: (portion: Portion) => boolean) {
  const isUnsent = (portion: Portion) => portion.at === 'unsent' && isMeant(portion)
  witness.portions = witness.portions.filter(portion => !isUnsent(portion))
  for (const portion of witness.portions.filter(isMeant))
    if (portion.at !== 'cancelado') {
      const wasCooked = ['en_pase', 'servido'].includes(portion.at)
      Object.assign(portion, { at: 'cancelado', bill: 'given back', wasCooked })
    }
}

/** What guests have never sent goes with their seating. */
export const loseEndedCarts: Sight = (witness, { tables }) =>
  cancel(
    witness,
    ({ whose, at }) =>
      at === 'unsent' &&
      !tables.some(({ sesion_actual_id }) => witness.seatings[sesion_actual_id ?? ''] === whose),
  )
