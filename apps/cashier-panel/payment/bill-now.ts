/** The amount of a checkout by now: other devices may have changed the table since it was put on the screen. */
import { roundMoney } from '../../../domain/money.ts'
import { type BillLine, billLines, linesToPay, pickedNow } from '../../../domain/orders/bill-lines.ts'
import { priceOfLines } from '../../../domain/orders/diner-bill.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { currency } from '../../shared/currency.ts'
import type { Checkout } from './checkout.ts'

/** Null when there is nothing left that it could pay. */
export function asOwedNow(checkout: Checkout, bill: TableBill): Checkout | null {
  const { seating, pays } = checkout
  if (bill.sesion_id !== seating || !bill.comandas.length) return null
  if (pays.kind === 'lines') {
    const lines = pickedNow(pays.lines, bill.comandas, currency().decimals)
    return lines.length ? { ...checkout, ...someLines(bill, lines) } : null
  }
  if (pays.kind === 'part') {
    const part = bill.division?.id === pays.division && bill.division.partes[pays.part - 1]
    return part && part.estado === 'pendiente' ? { ...checkout, amount: part.importe } : null
  }
  if (pays.onAccount) return bill.pendiente >= checkout.amount ? checkout : null
  return { ...checkout, ...wholeBill(bill, pays.discount, pays.tip) }
}

/**
 * Some dishes of the bill, each less its share of cashback and discounts. Whoever takes the last dishes pays the rest of the bill:
 * what comes off is not left to nobody.
 */
export function someLines(bill: TableBill, lines: BillLine[]) {
  const open = billLines(bill.comandas, null, currency().decimals).filter(
    ({ kind, paid }) => kind !== 'discount' && !paid,
  )
  if (lines.length === open.length) return wholeBill(bill, 0, 0)
  const price = priceOfLines(bill, lines, currency().decimals)
  return {
    amount: price.amount,
    pays: { kind: 'lines' as const, lines: linesToPay(price.lines), discount: price.discount },
  }
}

/** The whole bill of a table, less a discount in per cent and with a tip. */
export function wholeBill({ comandas, pendiente }: TableBill, discount: number, tip: number) {
  const { decimals } = currency()
  const off = roundMoney((pendiente * discount) / 100, decimals)
  return {
    amount: roundMoney(pendiente - off + tip, decimals),
    pays: { kind: 'whole' as const, orders: comandas.map(({ id }) => id), discount, tip },
  }
}
