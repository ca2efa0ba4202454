/** The invoices that guests have asked for with the code on their receipt. */
import { html, nothing } from 'lit-html'
import { shortDate } from '../../../domain/calendar.ts'
import type { Invoice } from '../../../domain/invoices/invoice.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { country, formatPrice } from '../../shared/currency.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { downloadInvoice } from '../../shared/invoice.ts'
import { busyLabel, newList, once, searchField } from '../../shared/kit/index.ts'
import { tableView } from '../../shared/kit/table.ts'
import { showToast } from '../../shared/toast.ts'
import { heading } from '../heading.ts'
import { page } from '../state.ts'
import type { View } from '../view.ts'

/**
 * Keeps the invoices of the chosen restaurant in one list, newest first, which the table, the
 * search and the links between corrections all draw on. The list holds just the columns that the
 * table and these links need, so a download first fetches the full row by its id and then makes
 * the PDF. The number of a corrected invoice is looked up among the rows already loaded, which is
 * why the list has to be there before numberOf can find anything.
 */
const invoices = newList({
  read: () =>
    backendClient
      .from('facturas_clientes')
      .select('id, numero_factura, rectifica_id, cliente_nombre, cliente_nif, total_con_iva, fecha')
      .eq('local_id', page.adminLocalId)
      .order('creado_el', { ascending: false }),
  // Price and date are given as the table writes them, so that a search can be typed the way they
  // are read on the screen.
  words: row => [
    row.numero_factura,
    row.cliente_nombre,
    row.cliente_nif,
    formatPrice(row.total_con_iva),
    shortDate(row.fecha),
  ],
})
/**
 * The row type is taken from the query above, so a column added to its select is known here too.
 * The rows may be missing until they are loaded.
 */
type Listed = NonNullable<typeof invoices.rows>[number]

const loadFacturas = () => invoices.load()

/**
 * The invoice's id is also the key that the button asks busyLabel for, so the row being downloaded
 * shows it and the others do not.
 */
const descargarFacturaPDF = (id: string) =>
  once(id, async () => {
    // An empty select fetches all columns. With maybeSingle, no matching row gives null data
    // without an error.
    const { data, error } = await backendClient
      .from('facturas_clientes')
      .select()
      .eq('id', id)
      .eq('local_id', page.adminLocalId)
      .maybeSingle()
    // Covers both a failed query, with its own message, and an id that was not found.
    if (!data) return showToast(error?.message ?? 'Factura no encontrada', 'error')
    // The failure is caught here, so the owner gets a plain sentence and the details go to the
    // console.
    await downloadInvoice(data, numberOf(data.rectifica_id)).catch(error => {
      console.error('El PDF no se ha podido hacer:', error)
      showToast('El PDF no se ha podido hacer. Vuelve a intentarlo.', 'error')
    })
  })

publish({ loadFacturas, descargarFacturaPDF })

/**
 * An invoice that corrects nothing has no rectifica_id and gives undefined, as does one whose
 * original is not among the rows.
 */
const numberOf = (id: Invoice['rectifica_id']) => invoices.rows?.find(row => row.id === id)?.numero_factura

export const facturas: View = {
  open: loadFacturas,
  draw: () => html`
    ${heading(
      'Facturas Emitidas',
      'Facturas generadas por clientes via QR del ticket',
      invoices.rows?.length
        ? html`<div class="flex w-full sm:w-72">${searchField(invoices, 'Buscar número, cliente...')}</div>`
        : nothing,
    )}
    ${tableView(invoices, {
      columns: {
        'N.º Factura': {
          width: '14rem',
          draw: invoice =>
            html`<span class="tabular-nums">${invoice.numero_factura}</span> ${correction(invoice)}`,
        },
        Cliente: { draw: ({ cliente_nombre }) => cliente_nombre || '—' },
        [country().taxId]: { width: '9rem', draw: ({ cliente_nif }) => cliente_nif || '—' },
        Total: {
          width: '7rem',
          kind: 'amount',
          phone: 'beside',
          draw: ({ total_con_iva }) => formatPrice(total_con_iva),
        },
        Fecha: { width: '6rem', kind: 'number', draw: ({ fecha }) => shortDate(fecha) },
        '': {
          width: '6rem',
          kind: 'buttons',
          draw: ({ id }) => html`<button class="btn" @click=${() => descargarFacturaPDF(id)}>
            ${busyLabel(id, html`${icon('download')} PDF`, 'PDF')}
          </button>`,
        },
      },
      empty: invoices.search
        ? 'Ninguna factura coincide con la búsqueda.'
        : 'Sin facturas emitidas. Los clientes pueden generar facturas escaneando el QR del ticket.',
      sign: 'request_quote',
    })}`,
}

/** An invoice whose ticket was taken back names its correction, and the other way round. */
function correction({ id, rectifica_id }: Listed) {
  // Looks first at what this invoice corrects, then for a row that points back to it. If F-9 holds
  // the id of F-5, F-9 reads "Rectifica la F-5" and F-5 reads "Rectificada por la F-9".
  const corrected = numberOf(rectifica_id)
  if (corrected) return html`<p class="text-sm font-normal">Rectifica la ${corrected}</p>`
  const by = invoices.rows?.find(row => row.rectifica_id === id)
  return by
    ? html`<p class="text-sm font-normal text-error">Rectificada por la ${by.numero_factura}</p>`
    : nothing
}
