/** How much of a member's cashback the order takes. */
import { html, nothing } from 'lit-html'
import { asMuchAs } from '../../../domain/countries.ts'
import { cashbackCap } from '../../../domain/web-orders.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { cashbackSpent, page, usableCashback } from '../state.ts'
import { chip } from './chip.ts'

/**
 * Called at each draw, so the euro steps are turned into the currency that the page has then, not
 * when the module loads.
 */
const steps = () => [5, 10, 15, 20, 30, 50].map(euros => asMuchAs(euros, currency().code))

/**
 * With 12 usable, the steps 5 and 10 stay and the last chip offers the whole 12. With 0 usable,
 * «No usar» is left alone.
 */
export function cashback() {
  const { cliente } = page
  if (!cliente?.id || cliente.saldo_cashback <= 0) return nothing
  const most = usableCashback()
  return html`<section class="grid gap-2">
    <h3 class="font-semibold">Usar mi cashback</h3>
    <p class="text-sm opacity-75">Saldo: ${formatPrice(cliente.saldo_cashback)} · Máx por pedido: ${formatPrice(cashbackCap(currency().code))}</p>
    <div class="flex flex-wrap gap-2">
      ${option('No usar', 0)}
      ${steps()
        .filter(step => step <= most)
        .map(step => option(`${step}${currency().symbol}`, step))}
      ${most > 0 ? option(`Máximo (${formatPrice(most)})`, most) : nothing}
    </div>
  </section>`
}

/**
 * The lit chip is judged by cashbackSpent(), the same figure that the checkout's sum subtracts, so
 * the two agree.
 */
const option = (words: string, amount: number) =>
  chip(words, cashbackSpent() === amount, () => {
    page.cashbackAmount = amount
    redraw()
  })
