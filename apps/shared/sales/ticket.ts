/** The ticket of one sale: what was sold and what became of it, printed once more or sent to the customer. */
import { html, nothing } from 'lit-html'
import { roundMoney } from '../../../domain/money.ts'
import type { CustomerBag, OrderLine } from '../../../domain/orders/order-line.ts'
import type { Rows } from '../../../domain/rows.ts'
import type { Sale } from '../../../domain/sales/history.ts'
import { tableLabel } from '../../../domain/tables.ts'
import { line } from '../../../domain/tickets/document.ts'
import { returned, soldTogether } from '../../../domain/tickets/receipt.ts'
import { tipIn, tipOn } from '../../../domain/tickets/tip.ts'
import { backendClient } from '../backend/index.ts'
import { currency } from '../currency.ts'
import { readSettings } from '../dining-room/reads.ts'
import { restaurant } from '../dining-room/restaurant.ts'
import { redraw } from '../draw.ts'
import { busyLabel, once, openDialog } from '../kit/index.ts'
import { barReceipts, printReceipt, receiptOf } from '../printing/receipts.ts'
import { showToast } from '../toast.ts'
import { whatsApp } from '../whatsapp.ts'
import { rectificarTicket, whatCorrectingDoes } from './correct.ts'
import { amountIn } from './money.ts'

/**
 * What `readTicket` adds to the sale of the list. Nothing in the dialog that needs it is drawn
 * before it is there.
 */
interface Ticket {
  /**
   * For money given back, the lines of the correcting ticket, or else the sold ones passed through
   * `returned`.
   */
  lines: OrderLine[]
  customer: CustomerBag
  /** The fiscal ticket: for money given back, the one that corrects the first. */
  issued: Rows['tickets_fiscales'] | null
  /** The number of the ticket that it corrects. */
  corrects: string | null
}

/**
 * A table number wins over `tipo`. The dialog therefore shows `tipo` in a row of its own when
 * there is a table and `tipo` says something other than "Mesa".
 */
export const channelOf = ({ tipo, numero_mesa }: Sale) =>
  numero_mesa ? `Mesa ${tableLabel({ numero_mesa })}` : tipo

/** "31/12/2026, 13:05" at the restaurant. */
export const momentOfSale = ({ movido_el, zona_horaria }: Sale, how: Intl.DateTimeFormatOptions = {}) =>
  new Date(movido_el).toLocaleString('es-ES', {
    day: '2-digit',
    month: '2-digit',
    year: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    ...how,
    timeZone: zona_horaria,
  })

/** Throws when it cannot be read. */
async function readTicket(sale: Sale): Promise<Ticket> {
  // A sale with a payment is read from the payment, one without from its order. Both rows carry
  // the customer and the items. `single` makes a missing row an error.
  const { data, error } = sale.pago_id
    ? await backendClient.from('pagos').select().eq('id', sale.pago_id).single()
    : await backendClient.from('comandas').select().eq('id', sale.id).single()
  // The backend client hands errors back instead of throwing them; thrown here, they reach the
  // catch in `openTicket`.
  if (error) throw error
  const isBack = sale.clase === 'devolucion'
  // Only one of the two kinds of row is sure to have this column, so `in` asks first, for the
  // types as well.
  const number = 'ticket_fiscal_id' in data ? data.ticket_fiscal_id : null
  // The payment holds the number of the first ticket. A sale looks that ticket up by its own id;
  // money given back looks for the ticket whose `rectifica_id` points to it. With `maybeSingle` no
  // match is no error and leaves `issued` null.
  const ticket = number
    ? await backendClient
        .from('tickets_fiscales')
        .select()
        .eq(isBack ? 'rectifica_id' : 'id', number)
        .maybeSingle()
    : null
  if (ticket?.error) throw ticket.error
  const issued = ticket?.data ?? null
  // `numero_ticket` of the payment names the ticket being corrected, so it is told only when a
  // correcting one was found. Without one, money given back still gets lines, made from those
  // sold.
  return {
    issued,
    customer: data.datos_cliente as CustomerBag,
    corrects: isBack && issued ? data.numero_ticket : null,
    lines: !isBack ? data.items : issued ? (issued.items as OrderLine[]) : data.items.map(returned),
  }
}

/**
 * Opens the dialog at once and fills it when the reading is done. The shared restaurant is set to
 * that of the sale before `load` starts, because `readSettings` is called without saying which
 * one.
 */
