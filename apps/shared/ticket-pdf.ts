/** Gives a guest the ticket of a payment as a PDF. It brings the drawing of PDFs along: load it when it is wanted. */
import type { Issuer, PaidTicket } from '../../domain/invoices/issuer.ts'
import { ticketPdf } from '../../domain/invoices/ticket-pdf.ts'
import { formatPrice } from './currency.ts'
import { download } from './download.ts'
import { paintText } from './invoice.ts'

export async function downloadTicket(ticket: PaidTicket, seller: Issuer, zone?: string | null) {
  const date = new Date(ticket.creado_el).toLocaleString('es-ES', {
    dateStyle: 'short',
    timeStyle: 'short',
    timeZone: zone ?? undefined,
  })
  const pdf = ticketPdf(ticket, { seller, date, money: formatPrice }, paintText)
  // its number has slashes
  download(
    new Blob([pdf], { type: 'application/pdf' }),
    `TICKET_${ticket.numero_ticket.replaceAll('/', '-')}.pdf`,
  )
}
