/** Unpaid bills keep the last register from being closed: the way back to charge them, or to cancel them all. */
import { html, nothing } from 'lit-html'
import { tableLabel } from '../../../domain/tables.ts'
import type { Unpaid, UnpaidOrder, UnpaidTable } from '../../../domain/till.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { fetchData } from '../../shared/dining-room/data.ts'
import { busyLabel, confirmDelete, isBusy, once, openDialog } from '../../shared/kit/index.ts'
import { codeOf } from '../boards/life.ts'
import { mostrarNotificacion } from '../notice.ts'

/**
 * Counts entries and ignores the total, so a table or order with an amount of 0 still counts as
 * unpaid.
 */
export const isUnpaid = ({ mesas, pedidos }: Unpaid) => mesas.length + pedidos.length > 0

/** `opening` is the register that somebody wants to close. Answers true once nothing is left to be paid. */
export const _showCajaBlockedModal = (opening: string, unpaid: Unpaid) =>
  openDialog<true>(close => ({
    title: 'No se puede cerrar caja',
    size: 'large',
    close,
    body: html`
      <p class="mb-1 text-sm font-semibold text-error">Acción bloqueada</p>
      <p>Hay mesas u órdenes pendientes de cobro. Cobra todos los pedidos antes de cerrar la caja.</p>
      <p class="flex items-baseline justify-between gap-4 py-3">
        <b>${counted(unpaid)}</b>
        <span>Total pendiente <b class="money text-3xl">${formatPrice(unpaid.total)}</b></span>
      </p>
      <ul class="columns-1 gap-8 pb-3 sm:columns-2">
        ${unpaid.mesas.map(tableRow)} ${unpaid.pedidos.map(orderRow)}
      </ul>`,
    actions: html`
      ${
        hasGhosts(unpaid)
          ? html`<button
              class="btn btn-xl h-auto min-h-14 flex-1 py-1 text-base"
              aria-busy=${isBusy('clearing')}
              @click=${async () => (await _forceCloseCaja(opening, unpaid)) && close(true)}
            >
              ${busyLabel('clearing', 'Cancelar fantasmas y cerrar caja', 'Cancelando…')}
            </button>`
          : nothing
      }
      <button class="btn btn-primary btn-xl h-auto min-h-14 flex-1 py-1 text-base" @click=${() => close()}>
        Entendido — volver a cobrar
      </button>`,
  }))

/** "14 mesas y 1 pedido sin cobrar" */
function counted({ mesas, pedidos }: Unpaid) {
  // A count of 0 gives an empty string, which the filter below drops: 0 mesas and 3 pedidos read
  // "3 pedidos sin cobrar", with no stray " y ". The plural just adds an s, so a new word has to
  // form its plural that way.
  const units = (count: number, what: string) => (count ? `${count} ${what}${count > 1 ? 's' : ''}` : '')
  // Expects at least one entry in either list, which is what isUnpaid tests; otherwise no number
  // would stand before "sin cobrar".
  return `${[units(mesas.length, 'mesa'), units(pedidos.length, 'pedido')].filter(Boolean).join(' y ')} sin cobrar`
}

/**
 * tableLabel reads the number from numero_mesa, while the unpaid list calls it numero, hence the
 * small object.
 */
const tableRow = ({ numero, importe }: UnpaidTable) =>
  row(`Mesa ${tableLabel({ numero_mesa: numero })}`, importe)

/**
 * Takes the order whole, since codeOf needs it and not just the fields shown here.
 */
const orderRow = (order: UnpaidOrder) => {
  const { tipo, nombre, importe, repartidor, pagado } = order
  // The rider's hint comes first: an order with a repartidor shows it even if pagado is set too.
  // With neither, the third argument is falsy and the row stays without a hint.
  return row(
    `${tipo} · ${nombre || 'Sin nombre'} ${codeOf(order)}`,
    importe,
    repartidor
      ? `${repartidor} tiene el dinero: confirma el cobro`
      : pagado && 'Cambió después de pagarlo: lo que falta sigue por cobrar',
  )
}

/**
 * Used by tables and orders alike. A falsy hint leaves out the second paragraph altogether, so
 * tables, which pass none, have a single line.
 */
const row = (what: string, amount: number, hint: string | false = false) => html`
  <li class="break-inside-avoid border-b border-base-200 py-2.5">
    <p class="flex justify-between gap-4">
      <span class="min-w-0 truncate font-medium">${what}</span> <span class="money">${formatPrice(amount)}</span>
    </p>
    ${hint ? html`<p class="text-sm text-error">${hint}</p>` : nothing}
  </li>`

/** The money that a rider has is no ghost. */
const hasGhosts = ({ mesas, pedidos }: Unpaid) =>
  mesas.length > 0 || pedidos.some(({ repartidor }) => !repartidor)

/**
 * Answers true only after the cashier has agreed and the backend has reported no error. The dialog
 * closes with true on that answer alone; after a refusal or an error it stays open, and the button
 * can be used again.
 */
async function _forceCloseCaja(opening: string, unpaid: Unpaid) {
  const agreed = await confirmDelete(
    '¿Cancelar todas las comandas pendientes (fantasmas) y liberar las mesas? Esta acción NO se puede deshacer.',
    '🧹',
    'Forzar cierre',
  )
  if (!agreed) return false
  return once('clearing', async () => {
    // Sends back the very list that the dialog was showing, beside the id of the register, so the
    // backend is told what the cashier had seen when agreeing.
    const { error } = await backendClient.rpc('rpc_cancelar_pendientes', {
      p_apertura_id: opening,
      p_visto: unpaid,
    })
    // The fresh data is awaited before the answer, so the dialog does not close until fetchData
    // has finished.
    if (error) mostrarNotificacion(`❌ Error al limpiar: ${error.message}`, 'error')
    else await fetchData()
    return !error
  })
}
