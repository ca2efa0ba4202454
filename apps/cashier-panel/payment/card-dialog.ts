/** The dialog while a card is charged on the terminal. */
import { html, nothing } from 'lit-html'
import { formatPrice } from '../../shared/currency.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, confirmDelete, isBusy, modal, once } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { discardCharge } from './card-terminal.ts'
import { placeOf } from './checkout.ts'
import type { Payment } from './payment.ts'

const models: Record<string, string> = { go2: 'myPOS Go 2', combo: 'myPOS Go Combo', ultra: 'myPOS Ultra' }
/**
 * A restaurant with no model set counts as go2. A model that is set but not in the list gets the
 * general name.
 */
const modelName = () => models[restaurant.payments.mypos_model ?? 'go2'] ?? 'myPOS Terminal'

/**
 * What the dialog can set off. It leaves the steps of the payment to whoever passes these in.
 */
interface Ways {
  /**
   * Serves the dialog's own closing as well as the buttons Cancelar and Entendido.
   */
  close: () => void
  /** The cashier has seen on the terminal that nothing was charged. */
  gaveUp: () => void
  /** Charges the card once more. */
  retry: () => void
  /** Registers the payment without the terminal. */
  byHand: () => void
}

/**
 * Draws one of four states from the payment. Step "paid" shows the approval, "agreeing" shows a
 * refusal or a terminal that is not set up, and every other step counts as waiting. The buttons
 * follow the same order of cases, so a new step would show the waiting text with its cancel button
 * until it is handled in both places.
 */
export function cardDialog(payment: Payment, { close, gaveUp, retry, byHand }: Ways) {
  const { checkout, step } = payment
  // Trying again makes no sense without a terminal, so this case leaves out the retry and offers
  // only the payment by hand.
  const isUnset = payment.refusal === 'no_terminal'
  const content =
    step === 'paid'
      ? accepted(payment)
      : step !== 'agreeing'
        ? waiting(payment)
        : isUnset
          ? unset
          : declined(payment)
  // An approval in time needs no button. A late one does, because the cashier had already given
  // the charge up and has to take note that the card paid.
  return modal({
    title: 'Pago con Terminal',
    close,
    body: html`
      <p class="opacity-70">${modelName()} · ${placeOf(checkout)}</p>
      <p class="pt-4 text-center text-sm font-medium opacity-70">Importe a cobrar</p>
      <p class="money pb-4 text-center text-6xl" aria-live="polite">${formatPrice(checkout.amount)}</p>
      <div class="grid min-h-40 content-center justify-items-center gap-2 text-center" role="status">${content}</div>`,
    actions:
      step === 'paid'
        ? payment.isLate
          ? html`<button class="btn btn-primary btn-xl btn-block" @click=${close}>Entendido</button>`
          : nothing
        : step === 'agreeing'
          ? otherWays(payment, isUnset)
          : cancel(payment, gaveUp),
  })

  // Declared inside cardDialog to reach close, byHand and retry; as a function declaration it can
  // be used above its place. A void payment blocks both ways of charging, but Cancelar still
  // works.
  function otherWays({ isVoid }: Payment, isUnset: boolean) {
    const words = isUnset ? 'Registrar pago manual (sin terminal)' : 'Pago manual'
    return html`
      <button class="btn btn-xl text-base" @click=${close}>Cancelar</button>
      <button class="btn btn-xl flex-1 text-base" ?disabled=${isVoid} @click=${byHand}>${words}</button>
      ${
        isUnset
          ? nothing
          : html`<button class="btn btn-primary btn-xl flex-1 text-base" ?disabled=${isVoid} @click=${retry}>
              Reintentar
            </button>`
      }`
  }
}

/**
 * While "paying", the guest is asked for the card. In any other waiting step the outcome is open,
 * so the text warns against charging in another way: the card may still pay, and the guest would
 * have paid twice.
 */
const waiting = ({ step }: Payment) => html`
  <span class="loading loading-spinner loading-lg"></span>
  <p class="text-lg font-semibold">
    ${step === 'paying' ? 'Enviando al terminal...' : 'El terminal todavía no ha contestado'}
  </p>
  <p>
    ${
      step === 'paying'
        ? 'El cliente debe pasar la tarjeta o acercar el móvil al datáfono'
        : 'No cobres de otra forma. Se sigue preguntando: si el cliente paga, el cobro se registra solo.'
    }
  </p>`

/** Only the terminal knows whether the card was charged, so the cashier looks there first. */
const cancel = (payment: Payment, gaveUp: () => void) => html`
  <button class="btn btn-xl text-base" ?disabled=${isBusy(payment)} @click=${() => discard(payment, gaveUp)}>
    ${busyLabel(payment, 'Cancelar', 'Cancelando…')}
  </button>`

/**
 * Gives the charge up in a fixed order: the cashier confirms, the backend is told, and only after
 * an answer without an error does gaveUp run. If telling fails, the dialog goes on waiting, since
 * the charge may still be alive.
 */
async function discard(payment: Payment, gaveUp: () => void) {
  const question = 'Cancela el cobro en el datáfono y mira qué pone allí.\n\n¿Seguro que no ha cobrado?'
  if (!(await confirmDelete(question, '💳', 'No ha cobrado'))) return
  // The payment is the key here and in cancel, so the button is disabled and reads "Cancelando…"
  // until the answer is there.
  const answer = await once(payment, () => discardCharge(payment))
  // With no answer at all neither branch runs, and the payment stays as it is.
  if (answer?.error) mostrarNotificacion(`No se pudo cancelar. ${answer.error.message}`, 'error')
  else if (answer) gaveUp()
}

/**
 * The transaction number appears only beside an authorisation code. With code A1 and number T9 the
 * line reads "Auth: A1 · Tx: T9"; without a code the whole line is left out.
 */
const accepted = ({ checkout, card, isLate }: Payment) => html`
  ${icon('check_circle', 'text-6xl text-success')}
  <p class="text-xl font-bold">¡Pago aprobado!</p>
  <p>${formatPrice(checkout.amount)} cobrados con ${modelName()}</p>
  ${isLate ? html`<p class="font-medium">La tarjeta se ha cobrado después de cancelar. No cobres otra vez.</p>` : nothing}
  ${
    card?.authCode
      ? html`<p class="text-sm opacity-70">
          Auth: ${card.authCode}${card.transactionId ? ` · Tx: ${card.transactionId}` : ''}
        </p>`
      : nothing
  }
  ${card?.simulated ? html`<p class="text-sm font-medium">⚡ Modo simulación</p>` : nothing}`

const declined = ({ notice }: Payment) => html`
  ${icon('credit_card_off', 'text-5xl text-error')}
  <p class="text-lg font-semibold">Pago no completado</p>
  <p>${notice}</p>`

/**
 * A constant, unlike its neighbours, because nothing in it depends on the payment.
 */
const unset = html`
  ${icon('settings', 'text-5xl opacity-60')}
  <p class="text-lg font-semibold">Terminal no configurado</p>
  <p>
    Configura tu myPOS en Admin → Pagos e Integraciones. Necesitas el Terminal ID, Store ID y API Username del portal
    myPOS.
  </p>`
