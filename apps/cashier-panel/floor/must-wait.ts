/** While a payment is on its way, its guests neither move nor leave: nobody would owe what they have just handed over. */
import type { Table } from '../../shared/dining-room/records.ts'
import { mostrarNotificacion } from '../notice.ts'
import { paymentAt } from '../payment/payments.ts'

export function mustWait({ id }: Table) {
  const isBeingPaid = ['paying', 'unanswered'].includes(paymentAt(id)?.step ?? '')
  if (isBeingPaid)
    mostrarNotificacion('⚠️ Se está registrando el cobro de esta mesa. Espera un momento.', 'warning')
  return isBeingPaid
}
