/** What one of several guests pays of a table's bill: some of its lines, each with its share of the table's discount. */
import { roundMoney, sumMoney } from '../money.ts'
import { type BillLine, billLines } from './bill-lines.ts'
import type { TableBill } from './table-bill.ts'

interface Diner {
  id: string
  nombre: string
}

/** Lines that a waiter wrote for somebody carry only the name. */
export function isOfDiner({ seen }: BillLine, { id, nombre }: Diner) {
  if (!seen) return false
  const { comensal_id, comensal_nombre = '' } = seen.line
  return comensal_id
    ? comensal_id === id
    : comensal_nombre?.trim().toLowerCase() === nombre.trim().toLowerCase()
}

/** What this diner has ordered and nobody has paid. */
export const linesOfDiner = (bill: TableBill, diner: Diner, decimals = 2) =>
  billLines(bill.comandas, null, decimals).filter(line => !line.paid && isOfDiner(line, diner))

/** Cashback pays like money: no discount is reckoned on it. */
const isCashback = ({ seen }: BillLine) => seen?.line.club_meta?.type === 'cashback'

/** What picked lines cost: `amount` is charged, `discount` their share of the table's own. */
export function priceOfLines(bill: TableBill, picked: BillLine[], decimals = 2) {
  const sumOf = (lines: BillLine[]) =>
    sumMoney(
      lines.map(line => line.amount),
      decimals,
    )
  const owed = billLines(bill.comandas, null, decimals).filter(line => !line.paid)
  const discounted = sumOf(owed.filter(line => !isCashback(line)))
  const share = discounted > 0 ? sumOf(picked.filter(line => !isCashback(line))) / discounted : 0
  const discount = roundMoney((bill.descuento?.importe ?? 0) * Math.max(0, share), decimals)
  return { amount: roundMoney(sumOf(picked) - discount, decimals), discount }
}
