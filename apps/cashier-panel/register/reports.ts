/** The register's reports: Z of a closing, X of the open register, and the message to the boss. */
import { closingMessage } from '../../../domain/tickets/closing-message.ts'
import { type Closing, closingTicket, takingsTicket } from '../../../domain/tickets/register-tickets.ts'
import type { TillSummary } from '../../../domain/till.ts'
import { serviceTime } from '../../shared/clock.ts'
import { formatPrice } from '../../shared/currency.ts'
import { whatsApp } from '../../shared/whatsapp.ts'
import { printForCustomer } from '../printing/receipts.ts'

export const printClosing = (closing: Closing) =>
  printForCustomer('Ticket Cierre Z', async () => closingTicket(closing))

export const printTakings = (till: TillSummary) =>
  printForCustomer('Resumen X', async () => takingsTicket(till, new Date(serviceTime())))

/** Opens the conversation with the boss, the message written. */
export function whatsAppLink(closing: Closing) {
  const phone = (closing.telefono_jefe ?? '').replace(/\D/g, '').replace(/^00/, '')
  return phone && whatsApp(phone, closingMessage(closing, formatPrice, new Date(serviceTime())))
}
