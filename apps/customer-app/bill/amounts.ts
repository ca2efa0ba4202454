/** Amounts on the buttons of the bill: each is the one that the backend is asked to charge. */
import { roundMoney, sumMoney } from '../../../domain/money.ts'
import { type BillLine, billLines, linesToPay } from '../../../domain/orders/bill-lines.ts'
import {
  billByDish,
  isOfDiner,
  linesOfDiner,
  owedByDiner,
  owedDishes,
  paysPart,
  priceOfLines,
} from '../../../domain/orders/diner-bill.ts'
import { nameWithOptions } from '../../../domain/orders/readers.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { currency } from '../../shared/currency.ts'
import { nameOf } from '../cart/names.ts'
import { me, page } from '../state.ts'

/** As `create-table-payment` takes it. */
export type Charge = { amount: number } & (
  | { mode: 'all' }
  | { mode: 'mine' }
  | { mode: 'lines'; lines: ReturnType<typeof linesToPay> }
  | { mode: 'part'; division: string; part: number }
)

/** The lines of the table's unpaid orders, one for each unit. */
export const unitsOf = (bill: TableBill) => billLines(bill.comandas, null, currency().decimals)

/** Diners who read the menu in another language find the dishes under the names by which they were chosen. */
export function nameOnBill(billed: BillLine) {
  const { kind, options, seen } = billed
  if (page.language === 'es' || !seen || kind === 'discount') return nameWithOptions(billed)
  const { line } = seen
  const name = nameOf(kind === 'menu' ? { ...line, isMenuHeader: true, isHalfMenu: line._menu_half } : line)
  return nameWithOptions({ name, options })
}

export const ownerOf = ({ seen }: BillLine) => seen?.line.comensal_nombre || 'Mesa'

export function isMine(line: BillLine) {
  const diner = me()
  return !!diner && isOfDiner(line, diner)
}

export const isPayable = ({ kind, paid }: BillLine) => kind !== 'discount' && !paid

export const sumOf = (lines: BillLine[]) =>
  sumMoney(
    lines.map(({ amount }) => amount),
    currency().decimals,
  )

export const wholeBill = (bill: TableBill): Charge => ({ mode: 'all', amount: bill.pendiente })

export const owedOf = (bill: TableBill) => owedDishes(bill, currency().decimals)

export const priceOf = (bill: TableBill, picked: BillLine[]) =>
  priceOfLines(bill, picked, currency().decimals)

/** The diner's own dishes with what comes off them, and what that costs. */
export function myLines(bill: TableBill) {
  const diner = me()
  if (!diner) return priceOf(bill, [])
  const shown = paysPart(bill, diner) ? bill : billByDish(bill)
  return priceOf(shown, linesOfDiner(shown, diner, currency().decimals))
}

export function myCharge(bill: TableBill): Charge | null {
  const diner = me()
  if (!diner) return null
  const { lines, amount, inParts } = owedByDiner(bill, diner, currency().decimals)
  return lines.length && (amount || !inParts) ? atMostAll(bill, { mode: 'mine', amount }) : null
}

export function pickedCharge(bill: TableBill, picked: BillLine[]): Charge | null {
  if (!picked.length) return null
  const { amount } = priceOf(bill, picked)
  const isAll = picked.length === unitsOf(bill).filter(isPayable).length
  return isAll ? wholeBill(bill) : atMostAll(bill, { mode: 'lines', amount, lines: linesToPay(picked) })
}

/** Where parts were paid before, some dishes may cost more than the table still owes: whoever takes them pays that. */
const atMostAll = (bill: TableBill, charge: Charge) =>
  charge.amount >= bill.pendiente ? wholeBill(bill) : charge

/** The diners with phones who share a divided bill. */
export const dinersOfParts = (bill: TableBill) => page.now.comensales.filter(diner => paysPart(bill, diner))

/** Everybody at the table begins with another part, so that two who pay at once do not reach for the same one. */
export function myPart(bill: TableBill): Extract<Charge, { mode: 'part' }> | null {
  const { division } = bill
  const pending = (division?.partes ?? []).flatMap(({ importe, estado }, place) =>
    estado === 'pendiente' ? [{ amount: importe, part: place + 1 }] : [],
  )
  if (!division || !pending.length) return null
  const seat = Math.max(
    0,
    dinersOfParts(bill).findIndex(({ id }) => id === page.now.yo),
  )
  const mine = pending.find(({ part }) => part === seat + 1) ?? pending[seat % pending.length]
  return { mode: 'part', division: division.id, ...mine }
}

/** A part of the divided bill is paid from this phone: another one is the part of somebody else. */
export const hasPaidPart = ({ division }: TableBill) =>
  !!division?.partes.some(({ comensal_id }) => comensal_id && comensal_id === page.now.yo)

/** A part is still to be paid from this phone. Its diner has not come later and ordered apart. */
export function owesPart(bill: TableBill) {
  const diner = me()
  return !!bill.division && !hasPaidPart(bill) && (!diner || paysPart(bill, diner))
}

/** The share of each if the bill were divided among so many. */
export const shareOf = (amount: number, parts: number) => roundMoney(amount / parts, currency().decimals)
