/** The ways of paying at a table. */
import { mostrarNotificacion } from '../notice.ts'
import type { Checkout } from './checkout.ts'
import { show, take } from './dialog.ts'
import { leftPayments, newPayment, paymentAt } from './payments.ts'

/** Cash opens the calculator, any other method is asked for once. A payment without an answer comes first. */
export function openSimplePayModal(method: string, checkout: Checkout) {
  const running = paymentAt(checkout.table.id)
  show(running ?? newPayment(method, checkout))
}

export const openMyPOSPayment = async (_checkout: Checkout) =>
  mostrarNotificacion('El datáfono todavía no está disponible')

/** The page was left before there was an answer, or before the change was handed out. */
export function resumePayments() {
  for (const payment of leftPayments()) {
    if (payment.step === 'change') show(payment)
    else take(payment)
  }
}
