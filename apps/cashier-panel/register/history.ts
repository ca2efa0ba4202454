/** The last closings of the restaurant. Each opens its report. */
import { html, nothing } from 'lit-html'
import { type Closing, signed, whoseSales } from '../../../domain/tickets/register-tickets.ts'
import { stamp } from '../../../domain/tickets/texts.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { listView, newList, openDialog } from '../../shared/kit/index.ts'
import { showClosing } from '../../shared/sales/closing.ts'
import { printClosing } from './reports.ts'

/**
 * Lives as long as the page, so each opening of the dialog uses the same list. It holds the 60
 * latest closings of this restaurant, newest first; older ones are not reached from here.
 */
const closings = newList({
  read: () =>
    backendClient
      .from('cierre_caja')
      .select()
      .eq('local_id', restaurant.id)
      .order('cerrado_el', { ascending: false })
      .limit(60),
})

/**
 * Loads at every opening, so closings stored since the last look appear. The loading is not
 * awaited: the dialog opens at once.
 */
export function openHistorialCierres() {
  void closings.load()
  return openDialog(close => ({
    title: 'Historial de Cierres',
    size: 'large',
    close,
    body: html`
      <p class="mb-3">Clic en un cierre para ver el detalle e imprimirlo</p>
      ${listView(closings, { draw: entry, look: 'grid gap-2 pb-4', empty: 'No hay cierres registrados todavía.' })}`,
  }))
}

const day = { weekday: 'short', month: 'short' } as const

/**
 * The row already has the whole closing, so report and printing need no further reading. A
 * difference of null is shown as 0.
 */
const entry = (closing: Closing) => html`<button
  class="btn h-auto min-h-16 w-full justify-between gap-4 border-base-300 bg-base-100 py-2 text-left font-normal"
  @click=${() => showClosing(closing, () => printClosing(closing))}
>
  <span class="min-w-0">
    <span class="font-medium">${stamp(closing.cerrado_el, day)}</span>
    ${closing.cerrado_automaticamente ? html`<span class="badge">Auto</span>` : nothing}
    <span class="block truncate text-sm">
      👤 ${closing.cajero_nombre || '—'} • 🖥️ ${closing.terminal_id || 'Caja 1'}
      ${closing.notas ? `• 📝 ${shortened(closing.notas)}` : nothing}
    </span>
  </span>
  <span class="shrink-0 text-right">
    <span class="money block text-lg">${formatPrice(closing.total_ventas)}</span>
    <span class="block text-sm">${whoseSales}</span>
    ${difference(closing.diferencia ?? 0)}
  </span>
</button>`

/**
 * Exactly 20 characters stay whole; of 21, the first 20 are kept and the ellipsis follows.
 */
const shortened = (notes: string) => (notes.length > 20 ? `${notes.slice(0, 20)}…` : notes)

/**
 * More than expected, such as 3, is green; -3 is red; 0 is faded.
 */
const difference = (amount: number) => html`<span
  class="money text-sm ${amount > 0 ? 'text-success' : amount < 0 ? 'text-error' : 'opacity-70'}"
>${signed(amount, currency().decimals)}${currency().symbol}</span>`
