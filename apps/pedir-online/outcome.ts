/** The outcome, as the guest reads it once it is known what became of the order and its money. */
import { html, nothing } from 'lit-html'
import { refundInWords } from '../../domain/web-orders.ts'
import { formatPrice } from '../shared/currency.ts'
import { redraw } from '../shared/draw.ts'
import { closeDialogs, openDialog } from '../shared/modal.ts'
import { clearCart } from './cart.ts'
import { dayName } from './day-name.ts'
import { loadMember } from './member.ts'
import { receipt } from './receipt.ts'
import { isToldNow, type Standing } from './sent-order.ts'
import { page } from './state.ts'

/**
 * Every way back from the card ends here: the payment's return, a look from another tab, and the
 * page shown again by the back button. The waiting dialog of the payment has no button, so
 * closeDialogs has to take it away first.
 */
export function showOutcome(standing: Standing) {
  // Not a mere question: it also takes the order out of the phone's storage, so a second call for
  // the same order answers false. Ask once and keep the answer.
  const isNews = isToldNow(standing)
  closeDialogs()
  // Only a paid order that is told for the first time empties the cart. If another tab has told it
  // already, the cart may hold the guest's next order.
  if (isNews && standing.estado === 'recibido') {
    clearCart()
    page.cashbackAmount = 0
    // Not waited for: the dialog opens at once, and the redraw brings the new points and balance
    // into the header when they arrive.
    loadMember().then(redraw)
  }
  return showStanding(standing)
}

/**
 * An order opened from a mail comes straight here, past showOutcome, so neither the cart nor the
 * kept order is touched.
 */
export const showStanding = (standing: Standing) =>
  standing.estado === 'recibido' ? showSuccess(standing) : showRefusal(standing)

/** The dialog closes by its button alone. */
const showSuccess = ({ puntos_ganados: puntos, cashback_ganado: cashback, hora, recibo }: Standing) =>
  openDialog(close => ({
    title: '¡Pedido recibido!',
    size: 'small',
    body: html`<div class="grid justify-items-center gap-3 py-2 text-center">
      <p class="text-6xl" aria-hidden="true">✅</p>
      <p>${hora ? `Pago confirmado. Tu pedido es para ${dayAndTime(hora)}.` : 'Pago confirmado. Pedido enviado a cocina.'}</p>
      ${
        puntos || cashback
          ? html`<p class="text-lg font-semibold text-success">
              ${[puntos > 0 && `+${puntos} puntos`, cashback > 0 && `+${formatPrice(cashback)} cashback`].filter(Boolean).join(' · ')}
            </p>`
          : nothing
      }
      ${recibo ? receipt(recibo) : nothing}
    </div>`,
    actions: html`<button class="btn btn-primary h-12 w-full text-base" @click=${() => close()}>Hacer otro pedido</button>`,
  }))

/** The cart stays: the guest may leave out what is gone. */
const showRefusal = ({ estado, en_caja, importe, motivo }: Standing) =>
  openDialog(close => ({
    title: 'No hemos podido hacer tu pedido',
    size: 'small',
    close,
    body: html`<div class="grid gap-3 py-2">
      ${motivo ? html`<p class="font-medium wrap-anywhere">${motivo}</p>` : nothing}
      <p>
        ${refundInWords(estado === 'devuelto' && importe ? formatPrice(importe) : null, en_caja)}
      </p>
    </div>`,
    actions: html`<button class="btn btn-primary h-12 w-full text-base" @click=${() => close()}>Entendido</button>`,
  }))

/**
 * "2027-01-31T13:00" becomes "dom 31/1 a las 13:00", or "hoy a las 13:00" on that very day. The
 * time is shown as written, with no change of zone.
 */
function dayAndTime(hour: string) {
  const [day, time] = hour.split('T')
  return `${dayName(day).toLowerCase()} a las ${time}`
}
