/** What keeps the register from being closed: the way back to charge it, or to cancel all of it. */
import { html, nothing } from 'lit-html'
import type { TillSummary } from '../../../domain/till.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { fetchData } from '../../shared/dining-room/data.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { busyLabel, confirmDelete, isBusy, once, openDialog } from '../../shared/kit/index.ts'
import { codeOf } from '../boards/life.ts'
import { mostrarNotificacion } from '../notice.ts'

type Unpaid = TillSummary['pendientes']

export const isUnpaid = ({ mesas, comandas }: Unpaid) => mesas.length + comandas > 0

/** Answers true once nothing is left to be paid. */
export const _showCajaBlockedModal = (unpaid: Unpaid) =>
  openDialog<true>(close => ({
    title: 'No se puede cerrar caja',
    close,
    body: html`
      <p class="mb-1 text-sm font-semibold text-error">Acción bloqueada</p>
      <p class="mb-4">
        Hay mesas u órdenes pendientes de cobro. Cobra todos los pedidos antes de cerrar la caja.
      </p>
      <ul class="max-h-72 divide-y divide-base-200 overflow-y-auto">
        ${unpaid.mesas.map(number => row(`Mesa ${number}`))}
        ${orders(unpaid.domicilios - unpaid.con_repartidor.length, 'de domicilio')}
        ${orders(unpaid.para_llevar, 'para llevar')}
        ${unpaid.con_repartidor.map(({ id, repartidor, importe }) =>
          row(
            `Domicilio ${codeOf({ id })}: ${repartidor || 'el repartidor'} tiene ${formatPrice(importe)}`,
            'Confirma el cobro',
          ),
        )}
      </ul>
      ${
        unpaid.total > 0
          ? html`<p class="mt-4 flex items-baseline justify-between">
              Total pendiente <b class="money text-3xl">${formatPrice(unpaid.total)}</b>
            </p>`
          : nothing
      }`,
    actions: html`
      ${
        hasGhosts(unpaid)
          ? html`<button
              class="btn btn-xl h-auto min-h-14 flex-1 py-1 text-base"
              aria-busy=${isBusy('clearing')}
              @click=${async () => (await _forceCloseCaja(unpaid)) && close(true)}
            >
              ${busyLabel('clearing', 'Cancelar fantasmas y cerrar caja', 'Cancelando…')}
            </button>`
          : nothing
      }
      <button class="btn btn-primary btn-xl h-auto min-h-14 flex-1 py-1 text-base" @click=${() => close()}>
        Entendido — volver a cobrar
      </button>`,
  }))

const row = (what: string, state = 'Sin cobrar') => html`<li class="flex justify-between gap-4 py-3">
  <span class="font-medium">${what}</span><span class="text-error">${state}</span>
</li>`

const orders = (count: number, kind: string) =>
  count ? row(`${count} ${count > 1 ? 'pedidos' : 'pedido'} ${kind}`) : nothing

/** The money that a rider has is no ghost. */
const hasGhosts = ({ mesas, comandas, con_repartidor }: Unpaid) =>
  mesas.length > 0 || comandas > con_repartidor.length

async function _forceCloseCaja({ visto_el }: Unpaid) {
  const agreed = await confirmDelete(
    '¿Cancelar todas las comandas pendientes (fantasmas) y liberar las mesas? Esta acción NO se puede deshacer.',
    '🧹',
    'Forzar cierre',
  )
  if (!agreed) return false
  return once('clearing', async () => {
    const { error } = await backendClient.rpc('rpc_cancelar_pendientes', {
      p_local_id: restaurant.id,
      p_visto_el: visto_el,
    })
    if (error) mostrarNotificacion(`❌ Error al limpiar: ${error.message}`, 'error')
    else await fetchData()
    return !error
  })
}
