/** The last orders that were sent. */
import { html, nothing } from 'lit-html'
import type { Rows } from '../../../../domain/rows.ts'
import { backendClient } from '../../backend/index.ts'
import { listView, newList, openDialog } from '../../kit/index.ts'
import { office } from '../state.ts'
import { buying } from './order.ts'
import { stateBadge } from './state-badge.ts'

/**
 * The embedded line ids serve only to be counted in `entry`, so the query asks for nothing else of
 * the lines.
 */
type Past = Rows['pedidos_cocina'] & { pedidos_lineas: { id: string }[] }

const past = newList<Past>({
  // Drafts are left out before the limit counts, so none takes one of the 20 places. The
  // restaurant is looked up at each read.
  read: () =>
    backendClient
      .from('pedidos_cocina')
      .embedding<Pick<Past, 'pedidos_lineas'>>()
      .select('*, pedidos_lineas(id)')
      .eq('local_id', office.restaurantId)
      .neq('estado', 'borrador')
      .order('creado_el', { ascending: false })
      .limit(20),
})

/**
 * The reading isn't waited for: the dialog opens at once, and `listView` draws from the shared
 * `past`.
 */
export function openHistorialPedidos() {
  past.load()
  return openDialog(close => ({
    title: 'Historial de pedidos',
    close: () => close(),
    size: 'large',
    body: listView(past, {
      draw: entry,
      look: 'grid gap-2 pb-4',
      empty: buying.how.words.noHistory,
      skeleton: 'h-20',
    }),
  }))
}

/**
 * Sending and receiving each get their date only once they have a time. The author appears only
 * where `isDetailed` is set.
 */
function entry({ creado_el, estado, pedidos_lineas, creado_por, enviado_el, recibido_el }: Past) {
  const { isDetailed } = buying.how
  const count = pedidos_lineas.length === 1 ? '1 línea' : `${pedidos_lineas.length} líneas`
  return html`<div class="rounded-box bg-base-200 p-3">
    <p class="flex items-center justify-between gap-2 text-lg font-semibold">
      ${isDetailed ? dayAndTime(creado_el) : longDay(creado_el)} ${stateBadge(estado)}
    </p>
    <p>${count}${isDetailed && creado_por ? ` · ${creado_por}` : nothing}</p>
    <p class="flex flex-wrap gap-x-4 text-sm opacity-80">
      ${enviado_el ? html`<span>Enviado: ${day(enviado_el)}</span>` : nothing}
      ${recibido_el ? html`<span>Recibido: ${day(recibido_el)}</span>` : nothing}
    </p>
  </div>`
}

/**
 * Without padding, as in "5/3/2026"; `longDay` writes the same day as "05/03/2026".
 */
const day = (time: string) => new Date(time).toLocaleDateString('es-ES')
/**
 * `as const` keeps '2-digit' and 'numeric' as literal types, which the date options demand.
 */
const inTwo = { day: '2-digit', month: '2-digit', year: 'numeric' } as const
const longDay = (time: string) => new Date(time).toLocaleDateString('es-ES', inTwo)
/** "05/03/2026, 14:07" */
const dayAndTime = (time: string) =>
  new Date(time).toLocaleString('es-ES', { ...inTwo, hour: '2-digit', minute: '2-digit' })