export function openTicket(sale: Sale) {
  // With `failure` this makes three states: neither is the skeleton, a failure offers another try,
  // a ticket shows lines, taxes and buttons. The function given to `openDialog` reads both afresh
  // each time it runs.
  let ticket: Ticket | null = null
  let failure = ''
  restaurant.id = sale.local_id
  const load = async () => {
    // Clears the last failure first, so that another try shows the skeleton again.
    failure = ''
    redraw()
    try {
      // `readSettings` resolves to its error, hence the check. `ticket` is set only after both
      // have succeeded, so no taxes or buttons appear on half the data.
      const [read, refused] = await Promise.all([readTicket(sale), readSettings()])
      if (refused) throw refused
      ticket = read
    } catch (error) {
      failure = (error as Error).message
    }
    redraw()
  }
  // Not awaited: `load` catches what the reading throws and redraws by itself.
  load()
  return openDialog(close => ({
    title: sale.numero_ticket ? `Ticket ${sale.numero_ticket}` : `Ticket — ${sale.cliente ?? sale.tipo}`,
    close,
    body: html`
      ${whatBecameOfIt(sale, ticket?.corrects)}
      <dl class="grid grid-cols-[auto_1fr] gap-x-6 gap-y-1">
        ${fact('Fecha', momentOfSale(sale))} ${fact('Canal', channelOf(sale))}
        ${sale.numero_mesa && sale.tipo !== 'Mesa' ? fact('Tipo', sale.tipo) : nothing}
        ${fact('Cliente', sale.cliente)} ${fact('Cajero', sale.cajero)}
        ${fact('Método de pago', sale.metodo_pago)}
      </dl>
      <div class="mt-4 border-t border-base-300 py-3">
        ${
          ticket
            ? soldLines(sale, ticket.lines)
            : failure
              ? html`<p role="alert">No se ha podido leer el ticket: ${failure}</p>
                  <button class="btn btn-sm mt-2" @click=${load}>🔄 Reintentar</button>`
              : html`<div class="skeleton h-20" aria-busy="true"></div>`
        }
      </div>
      <dl class="grid grid-cols-[1fr_auto] gap-y-1 border-t border-base-300 py-3">
        ${ticket && isMoney(sale) ? taxes(sale, ticket) : nothing}
        <dt class="font-display text-xl font-bold">TOTAL</dt>
        <dd class="money text-xl ${sale.clase === 'cancelada' ? 'line-through opacity-75' : ''}">
          ${amountIn(sale, sale.importe)}
        </dd>
      </dl>`,
    actions: ticket && isMoney(sale) ? waysOut(sale, ticket, close) : nothing,
  }))
}

/**
 * Only these two kinds get taxes and buttons; a cancelled or pending one shows just its lines and
 * total.
 */
const isMoney = ({ clase }: Sale) => clase === 'venta' || clase === 'devolucion'

/** Above all else: whether the restaurant still has the money. */
function whatBecameOfIt(sale: Sale, corrects?: string | null) {
  // The order of the cases decides: the kind comes first, and a return comes before a mere
  // correction, because its sentence already names the correcting ticket. A plain sale with
  // neither says nothing.
  const { clase, devuelto_el, corregido_por, motivo } = sale
  const told = (words: string, look: string) => html`<p class="mb-4 rounded-field p-3 ${look}">${words}</p>`
  const correction = corregido_por ? ` Ticket rectificativo ${corregido_por}.` : ''
  if (clase === 'devolucion')
    return told(
      [
        'Dinero devuelto al cliente.',
        corrects && `Rectifica el ticket ${corrects}.`,
        motivo && `Motivo: ${motivo}`,
      ]
        .filter(Boolean)
        .join(' '),
      'bg-error/10',
    )
  if (clase === 'cancelada')
    return told(`Cancelada sin cobrar. Motivo: ${motivo || 'Sin motivo'}`, 'bg-base-200')
  if (clase === 'pendiente') return told('Todavía sin cobrar.', 'bg-info/10')
  if (devuelto_el) {
    // `momentOfSale` reads `movido_el`, so a copy carries the time of the return in that place and
    // keeps the restaurant's time zone.
    const when = momentOfSale({ ...sale, movido_el: devuelto_el })
    return told(`Se devolvió el ${when}.${correction}`, 'bg-error/10')
  }
  return corregido_por ? told(`Ticket rectificado.${correction}`, 'bg-warning/20') : nothing
}

const fact = (label: string, value: string | null) => html`
  <dt class="opacity-75">${label}</dt>
  <dd class="text-right font-medium wrap-break-word">${value || '—'}</dd>`

function soldLines(sale: Sale, lines: OrderLine[]) {
  // Equal lines may come back as one, with units and an amount. A discount is printed without
  // units.
  const sold = soldTogether(lines, sale.decimales)
  if (!sold.length) return html`<p class="opacity-75">Sin artículos registrados.</p>`
  return html`<ul class="grid gap-1">${sold.map(
    ({ kind, units, name, options, dishes, amount }) => html`<li class="flex justify-between gap-4">
      <span class="min-w-0 wrap-break-word">
        ${kind === 'discount' ? '' : `${units}× `}${name || 'Artículo'}
        ${[...options, ...dishes].map(dish => html`<span class="block pl-5 text-sm opacity-75">${dish}</span>`)}
      </span>
      <span class="money shrink-0 font-normal">${amountIn(sale, amount)}</span>
    </li>`,
  )}</ul>`
}

/**
 * The tip is taken out of both the total and the base, so it bears no tax. Without a fiscal
 * ticket, 24 with a tip of 2 at 10% gives 22 taxed, a base of 22 / 1.10 = 20 and a tax of 2.
 */
