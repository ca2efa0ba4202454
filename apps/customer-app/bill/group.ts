/** The guests who have paid, while the bill is divided among them. */
import { html, nothing } from 'lit-html'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { type Diner, page } from '../state.ts'
import { dinersOfParts } from './amounts.ts'
import { openPaymentHub } from './hub.ts'

/**
 * The ratio and the rows use the same guests and the same test, so they cannot disagree: with four
 * guests, one of them on a part, it says 1/4 and ticks one row.
 */
export function groupPayments(bill: TableBill) {
  const diners = dinersOfParts(bill)
  // One part bearing the guest's id is enough, so somebody who has paid two parts still counts
  // once. The comparison with true turns the undefined of a bill without a division into false.
  const hasPaid = ({ id }: Diner) =>
    bill.division?.partes.some(({ comensal_id }) => comensal_id === id) === true
  return html`<section id="group-payment-status" class="rounded-box bg-base-200 p-3" aria-label="Pago en grupo">
    <p class="flex justify-between pb-1 font-semibold">
      <span>A partes iguales</span><span id="group-payment-ratio" class="whitespace-nowrap">${diners.filter(hasPaid).length}/${diners.length} PAGADOS</span>
    </p>
    <ul id="group-payment-list" class="grid grid-cols-1 gap-2">${diners.map(diner => person(diner, hasPaid(diner)))}</ul>
  </section>`
}

/** `hasPaid` a part of this division: an earlier coffee is none. */
function person({ id, nombre }: Diner, hasPaid: boolean) {
  const isMe = id === page.now.yo
  // Spreading the name splits it by code points, so an emoji at its start is not cut in half;
  // "Marta" gives MA. The button stands only in the guest's own row, and only until they have
  // paid.
  return html`<li class="flex items-center gap-2">
    <span class="grid size-9 shrink-0 place-items-center rounded-full bg-base-300 text-sm font-bold ${isMe ? 'ring-2 ring-primary' : ''}">${[...nombre].slice(0, 2).join('').toUpperCase()}</span>
    <span class="min-w-0 flex-1">
      <span class="block truncate">${nombre}${isMe ? ' (Tú)' : ''}</span>
      <span class="block text-sm">${hasPaid ? '✅ PAGADO' : '🕒 PENDIENTE'}</span>
    </span>
    ${isMe && !hasPaid ? html`<button class="btn btn-primary btn-sm" type="button" @click=${() => openPaymentHub()}>Pagar</button>` : nothing}
  </li>`
}
