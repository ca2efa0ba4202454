/** A button that pays, with its amount on it. */
import { html, nothing } from 'lit-html'
import { formatPrice } from '../../shared/currency.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, isBusy } from '../../shared/kit/busy.ts'
import { showToast } from '../../shared/toast.ts'
import type { Charge } from './amounts.ts'
import { pay } from './checkout.ts'

/** How long an amount has to stand before it can be paid: a finger on its way cannot stop. */
const settled = 700

const shown = new Map<string, { amount: number; since: number }>()

/** Takes note of when the amount on a button has last changed. */
function noteAmount(id: string, amount: number) {
  const before = shown.get(id)
  if (before?.amount !== amount) shown.set(id, { amount, since: before ? Date.now() : 0 })
}

/** The guest's own tap has changed the amount on this button: it can be paid at once. */
export const expectNewAmount = (id: string) => shown.delete(id)

interface PayButton {
  id: string
  label: string
  sign: string
  /** None: the button is closed. */
  charge: Charge | null
  look?: string
  /** The words already say the amount. */
  alone?: boolean
}

export function payButton({ id, label, sign, charge, look = 'btn-primary', alone = false }: PayButton) {
  if (charge) noteAmount(id, charge.amount)
  const tap = () => {
    if (!charge || isBusy('pay')) return
    if (Date.now() - (shown.get(id)?.since ?? 0) < settled)
      return showToast('La cuenta acaba de cambiar. Mira el importe nuevo.', 'warning')
    pay(charge, id)
  }
  return html`<button
    id=${id}
    class="btn ${look} h-auto min-h-14 min-w-0 flex-1 flex-col gap-0 px-1 py-1.5 leading-tight"
    type="button"
    ?disabled=${!charge || (isBusy('pay') && !isBusy(id))}
    @click=${tap}
  >
    <span class="flex items-center gap-1 ${alone ? 'text-base' : 'text-sm'}">${busyLabel(id, html`${icon(sign, 'text-xl')}${label}`, 'Procesando...')}</span>
    ${charge && !alone ? html`<span class="text-lg font-bold tabular-nums">${formatPrice(charge.amount)}</span>` : nothing}
  </button>`
}