function taxes(sale: Sale, { issued, lines }: Ticket) {
  const { taxName, taxPct } = currency()
  const tip = issued ? tipOn(issued) : tipIn(lines)
  const taxed = roundMoney(sale.importe - tip, sale.decimales)
  // The issued base still holds the tip, which is why it is subtracted here too. The tax is then
  // the difference to `taxed`, so base and tax add up to it whatever was rounded.
  const base = issued ? issued.base_imponible - tip : roundMoney(taxed / (1 + taxPct / 100), sale.decimales)
  // Without a breakdown the list is empty, `rate` is undefined and the label takes the percentage
  // of the settings.
  const [rate] = (issued?.iva_desglose ?? []) as { tipo: number }[]
  return html`
    <dt class="opacity-75">Base imponible</dt>
    <dd class="text-right tabular-nums">${amountIn(sale, base)}</dd>
    <dt class="opacity-75">${taxName} (${rate?.tipo ?? taxPct}%)</dt>
    <dd class="text-right tabular-nums">${amountIn(sale, taxed - base)}</dd>`
}

// ---------------------------------------------------------------- on its way to the customer

function waysOut(sale: Sale, ticket: Ticket, close: () => void) {
  const { customer } = ticket
  const text = messageOf(sale)
  // Older or other records may keep the number under `phone`. Spaces, dashes and brackets go;
  // digits and the plus sign stay.
  const phone = (customer.telefono ?? (customer as { phone?: string }).phone ?? '').replace(/[^\d+]/g, '')
  // Each part is encoded, since a line break or "&" in the text would otherwise spoil the link.
  const mail = `mailto:${encodeURIComponent(customer.email ?? '')}?subject=${encodeURIComponent(`Ticket ${sale.numero_ticket ?? ''}`)}&body=${encodeURIComponent(text)}`
  // A sale already corrected or given back is not offered for correction. The button closes the
  // dialog only if `rectificarTicket` gives something truthy, so otherwise the ticket stays open.
  const canBeCorrected = sale.clase === 'venta' && !sale.corregido_por && !sale.devuelto_el
  return html`
    ${
      canBeCorrected
        ? html`<button
            class="btn btn-ghost btn-lg flex-1"
            title=${whatCorrectingDoes()}
            @click=${async () => (await rectificarTicket(sale, ticket.issued)) && close()}
          >
            ${busyLabel('correct', 'Rectificar', 'Rectificar')}
          </button>`
        : nothing
    }
    ${
      customer.email
        ? html`<a class="btn btn-lg flex-1" href=${mail}>Email</a>`
        : html`<button
            class="btn btn-lg flex-1"
            @click=${() => showToast('No hay email registrado para esta comanda.', 'info')}
          >
            Email
          </button>`
    }
    <a class="btn btn-lg flex-1" href=${whatsApp(phone, text)} target="_blank" rel="noopener">WhatsApp</a>
    <button class="btn btn-primary btn-lg flex-1" @click=${() => reprint(sale, ticket)}>
      ${busyLabel(sale, 'Reimprimir', 'Imprimiendo…')}
    </button>`
}

/**
 * Serves the mail and WhatsApp alike; the asterisks are bold type in WhatsApp.
 */
const messageOf = (sale: Sale) =>
  [
    '💰 *Ticket Zantivo*',
    '',
    `📅 ${momentOfSale(sale)}`,
    `💰 Total: ${amountIn(sale, sale.importe)}`,
    '',
    'Gracias por su visita.',
  ].join('\n')

/** The same ticket as the first time, which says that it is a copy. */
const reprint = (sale: Sale, { issued, corrects, lines }: Ticket) =>
  once(sale, () => {
    const { numero_ticket, metodo_pago, importe, comanda_id, numero_mesa } = sale
    // Put together from what was read, without a new payment. Null becomes undefined where the
    // field is to count as left out. The sale itself is the key of `once`, the same that
    // `busyLabel` gets for the button.
    const receipt = {
      title: `Ticket ${numero_ticket ?? ''}`,
      lines,
      table: numero_mesa ?? undefined,
      payment: {
        id: sale.pago_id ?? undefined,
        tipo_pago: issued?.tipo_venta ?? undefined,
        numero_ticket,
        metodo_pago,
        importe,
        comanda_id,
        ticket_fiscal_id: issued?.id ?? null,
      },
    }
    const heading = [
      line('REIMPRESION', { align: 'center', width: 2, height: 2 }),
      ...(corrects ? [line(`Rectifica el ticket ${corrects}`, { align: 'center', em: true })] : []),
    ]
    // The order of the spread matters: symbol and decimals of the sale replace those of the
    // settings, and the rest, such as the tax, stays.
    const money = { ...currency(), symbol: sale.simbolo, decimals: sale.decimales }
    // The heading goes before the usual receipt, which gets the moment of the sale and not the
    // present one.
    return printReceipt(
      receipt.title,
      async () => [...heading, ...(await receiptOf(receipt, new Date(sale.movido_el), money))],
      barReceipts,
    )
  })
