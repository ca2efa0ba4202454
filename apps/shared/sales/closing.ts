/** The closing of a till as its report, on the screen and to the boss. */
import { html, nothing } from 'lit-html'
import { otherWays } from '../../../domain/countries.ts'
import type { Functions } from '../../../domain/rows.ts'
import { closingMessage } from '../../../domain/tickets/closing-message.ts'
import { type Closing, closingSections, type ReportMoney } from '../../../domain/tickets/register-tickets.ts'
import { stamp } from '../../../domain/tickets/texts.ts'
import { serviceTime } from '../clock.ts'
import { country, currency } from '../currency.ts'
import { once, openDialog } from '../kit/index.ts'
import { whatsApp } from '../whatsapp.ts'
import { amountIn } from './money.ts'

/** With the clock and the currency of its restaurant; without them, those of the page hold. */
export type ClosingOfTill = Functions['cierres_caja']['answer']['cierres'][number]

/**
 * All four fields are optional, so a closing that lacks its currency is accepted, and
 * `reportMoneyOf` can even be called with nothing.
 */
type Money = Partial<Pick<ClosingOfTill, 'simbolo' | 'decimales' | 'moneda' | 'impuesto'>>

/**
 * `zona_horaria` serves only the time in the dialog's title; the amounts depend on the fields of
 * `Money`.
 */
type Reported = Closing & Partial<Pick<ClosingOfTill, 'zona_horaria'>> & Money

/**
 * Each field falls back on its own and only when it is missing. `decimales: 0` therefore stays 0,
 * and 12 is written as "12" with its symbol; the 2 holds only where neither the closing nor the
 * page says how many decimals there are.
 */
const moneyOf = ({ simbolo = currency().symbol, decimales = currency().decimals ?? 2 }: Money) => ({
  simbolo,
  decimales,
})

/** As the report writes it. */
export const reportMoneyOf = (closing: Money = {}): ReportMoney => ({
  code: closing.moneda ?? currency().code,
  taxName: closing.impuesto ?? currency().taxName,
  decimals: moneyOf(closing).decimales,
  others: otherWays(country()),
})

/** Opens the conversation with the boss, the message written. */
export function whatsAppLink(closing: Reported) {
  // Without a number, or with nothing but spaces, the result is falsy and no message is composed.
  const phone = closing.telefono_jefe?.trim()
  const price = (amount: number) => amountIn(moneyOf(closing), amount)
  // The moment is read when the link is built, that is when the dialog is drawn, not when it is
  // tapped.
  return phone && whatsApp(phone, closingMessage(closing, price, new Date(serviceTime()), country()))
}

/**
 * A line's value decides how it is written: undefined leaves the cell empty, a number goes through
 * `amountIn`, and text only gets the symbol added, so "5" becomes "5€". The test is for undefined
 * and not for falsy, so that a zero still shows as an amount. `print` comes from the caller and
 * runs under `once` with the closing as its key.
 */
export const showClosing = (closing: Reported, print: () => Promise<unknown>) =>
  openDialog(close => ({
    title: `Cierre de caja — ${stamp(closing.cerrado_el, { timeZone: closing.zona_horaria })}`,
    size: 'large',
    close,
    body: html`
      <p class="mb-3">👤 ${closing.cajero_nombre || '—'} • 🖥️ ${closing.terminal_id || 'Caja 1'}</p>
      <div class="gap-10 sm:columns-2">${closingSections(closing, reportMoneyOf(closing)).map(
        section => html`<dl class="break-inside-avoid border-t border-base-300 py-2">
          ${section.map(
            ({ label, value, strong }) => html`<div
              class="flex justify-between gap-4 py-0.5 whitespace-pre ${strong ? 'font-bold' : ''}"
            >
              <dt>${label}</dt>
              <dd class="money">${value === undefined ? '' : typeof value === 'number' ? amountIn(moneyOf(closing), value) : value + moneyOf(closing).simbolo}</dd>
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
