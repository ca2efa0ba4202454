/** The register's reports: Z of a closing, X of the open register. */
import { type Closing, closingTicket, takingsTicket } from '../../../domain/tickets/register-tickets.ts'
import type { TillSummary } from '../../../domain/till.ts'
import { serviceTime } from '../../shared/clock.ts'
import { reportMoneyOf } from '../../shared/sales/closing.ts'
import { mostrarNotificacion } from '../notice.ts'
import { printForCustomer } from '../printing/receipts.ts'

/**
 * Hands over a function instead of a finished ticket: it is built when printForCustomer calls it.
 * Its answer goes back to the caller unchanged.
 */
export const printClosing = (closing: Closing) =>
  printForCustomer('Ticket Cierre Z', async () => closingTicket(closing, reportMoneyOf()))

export async function printTakings(till: TillSummary) {
  // The closing brings its own data, but this ticket also takes the service time at which the
  // callback runs.
  const isPrinted = await printForCustomer('Resumen X', async () =>
    takingsTicket(till, new Date(serviceTime()), reportMoneyOf()),
  )
  // A falsy answer gets no success notice.
  if (isPrinted) mostrarNotificacion('✅ Resumen X impreso', 'success')
}
