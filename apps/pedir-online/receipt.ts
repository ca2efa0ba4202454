/** The receipt of a paid order: what it is, where to pick it up, whom to call, the ticket and the invoice. */
import { html, nothing } from 'lit-html'
import { invoiceLines } from '../../domain/invoices/invoice.ts'
import type { WebReceipt } from '../../domain/web-orders.ts'
import { formatPrice } from '../shared/currency.ts'
import { icon } from '../shared/icon.ts'
import { busyLabel, once } from '../shared/kit/busy.ts'
import { showToast } from '../shared/toast.ts'
import { amounts } from './amounts.ts'
import { restaurant } from './state.ts'

/**
 * What it shows comes from the paid order, not from the cart, which showOutcome may have emptied
 * by now. The place to pick it up appears only if the order is no delivery and an address is
 * known. The phone link keeps just digits and plus signs, so "+34 (600) 1" is dialled as
 * "+346001".
 */
export function receipt(paid: WebReceipt) {
  const { tipo, restaurante, ticket, vendedor, factura } = paid
  const { direccion, telefono } = restaurante
  return html`<section class="grid w-full gap-3 text-left" aria-label="Tu pedido">
    ${amounts([
      ...invoiceLines(ticket.items, vendedor).map(
        ({ units, name, amount }) => [`${units} x ${name}`, formatPrice(amount)] as const,
      ),
      ['Total', formatPrice(ticket.importe)],
    ])}
    ${
      tipo !== 'Domicilio' && direccion
        ? html`<p class="flex gap-2">${icon('storefront')}<span class="min-w-0 wrap-anywhere">Recógelo en ${direccion}</span></p>`
        : nothing
    }
    ${
      telefono
        ? html`<a class="btn h-12 w-full" href="tel:${telefono.replace(/[^\d+]/g, '')}">${icon('call')}Llamar al restaurante</a>`
        : nothing
    }
    <div class="grid grid-cols-2 gap-2">
      <button class="btn h-12 px-2" @click=${() => download(paid)}>${busyLabel(ticket, 'Descargar Ticket', 'Preparando...')}</button>
      ${factura ? html`<a class="btn h-12 px-2" href="../factura/?id=${factura}" target="_blank">Solicitar Factura</a>` : nothing}
    </div>
  </section>`
}

/**
 * The ticket object is the key that this shares with busyLabel in the receipt: both must get the
 * same object for the button to tell that the work is going on.
 */
const download = ({ ticket, vendedor }: WebReceipt) =>
  once(ticket, async () => {
    // The import stands inside the try as well, because fetching the module fails without a
    // connection just as the making of the ticket may. Either way the guest gets the toast and can
    // tap again.
    try {
      const { downloadTicket } = await import('../shared/ticket-pdf.ts')
      await downloadTicket(ticket, vendedor, restaurant().zona_horaria)
    } catch (error) {
      console.error('El ticket no se ha podido hacer:', error)
      showToast('El ticket no se ha podido descargar. Revisa tu conexión y vuelve a intentarlo.', 'error')
    }
  })
