/** The amount as it stands on the ticket: without the restaurant's tax, and the tax. A tip is no sale. */
import { html } from 'lit-html'
import { roundMoney } from '../../../domain/money.ts'
import { currency, formatPrice } from '../../shared/currency.ts'

export function netAndTax(amount: number) {
  const { taxName, taxPct = 10, decimals } = currency()
  const net = roundMoney(amount / (1 + taxPct / 100), decimals)
  return html`<dl class="grid grid-cols-[auto_auto] gap-x-3 text-sm opacity-75 max-sm:gap-x-2 max-sm:text-xs">
    <dt>Subtotal Neto</dt><dd class="money text-right">${formatPrice(net)}</dd>
    <dt>${taxName} (${taxPct}%)</dt><dd class="money text-right">${formatPrice(amount - net)}</dd>
  </dl>`
}
