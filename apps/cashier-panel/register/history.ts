/** The closings of the restaurant: the last ones in a list, and one of them as its report. */
import { html, nothing } from 'lit-html'
import { type Closing, closingSections, signed, stamp } from '../../../domain/tickets/register-tickets.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { listView, newList, once, openDialog } from '../../shared/kit/index.ts'
import { printClosing, whatsAppLink } from './reports.ts'

const closings = newList({
  read: () =>
    backendClient
      .from('cierre_caja')
      .select()
      .eq('local_id', restaurant.id)
      .order('cerrado_el', { ascending: false })
      .limit(60),
})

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

const entry = (closing: Closing) => html`<button
  class="btn h-auto min-h-16 w-full justify-between gap-4 border-base-300 bg-base-100 py-2 text-left font-normal"
  @click=${() => showClosing(closing)}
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
    ${difference(closing.diferencia ?? 0)}
  </span>
</button>`

const shortened = (notes: string) => (notes.length > 20 ? `${notes.slice(0, 20)}…` : notes)

const difference = (amount: number) => html`<span
  class="money text-sm ${amount > 0 ? 'text-success' : amount < 0 ? 'text-error' : 'opacity-70'}"
>${signed(amount)}${currency().symbol}</span>`

// ---------------------------------------------------------------- one of them

export const showClosing = (closing: Closing) =>
  openDialog(close => ({
    title: `Cierre de caja — ${stamp(closing.cerrado_el)}`,
    size: 'large',
    close,
    body: html`
      <p class="mb-3">👤 ${closing.cajero_nombre || '—'} • 🖥️ ${closing.terminal_id || 'Caja 1'}</p>
      <div class="columns-2 gap-10">${closingSections(closing).map(
        section => html`<dl class="break-inside-avoid border-t border-base-300 py-2">
          ${section.map(
            ({ label, value, strong }) => html`<div
              class="flex justify-between gap-4 py-0.5 whitespace-pre ${strong ? 'font-bold' : ''}"
            >
              <dt>${label}</dt>
              <dd class="money">${value === undefined ? '' : typeof value === 'number' ? formatPrice(value) : value + currency().symbol}</dd>
            </div>`,
          )}
        </dl>`,
      )}</div>
      ${closing.notas ? html`<p class="border-t border-base-300 py-2 wrap-break-word whitespace-pre-line">${closing.notas}</p>` : nothing}`,
    actions: html`
      ${
        closing.telefono_jefe
          ? html`<a class="btn btn-xl flex-1" href=${whatsAppLink(closing)} target="_blank" rel="noopener">WhatsApp</a>`
          : nothing
      }
      <button class="btn btn-primary btn-xl flex-1" @click=${() => once(closing, () => printClosing(closing))}>
        Imprimir
      </button>`,
  }))
