/** The invoices that guests have asked for with the code on their receipt. */
import { html, nothing } from 'lit-html'
import { shortDate } from '../../../domain/calendar.ts'
import type { Invoice } from '../../../domain/invoices/invoice.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { downloadInvoice } from '../../shared/invoice.ts'
import { busyLabel, listView, newList, once, searchField } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { heading } from '../heading.ts'
import { page } from '../state.ts'
import type { View } from '../view.ts'

const invoices = newList({
  read: () =>
    backendClient
      .from('facturas_clientes')
      .select('id, numero_factura, rectifica_id, cliente_nombre, cliente_nif, total_con_iva, fecha')
      .eq('local_id', page.adminLocalId)
      .order('creado_el', { ascending: false }),
  words: row => [
    row.numero_factura,
    row.cliente_nombre,
    row.cliente_nif,
    formatPrice(row.total_con_iva),
    shortDate(row.fecha),
  ],
})
type Listed = NonNullable<typeof invoices.rows>[number]

const loadFacturas = () => invoices.load()

const descargarFacturaPDF = (id: string) =>
  once(id, async () => {
    const { data, error } = await backendClient
      .from('facturas_clientes')
      .select()
      .eq('id', id)
      .eq('local_id', page.adminLocalId)
      .maybeSingle()
    if (!data) return showToast(error?.message ?? 'Factura no encontrada', 'error')
    await downloadInvoice(data, numberOf(data.rectifica_id)).catch(error => {
      console.error('El PDF no se ha podido hacer:', error)
      showToast('El PDF no se ha podido hacer. Vuelve a intentarlo.', 'error')
    })
  })

publish({ loadFacturas, descargarFacturaPDF })

const numberOf = (id: Invoice['rectifica_id']) => invoices.rows?.find(row => row.id === id)?.numero_factura

const columns =
  'grid grid-cols-[minmax(0,1fr)_auto] items-center gap-x-4 gap-y-1 px-4 lg:grid-cols-[14rem_minmax(0,1fr)_9rem_7rem_6rem_6rem]'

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
    ${
      invoices.rows?.length
        ? html`<div class="${columns} pb-2 text-sm opacity-75 max-lg:hidden" aria-hidden="true">
            <span>N.º Factura</span><span>Cliente</span><span>NIF</span>
            <span class="text-right">Total</span><span class="text-right">Fecha</span>
          </div>`
        : nothing
    }
    ${listView(invoices, {
      draw: row,
      look: 'grid gap-2',
      skeleton: 'h-16',
      empty: invoices.search
        ? 'Ninguna factura coincide con la búsqueda.'
        : 'Sin facturas emitidas. Los clientes pueden generar facturas escaneando el QR del ticket.',
      sign: 'request_quote',
    })}`,
}

const row = (invoice: Listed) => html`
  <article class="card ${columns} bg-base-100 py-3" aria-label=${invoice.numero_factura}>
    <div>
      <p class="font-medium tabular-nums">${invoice.numero_factura}</p>
      ${correction(invoice)}
    </div>
    <p class="min-w-0 wrap-anywhere max-lg:order-1">${invoice.cliente_nombre || '—'}</p>
    <p class="wrap-anywhere max-lg:order-1 max-lg:text-right">${invoice.cliente_nif || '—'}</p>
    <p class="money text-right">${formatPrice(invoice.total_con_iva)}</p>
    <p class="tabular-nums max-lg:order-1 lg:text-right">${shortDate(invoice.fecha)}</p>
    <button class="btn max-lg:order-1" @click=${() => descargarFacturaPDF(invoice.id)}>
      ${busyLabel(invoice.id, html`${icon('download')} PDF`, 'PDF')}
    </button>
  </article>`

/** What became of an invoice whose ticket was taken back. */
function correction({ id, rectifica_id }: Listed) {
  const corrected = numberOf(rectifica_id)
  if (corrected) return html`<p class="text-sm">Rectifica la ${corrected}</p>`
  const by = invoices.rows?.find(row => row.rectifica_id === id)
  return by ? html`<p class="text-sm text-error">Rectificada por la ${by.numero_factura}</p>` : nothing
}
