/** The member's purchases: twenty at first, and more when asked for. */
import { html, nothing } from 'lit-html'
import type { Purchase } from '../../domain/club.ts'
import { formatPrice } from '../shared/currency.ts'
import { busyLabel, isBusy, once } from '../shared/kit/busy.ts'
import { loadMorePurchases } from './data.ts'
import { page } from './state.ts'

/**
 * Keyed by order.tipo exactly as it is stored, capitals and space included; entry falls back to 🧾
 * for a missing tipo or one not listed here.
 */
const signs: Record<string, string> = { Mesa: '🍽️', Domicilio: '🛵', 'Para Llevar': '🛍️' }

/**
 * The key 'history' is the one that isBusy and busyLabel ask about in the button below. Changed in
 * one place alone, the button would no longer show that a load is running.
 */
const showMore = () => once('history', loadMorePurchases)

export function history() {
  const { history, historyTotal, historyWrong } = page
  // A failed load with an empty list must get past this line, or the member would read that there
  // are no purchases and find no button to try again.
  if (!history.length && !historyWrong)
    return html`<p class="opacity-75">Aún no tienes compras registradas.</p>`
  // With 45 purchases in all and 20 in the list, 25 are left and the button says so. At zero the
  // button goes away, unless a load failed: then it stays as 'Reintentar', without the count.
  const left = historyTotal - history.length
  return html`
    <ul class="divide-y divide-base-300">${history.map(entry)}</ul>
    ${historyWrong ? html`<p class="text-sm text-error" role="alert">${historyWrong}</p>` : nothing}
    ${
      left > 0 || historyWrong
        ? html`<button class="btn h-11" ?disabled=${isBusy('history')} @click=${showMore}>
            ${busyLabel('history', historyWrong ? 'Reintentar' : `Ver más (${left} restantes)`, 'Cargando...')}
          </button>`
        : nothing
    }`
}

/** On the restaurant's clock, wherever the member is. */
const dateOf = ({ creado_el }: Purchase) =>
  new Date(creado_el).toLocaleDateString('es-ES', {
    day: 'numeric',
    month: 'short',
    year: 'numeric',
    timeZone: page.restaurant?.zona_horaria ?? undefined,
  })

const entry = (order: Purchase) => html`
  <li>
    <details class="group">
      <summary class="flex min-h-14 cursor-pointer list-none items-center gap-3 py-2">
        <span class="text-2xl" aria-hidden="true">${signs[order.tipo ?? ''] ?? '🧾'}</span>
        <span class="min-w-0 grow leading-tight">
          <b class="block font-medium">${order.tipo || 'Compra'}</b>
          <span class="text-sm opacity-75">${dateOf(order)}</span>
        </span>
        <span class="font-semibold tabular-nums">${formatPrice(order.total)}</span>
        <span class="transition-transform group-open:rotate-180" aria-hidden="true">⌄</span>
      </summary>
      <p class="pb-3 text-sm wrap-anywhere">${detail(order)}</p>
    </details>
  </li>`

const most = 6

/**
 * Eight items give six names and '… y 2 más'. Six give exactly six names, and four make others -2,
 * so the ending is added only above zero. It counts lines of the order, not units: 3× of one dish
 * is a single line.
 */
function detail({ items }: Pick<Purchase, 'items'>) {
  const named = items.slice(0, most).map(({ cantidad, nombre }) => `${cantidad}× ${nombre}`)
  const others = items.length - most
  return named.join(', ') + (others > 0 ? `… y ${others} más` : '')
}
