/** The ways of paying: at a table, for an order that is taken along, for a gift card. */
import { onBill } from '../table/bill.ts'
import { followCardCharges, undecidedAt } from './card-charges.ts'
import { type AnyCheckout, type Checkout, type OutsideOrder, spotOf } from './checkout.ts'
import { isCash, show, take } from './dialog.ts'
import { bringUpToDate, leftPayments, newPayment, paymentAt } from './payments.ts'

/** Cash opens the calculator, any other method is asked for once. */
export const openSimplePayModal = (method: string, checkout: AnyCheckout) =>
  show(runningAt(checkout) ?? newPayment(method, checkout))

/** Puts the amount on the restaurant's card terminal. */
export function openMyPOSPayment(checkout: Checkout) {
  const running = runningAt(checkout)
  const payment = running ?? newPayment('myPOS', checkout, true)
  show(payment)
  if (!running) take(payment)
}

/** Pays out of the balance of a gift card. */
export function payWithGiftCard(code: string, checkout: Checkout | OutsideOrder) {
  const running = runningAt(checkout)
  const payment = running ?? Object.assign(newPayment('Tarjeta Regalo', checkout), { code })
  show(payment)
  if (!running) take(payment)
}

/** Shows the payment that is on its way there, and answers whether there is one. */
export function showRunning(spot: string) {
  const running = paymentAt(spot)
  if (running) show(running)
  return running !== undefined
}

/** A payment without an answer comes first, also a card that another till has put on the terminal. */
function runningAt(checkout: AnyCheckout) {
  const running = paymentAt(spotOf(checkout))
  const elsewhere = checkout.table && undecidedAt(checkout.table.id)
  if (running || !elsewhere) return running
  const payment = newPayment('myPOS', { ...checkout, amount: elsewhere.importe }, true, elsewhere.id)
  take(payment)
  return payment
}

export function startPayments() {
  followCardCharges()
  onBill((_before, bill) => {
    const payment = paymentAt(bill.mesa_id)
    if (payment?.step === 'agreeing') bringUpToDate(payment, bill)
  })
  for (const payment of leftPayments()) {
    if (payment.step === 'paid' && isCash(payment)) show(payment)
    else {
      payment.step = 'agreeing'
      take(payment)
    }
  }
}
