/** The closing of a till as its report, on the screen and to the boss. */
import { html, nothing } from 'lit-html'
import { closingMessage } from '../../../domain/tickets/closing-message.ts'
import { type Closing, closingSections, stamp } from '../../../domain/tickets/register-tickets.ts'
import { serviceTime } from '../clock.ts'
import { currency, formatPrice } from '../currency.ts'
import { once, openDialog } from '../kit/index.ts'
import { whatsApp } from '../whatsapp.ts'

/** Opens the conversation with the boss, the message written. */
export function whatsAppLink(closing: Closing) {
  const phone = (closing.telefono_jefe ?? '').replace(/\D/g, '').replace(/^00/, '')
  return phone && whatsApp(phone, closingMessage(closing, formatPrice, new Date(serviceTime())))
}

/** The time is the device's unless the closing says which is the restaurant's. */
export const showClosing = (closing: Closing & { zona_horaria?: string }, print: () => Promise<unknown>) =>
  openDialog(close => ({
    title: `Cierre de caja — ${stamp(closing.cerrado_el, { timeZone: closing.zona_horaria })}`,
    size: 'large',
    close,
    body: html`
      <p class="mb-3">👤 ${closing.cajero_nombre || '—'} • 🖥️ ${closing.terminal_id || 'Caja 1'}</p>
      <div class="gap-10 sm:columns-2">${closingSections(closing).map(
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
      <button class="btn btn-primary btn-xl flex-1" @click=${() => once(closing, print)}>
        Imprimir
      </button>`,
  }))
