/** Alerts on supplier prices for the owner: in the summary, on the tab of the catalogue and in the sidebar. */
import { html, nothing } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { everyRestaurant, page } from '../state.ts'
import { gdMoney } from './money.ts'

/**
 * Keeps the price alerts and the number of unassigned document lines of one restaurant in memory,
 * and draws them as a banner, a list and a count. gdRefreshAlerts is what fills that memory, and
 * it asks for a redraw when done. The drawing functions read from it without fetching anything, so
 * they show the state of the last refresh.
 */
const most = 10

const alerts = {
  /** The latest products whose price has changed by more than the owner allows. */
  prices: [] as Pick<
    Rows['productos_catalogo'],
    'id' | 'nombre_display' | 'precio_ultimo' | 'precio_anterior' | 'ultima_variacion_pct'
  >[],
  /** How many lines of documents have no product yet. */
  pending: 0,
  isRead: false,
}

/**
 * At most ten prices are loaded, so this is not the full number: with 25 flagged products and 3
 * pending lines it gives 13.
 */
export const alertCount = () => alerts.prices.length + alerts.pending

/** To be called after whatever changes them. What cannot be read stays as it was. */
export const gdRefreshAlerts = oneAtATime(async () => {
  // The choice of all restaurants is no single local_id to ask by, so nothing is read and the
  // alerts stay as they were.
  if (page.adminLocalId === everyRestaurant.id) return
  // Neither query needs the other, so they run side by side. The second asks for a count without
  // any rows.
  const [prices, pending] = await Promise.all([
    backendClient
      .from('productos_catalogo')
      .select('id, nombre_display, precio_ultimo, precio_anterior, ultima_variacion_pct')
      .eq('local_id', page.adminLocalId)
      .eq('variacion_pendiente_revision', true)
      .order('actualizado_el', { ascending: false })
      .limit(most),
    backendClient
      .from('factura_linea_matches_pendientes')
      .select('id', { count: 'exact', head: true })
      .eq('local_id', page.adminLocalId)
      .eq('estado', 'pendiente'),
  ])
  // Each answer is judged by itself, so a failure of one does not hold back the other.
  if (prices.data) alerts.prices = prices.data
  if (!pending.error) alerts.pending = pending.count ?? 0
  // Becomes true once both queries have succeeded in the same run and then stays so; a later
  // failure does not bring the placeholder back.
  alerts.isRead ||= !prices.error && !pending.error
  redraw()
})

publish({ gdRefreshAlerts })

// ---------------------------------------------------------------- drawing

const catalogue = '#gestor-digital/catalogo'

/** In the head of the view, so that it is seen on every tab. */
export function alertBanner() {
  const { prices, pending } = alerts
  // A zero count leaves 0 in the array, which the filter removes. One price and three pending
  // lines read "1 subida de precio · 3 por revisar".
  const words = [
    prices.length && `${prices.length} ${prices.length === 1 ? 'subida' : 'subidas'} de precio`,
    pending && `${pending} por revisar`,
  ].filter(Boolean)
  return words.length
    ? html`<a class="btn bg-error/10 text-error" href=${catalogue}>${icon('warning')} ${words.join(' · ')} →</a>`
    : nothing
}

export function alertList() {
  const { prices, pending } = alerts
  // Until both have been read, an empty list may just mean that nothing is known yet, so the
  // reassuring words below have to wait. Alerts that did arrive are shown even if the other query
  // failed.
  if (!alertCount() && !alerts.isRead) return html`<div class="skeleton h-12" aria-busy="true"></div>`
  if (!alertCount())
    return html`<p class="opacity-75">
      Sin alertas por ahora. Sube facturas para empezar a detectar subidas de precio.
    </p>`
  // A fall brings its own minus from toFixed, so only the plus is added: 12.34 becomes "+12.3%"
  // and -4 becomes "-4.0%". A missing percentage counts as 0.
  return html`<ul class="grid gap-2">
    ${
      pending
        ? line(
            icon('search', 'text-warning'),
            `${pending} producto(s) pendiente(s) de asignar`,
            'Revísalos en el catálogo para activar el seguimiento de precios',
          )
        : nothing
    }
    ${prices.map(({ nombre_display, precio_anterior, precio_ultimo, ultima_variacion_pct }) => {
      const change = ultima_variacion_pct ?? 0
      const isRise = change > 0
      const colour = isRise ? 'text-error' : 'text-success'
      return line(
        icon(isRise ? 'trending_up' : 'trending_down', colour),
        nombre_display,
        `${gdMoney(precio_anterior)} → ${gdMoney(precio_ultimo)}`,
        html`<b class="money ${colour}">${isRise ? '+' : ''}${change.toFixed(1)}%</b>`,
      )
    })}
  </ul>`
}

/**
 * The whole row links to the catalogue. The last argument may be left out, as for the pending
 * lines, which have no percentage to show.
 */
const line = (sign: unknown, title: string, more: string, end: unknown = nothing) => html`
  <li>
    <a class="flex min-h-11 items-center gap-3 rounded-field bg-base-200 px-3 py-2 hover:bg-base-300" href=${catalogue}>
      ${sign}
      <span class="min-w-0 flex-1">
        <span class="block font-medium wrap-anywhere">${title}</span>
        <span class="block text-sm opacity-75">${more}</span>
      </span>
      ${end}
    </a>
  </li>`
