/** The amount that the guest is asked for now: the picked lines, a part of the divided bill, or all that the table owes. */
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { amountIn, percentageIn } from '../../shared/kit/index.ts'
import { someLines, wholeBill } from '../payment/bill-now.ts'
import type { Checkout } from '../payment/checkout.ts'
import { activePart } from './division.ts'
import { pickedLines } from './picks.ts'

/** Typed by the cashier for the whole bill: a discount in per cent, and a tip. */
export const typed = { discount: '', tip: '' }

export const typedDiscount = () => percentageIn(typed.discount)
export const typedTip = () => amountIn(typed.tip)

/** The amount to charge, and how much of it is the tip. Discount and tip belong to the whole bill only. */
export function dueNow(bill: TableBill): Pick<Checkout, 'amount' | 'pays'> & { tip: number } {
  const lines = pickedLines()
  if (lines.length) return { ...someLines(bill, lines), tip: 0 }
  const next = activePart(bill)
  if (next) {
    const { amount, ...part } = next
    return { amount, tip: 0, pays: { kind: 'part', ...part } }
  }
  const tip = typedTip()
  return { ...wholeBill(bill, typedDiscount(), tip), tip }
}
