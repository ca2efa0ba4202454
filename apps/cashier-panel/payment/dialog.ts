/** The dialog in which a guest pays. */
import { html, nothing } from 'lit-html'
import { wayOfPaying } from '../../../domain/ways-of-paying.ts'
import { formatPrice } from '../../shared/currency.ts'
import { unansweredPayment } from '../../shared/dining-room/unanswered-payment.ts'
import { icon } from '../../shared/icon.ts'
import { modal, openLayer } from '../../shared/kit/index.ts'
import { giveUpBagPaper, reserveBagPaper } from '../printing/takeaway-tickets.ts'
import { drawerPrinter, opensForCash } from '../printing/terminal.ts'
import { openDrawerForCash } from '../register/index.ts'
import { calculator } from './calculator.ts'
import { toldAlready, whenChargedAfterAll } from './card-charges.ts'
import { cardDialog } from './card-dialog.ts'
import { changeDue } from './cash-count.ts'
import { isOutside, placeOf, spotOf } from './checkout.ts'
import type { Payment } from './payment.ts'
import { finish, forget, pay, paymentAt, startAgain, takeUp } from './payments.ts'

export const isCash = ({ method }: Payment) => wayOfPaying(method) === 'cash'

/** The payments whose dialog is open, with what closes it. */
const open = new Map<Payment, () => void>()

export function show(payment: Payment) {
  if (open.has(payment)) return
  const close = openLayer(
    close => dialogOf(payment, close),
    () => {
      open.delete(payment)
      if (payment.step === 'agreeing') forget(payment)
      else if (payment.step === 'paid') finish(payment)
    },
  )
  open.set(payment, close)
}

/** An accepted card is read before its dialog goes. */
const timeToRead = 2000

/** Takes the money: on success the change, on failure the same dialog with the reason. */
export async function take(payment: Payment) {
  if (payment.step !== 'agreeing') return
  // with cash, the change is handed out and then the list is printed
  if (isOutside(payment.checkout) && payment.checkout.pays.entry && !isCash(payment)) reserveBagPaper()
  const isPaid = await pay(payment)
  const close = open.get(payment)
  if (!isPaid) {
    giveUpBagPaper()
    if (payment.refusal !== 'refund') return show(payment)
    // another dialog says what is to be given back
    return close ? close() : forget(payment)
  }
  toldAlready(payment.key)
  if (isCash(payment)) {
    show(payment)
    openDrawerForCash()
  } else if (close) setTimeout(close, payment.onTerminal ? timeToRead : 0)
  else finish(payment)
}

/** The cashier had seen nothing on the terminal. What stands on the screen there is of no use any more. */
async function tellLate(given: Payment) {
  const now = paymentAt(spotOf(given.checkout))
  // the till hears by itself how that one ends
  if (now && now.step !== 'agreeing') return
  if (now) open.get(now)?.()
  const late = { ...given, step: 'agreeing' as const, isLate: true }
  takeUp(late)
  if (await pay(late)) show(late)
  else forget(late)
}

/** Milliseconds until a new amount has been seen: a finger on its way, or its second tap, meant the one before. */
const timeToSee = 600
const isSeen = ({ changedAt }: Payment) => Math.abs(Date.now() - changedAt) >= timeToSee

const agree = (payment: Payment) => isSeen(payment) && take(payment)

function dialogOf(payment: Payment, close: () => void) {
  if (payment.onTerminal) {
    const again = (onTerminal: boolean) => () => {
      if (!isSeen(payment)) return
      startAgain(payment, onTerminal)
      take(payment)
    }
    const gaveUp = () => {
      // the card was quicker
      if (payment.step === 'paid') return
      const given = { ...payment }
      whenChargedAfterAll(payment.key, () => tellLate(given))
    }
    return cardDialog(payment, { close, gaveUp, retry: again(true), byHand: again(false) })
  }
  if (payment.step === 'unanswered') return unanswered(payment, close)
  if (payment.step === 'paid') return isCash(payment) ? change(payment, close) : nothing
  return isCash(payment) ? calculator(payment, () => agree(payment), close) : question(payment, close)
}

const unanswered = ({ checkout, method }: Payment, close: () => void) =>
  modal({
    title: `${placeOf(checkout)}: ${method}`,
    close,
    body: html`
      <p class="money py-4 text-center text-5xl">${formatPrice(checkout.amount)}</p>
      ${unansweredPayment}`,
  })

/** The money is in the till: this is answered before anything else is done. */
const change = ({ checkout, typed }: Payment, close: () => void) =>
  modal({
    title: 'CAMBIO',
    size: 'small',
    body: html`<div class="text-center">
      ${
        opensForCash() && drawerPrinter()
          ? html`<p class="flex items-center justify-center gap-2 font-medium text-success">${icon('point_of_sale')} Cajón abierto</p>`
          : nothing
      }
      <p class="money py-6 text-7xl" role="status">${formatPrice(changeDue(typed, checkout.amount))}</p>
      <p class="text-sm">POR FAVOR, ENTREGA EL CAMBIO AL CLIENTE Y CIERRA EL CAJÓN PARA FINALIZAR.</p>
    </div>`,
    actions: html`<button class="btn btn-primary btn-xl btn-block text-lg" @click=${() => close()}>
      HE ENTREGADO EL CAMBIO
    </button>`,
  })

function question(payment: Payment, close: () => void) {
  const { checkout, method, notice, step, isVoid } = payment
  const waits = step === 'paying'
  return modal({
    title: placeOf(checkout),
    size: 'small',
    close: waits ? undefined : close,
    body: html`
      <p class="money pt-4 text-center text-6xl" aria-live="polite">${formatPrice(checkout.amount)}</p>
      <p class="py-4 text-center text-lg">
        ¿Confirmar pago de ${formatPrice(checkout.amount)} con ${method}?
      </p>
      ${noticeLine(notice)}`,
    actions: html`
      <button class="btn btn-xl flex-1 text-lg" ?disabled=${waits} @click=${() => close()}>Cancelar</button>
      <button class="btn btn-primary btn-xl flex-1 text-lg" ?disabled=${waits || isVoid} @click=${() => agree(payment)}>
        ${waits ? html`<span class="loading loading-spinner"></span>` : nothing} Cobrar
      </button>`,
  })
}

const noticeLine = (notice: string) =>
  notice ? html`<p class="rounded-field bg-warning/20 p-3 text-center" role="alert">${notice}</p>` : nothing
