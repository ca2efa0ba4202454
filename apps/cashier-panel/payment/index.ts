/** The ways of paying at a table. */
import type { Checkout } from './checkout.ts'
import { isCash, show, take } from './dialog.ts'
import { leftPayments, newPayment, paymentAt } from './payments.ts'
import { followRefunds } from './refunds.ts'

/** Cash opens the calculator, any other method is asked for once. A payment without an answer comes first. */
export function openSimplePayModal(method: string, checkout: Checkout) {
  const running = paymentAt(checkout.table.id)
  show(running ?? newPayment(method, checkout))
}

/** Puts the amount on the restaurant's card terminal. */
export function openMyPOSPayment(checkout: Checkout) {
  const running = paymentAt(checkout.table.id)
  const payment = running ?? newPayment('myPOS', checkout, true)
  show(payment)
  if (!running) take(payment)
}

/** The page was left before there was an answer, or before the change was handed out. */
export function resumePayments() {
  followRefunds()
  for (const payment of leftPayments()) {
    if (payment.step === 'paid' && isCash(payment)) show(payment)
    else take(payment)
  }
}
