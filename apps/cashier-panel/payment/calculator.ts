/** The cash calculator: what the guest hands over, and the change that this makes. */
import { html, nothing } from 'lit-html'
import { usualCash } from '../../../domain/notes-and-coins.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { modal } from '../../shared/kit/index.ts'
import { amountOf, changeDue, withCash, withDigit } from './cash-count.ts'
import { placeOf } from './checkout.ts'
import type { Payment } from './payment.ts'

/**
 * Laid out row by row in three columns. C, delete and Exacto are looked up in afterKey; the other
 * keys are typed through withDigit.
 */
const keys = ['7', '8', '9', '4', '5', '6', '1', '2', '3', 'C', '0', 'delete', '00', '.', 'Exacto']

/**
 * Keeps no state of its own: the typed text and the notice live on the payment, and each tap
 * changes them and redraws. The payment is taken through take, which is reached only from confirm.
 */
export function calculator(payment: Payment, take: () => void, close: () => void) {
  const { checkout, typed, notice, step, isVoid } = payment
  // While the payment is being registered, keys, notes and the confirm button are disabled and the
  // dialog cannot be closed, so the amount handed over stays as it was confirmed.
  const waits = step === 'paying'
  // The text after a tap is worked out while drawing, and the handler merely stores it. The redraw
  // is therefore essential: without it a second tap would start from the old text again. A notice
  // about too little money goes with the next tap.
  const type = (next: string) => () => {
    payment.typed = next
    payment.notice = ''
    redraw()
  }
  // What the text becomes after the keys that are not typed. From "12.5" delete makes "12.", and
  // Exacto replaces everything with the amount due, such as "23.5". The lookup below uses ??
  // because deleting the last character leaves an empty text, which has to count as a result and
  // not fall through to withDigit.
  const afterKey: Record<string, string> = { C: '', delete: typed.slice(0, -1), Exacto: `${checkout.amount}` }
  const confirm = () => {
    // Handing over exactly the amount is enough. With 20 typed for 23.5 nothing is taken; the
    // notice appears and the cashier can go on typing.
    if (amountOf(typed) >= checkout.amount) return take()
    payment.notice = 'El importe entregado es menor al total a cobrar.'
    redraw()
  }
  return modal({
    title: 'COBRO EFECTIVO',
    size: 'large',
    close: waits ? undefined : close,
    body: html`
      <p class="mb-4 opacity-70 max-sm:mb-2 max-sm:text-sm">Calculadora de Cambio · ${placeOf(checkout)}</p>
      <div class="grid gap-6 max-sm:gap-3 sm:grid-cols-[15rem_1fr]">
        <div class="flex gap-5 max-sm:flex-wrap max-sm:justify-between max-sm:gap-x-3 max-sm:gap-y-1 sm:flex-col">
          ${figure('A COBRAR', checkout.amount, 'text-5xl')}
          ${figure('ENTREGADO', amountOf(typed), 'text-3xl')}
          ${figure('CAMBIO A DEVOLVER', changeDue(typed, checkout.amount), 'text-5xl text-success')}
        </div>
        <div class="grid grid-cols-[1fr_1fr_1fr_1fr_1fr] gap-2">
          <div class="col-span-3 grid grid-cols-3 gap-2">
            ${keys.map(
              key => html`<button
                class="btn btn-xl h-16 px-0 text-2xl short:h-12 ${key === 'Exacto' ? 'text-lg max-sm:text-base' : ''}"
                aria-label=${key === 'delete' ? 'Borrar' : nothing}
                data-every-tap
                ?disabled=${waits}
                @click=${type(afterKey[key] ?? withDigit(typed, key))}
              >${key === 'delete' ? icon('backspace') : key}</button>`,
            )}
          </div>
          <div class="col-span-2 grid grid-cols-2 gap-2">
            ${usualCash(currency().code).map(
              value => html`<button
                class="btn btn-xl h-full px-0 ${value < 1000 ? 'text-2xl' : 'text-lg'} border-success/40 bg-success/10"
                data-every-tap
                ?disabled=${waits}
                @click=${type(withCash(typed, value))}
              >${value}${currency().symbol}</button>`,
            )}
          </div>
        </div>
      </div>
      <p class="mt-4 flex min-h-12 items-center justify-center rounded-field p-3 text-center max-sm:mt-1 max-sm:p-1 max-sm:text-sm/tight ${notice && 'bg-warning/20'}" role="alert">
        ${notice}
      </p>`,
    actions: html`<button class="btn btn-primary btn-xl min-w-64 text-lg" ?disabled=${waits || isVoid} @click=${confirm}>
      ${waits ? html`<span class="loading loading-spinner"></span>` : icon('payments')} Cobrar Efectivo
    </button>`,
  })
}

/**
 * The amount is announced politely by screen readers, since it changes with the keys while the
 * focus stays on them.
 */
const figure = (label: string, amount: number, look: string) => html`
  <div>
    <p class="text-sm font-medium opacity-70 max-sm:text-[.65rem]">${label}</p>
    <p class="money max-sm:text-2xl ${look}" aria-live="polite">${formatPrice(amount)}</p>
  </div>`
