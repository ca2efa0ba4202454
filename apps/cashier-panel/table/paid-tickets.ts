/** The tickets of what was paid at a table lately, for the guest who wants one after all. */
import { html, nothing } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import { tableLabel } from '../../../domain/tables.ts'
import { hourAndMinutes } from '../../../domain/tickets/texts.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { serviceTime } from '../../shared/clock.ts'
import { formatPrice } from '../../shared/currency.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, isBusy, once, openDialog } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { printTicket } from '../printing/receipts.ts'

/** A long evening. */
const lately = 12 * 60 * 60_000

/**
 * The function paidTickets serves as its own busy key, so the button is disabled and shows
 * 'Buscando…' while the payments are being read.
 */
export const paidTicketsButton = (table: Table) => html`
  <button class="btn btn-ghost h-12 w-full font-normal" ?disabled=${isBusy(paidTickets)} @click=${() => paidTickets(table)}>
    ${icon('receipt_long')} ${busyLabel(paidTickets, 'Tickets ya cobrados', 'Buscando…')}
  </button>`

/**
 * Reads the table's confirmed payments and opens a dialog with one ticket for each. A failed
 * reading or an empty list ends in a notice, and no dialog opens.
 */
const paidTickets = (table: Table) =>
  once(paidTickets, async () => {
    // The lower limit is serviceTime() less 12 hours: at 01:00 it reaches back to 13:00 of the day
    // before. Sorting the newest first makes the limit of 20 drop the oldest.
    const { data, error } = await backendClient
      .from('pagos')
      .select()
      .eq('mesa_id', table.id)
      .eq('estado', 'confirmado')
      .gte('creado_el', new Date(serviceTime() - lately).toISOString())
      .order('creado_el', { ascending: false })
      .limit(20)
    // Comes before the look at data.length, because data is null when the query has failed.
    if (error) return mostrarNotificacion(`❌ No se han podido leer los cobros. ${error.message}`, 'error')
    if (!data.length) return mostrarNotificacion('En esta mesa no se ha cobrado nada últimamente', 'warning')
    // The list is drawn from the rows read above; a payment made while the dialog is open shows
    // only after opening it again.
    openDialog(close => ({
      title: `Mesa ${tableLabel(table)}: tickets cobrados`,
      size: 'small',
      close,
      body: html`<ul class="grid gap-2">${data.map(payment => ticket(table, payment))}</ul>`,
      actions: nothing,
    }))
  })

function ticket({ numero_mesa }: Table, payment: Rows['pagos']) {
  // The time of the payment, not the present one, stands in the row and is handed to printTicket.
  const paidAt = new Date(payment.creado_el)
  const time = hourAndMinutes(paidAt)
  // The payment's id is the busy key, so printing one ticket disables its own button and leaves
  // the others usable.
  const print = () =>
    once(payment.id, () =>
      printTicket({ title: 'TICKET', lines: payment.items, table: numero_mesa ?? '', payment }, paidAt),
    )
  return html`<li>
    <button class="btn btn-xl h-auto min-h-16 w-full justify-between py-2 text-base" ?disabled=${isBusy(payment.id)} @click=${print}>
      <span class="min-w-0 text-left leading-tight">
        <b class="money text-xl">${formatPrice(payment.importe)}</b>
        <small class="block truncate font-normal">${time} · ${payment.metodo_pago}</small>
      </span>
      <span class="flex items-center gap-2">${icon('print')} ${busyLabel(payment.id, 'Imprimir', 'Imprimiendo…')}</span>
    </button>
  </li>`
}
