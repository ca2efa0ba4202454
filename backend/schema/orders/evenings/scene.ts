/** What somebody has before them who is about to do something. */
import type { OrderLine } from '../../../../domain/orders/order-line.ts'
import { stateOf } from '../../../../domain/orders/states.ts'
import type { TableBill } from '../../../../domain/orders/table-bill.ts'
import type { dice } from '../../../../tests/support/dice.ts'
import type { House, Shown } from './house.ts'
import type { requestsOf } from './requests.ts'
import { isOfMenu, meant, type Place, type Portion, type Seen, type Sight, type Witness } from './witness.ts'

export interface Scene extends ReturnType<typeof dice> {
  house: House
  ask: ReturnType<typeof requestsOf>
  /** As the screens show it, which may be a moment old. */
  shown: Shown
  /** What is really there: who sits where. */
  witness: Readonly<Witness>
  /** For the log. */
  tell: (words: string) => void
}

/**
 * Something that happens: answers what was seen of it, and nothing where it was refused or there was nothing to do. Between several
 * things that were seen something else may have happened.
 */
export type Moment = (scene: Scene) => Promise<Sight | Sight[] | undefined>

export type Moments = Record<string, Moment>

/** Much was done, and neither food nor bills have changed. */
export const allAsBefore: Sight = () => {}

/** The party that sits at a table, with the table as the screens show it. */
export function someParty({ witness, shown, one, tell }: Scene) {
  const seated = witness.parties.filter(({ isGone }) => !isGone)
  const party = seated.length ? one(seated) : undefined
  const table = shown.tables.find(({ id }) => id === party?.table)
  if (party && table) tell(`${party.name} at ${table.numero_mesa}`)
  return party && table && { party, table }
}

/** Its guests have left, and nobody has told the service. */
export const isOfThoseBefore = (
  { parties, seatings }: Readonly<Witness>,
  { sesion_actual_id: seating }: Shown['tables'][number],
) => parties.some(({ name, isGone }) => isGone && name === seatings[seating ?? ''])

/**
 * The seating of these guests, as the screens show it. Whoever sees that others have left takes nothing for them; some take the new
 * guests for those who have paid.
 */
export const seatingOf = (
  { witness, often }: Scene,
  { party, table }: NonNullable<ReturnType<typeof someParty>>,
) =>
  witness.seatings[table.sesion_actual_id ?? ''] === party.name ||
  (isOfThoseBefore(witness, table) && often(0.5))
    ? table.sesion_actual_id
    : null

export const billOf = ({ ask, house }: Scene, table: string) =>
  ask.call(house.waiter, 'rpc_cuenta_mesa', { p_mesa_id: table }) as Promise<TableBill>

/** Guests say who they are, and that they are others where the page asks. */
export const scan = ({ ask, house, witness, shown }: Scene, table: string, phone: string) => {
  const seating = shown.tables.find(({ id }) => id === table)?.sesion_actual_id ?? ''
  const before = witness.parties.find(({ name }) => name === witness.seatings[seating])
  return ask.call(house.scanned(table), 'rpc_unirse_mesa', {
    p_nombre: phone.split(' ').at(-1) ?? '',
    p_device_id: phone,
    p_somos_otros: before?.isGone === true,
  })
}

/** A line of an order as it stands on a screen. */
export const seenAs = (order: string, line: OrderLine): Seen => ({
  order,
  dish: line.nombre,
  units: line.cantidad ?? 1,
  at: stateOf(line) as Place,
  bill: line.pagado_el ? 'paid' : 'owed',
  isFree: line.es_regalo === true,
  isOnPaper: !!line.papel,
  menu: line.parent_menu_id,
})

/** What of an order is meant by a line of its bill: so many units that nobody has paid, or a set menu with all its dishes. */
export function unitsOf(witness: Witness, order: string, line: OrderLine, units: number) {
  const isOwed = ({ bill }: Portion) => bill === 'owed'
  // none where it was sent a moment ago
  const payer = witness.portions.find(one => one.order === order)?.whose
  return line.parent_menu_id
    ? witness.portions.filter(
        one =>
          (!payer || one.whose === payer) &&
          isOfMenu(one, line.parent_menu_id) &&
          isOwed(one) &&
          one.at !== 'unsent',
      )
    : meant(witness, { ...seenAs(order, line), units }, isOwed)
}
