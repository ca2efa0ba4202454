/** Gives a guest the ticket of a payment as a PDF. It brings the drawing of PDFs along: load it when it is wanted. */
import type { Issuer } from '../../../domain/invoices/invoice.ts'
import { type PaidTicket, ticketPdf } from '../../../domain/invoices/ticket-pdf.ts'
import { formatPrice } from '../../shared/currency.ts'
import { download } from '../../shared/download.ts'
import { paintText } from '../../shared/invoice.ts'
import { page } from '../state.ts'

export async function downloadTicket(ticket: PaidTicket, seller: Issuer) {
  const date = new Date(ticket.creado_el).toLocaleString('es-ES', {
    dateStyle: 'short',
    timeStyle: 'short',
    timeZone: page.restaurant?.zona_horaria ?? undefined,
  })
  const pdf = ticketPdf(ticket, { seller, date, money: formatPrice }, paintText)
  // its number has slashes
  download(
    new Blob([pdf], { type: 'application/pdf' }),
    `TICKET_${ticket.numero_ticket.replaceAll('/', '-')}.pdf`,
  )
}
