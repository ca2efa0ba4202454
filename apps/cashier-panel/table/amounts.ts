/** What the guest is asked for now: the picked lines, a part of the divided bill, or all that the table owes. */

import { roundMoney } from '../../../domain/money.ts'
import { linesToPay } from '../../../domain/orders/bill-lines.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { currency } from '../../shared/currency.ts'
import { amountIn, percentageIn } from '../../shared/kit/index.ts'
import { wholeBill } from '../payment/bill-now.ts'
import type { Checkout } from '../payment/checkout.ts'
import { activePart } from './division.ts'
import { pickedAmount, pickedLines } from './picks.ts'

/** What the cashier has typed for the whole bill: a discount in per cent, and a tip. */
export const typed = { discount: '', tip: '' }

export const typedDiscount = () => percentageIn(typed.discount)
export const typedTip = () => amountIn(typed.tip)

/** What is charged, and what of it is the tip. Discount and tip belong to the whole bill only. */
export function dueNow(bill: TableBill): Pick<Checkout, 'amount' | 'pays'> & { tip: number } {
  const lines = pickedLines()
  if (lines.length)
    return { amount: pickedAmount(), tip: 0, pays: { kind: 'lines', lines: linesToPay(lines) } }
  const next = activePart(bill)
  if (next) {
    const { amount, ...part } = next
    return { amount, tip: 0, pays: { kind: 'part', ...part } }
  }
  const tip = typedTip()
  return { ...wholeBill(bill, typedDiscount(), tip), tip }
}

/** An amount as it stands on the ticket: without its tax, and the tax. */
export function taxOf(amount: number) {
  const { taxPct = 10, decimals } = currency()
  const net = roundMoney(amount / (1 + taxPct / 100), decimals)
  return { net, tax: roundMoney(amount - net, decimals) }
}
