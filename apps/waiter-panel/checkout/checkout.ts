/** Takes the payment of a whole table: cash, or one of the card terminals that the restaurant has switched on. */

import { html, nothing } from 'lit-html'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { tableLabel } from '../../../domain/tables.ts'
import { formatPrice } from '../../shared/currency.ts'
import { fetchData } from '../../shared/dining-room/data.ts'
import { unpaidOrdersOf } from '../../shared/dining-room/live.ts'
import { pointsFor } from '../../shared/dining-room/points-for.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { lacksDessert } from '../../shared/dining-room/tiles.ts'
import { unansweredPayment } from '../../shared/dining-room/unanswered-payment.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { modal, openLayer } from '../../shared/kit/index.ts'
import { mustWait } from '../order/cart.ts'
import { closeViewOf } from '../order/open.ts'
import { page } from '../state.ts'
import { selectedTable } from '../table-at-hand.ts'
import { type Bill, readBill } from './bill.ts'
import { type Checkout, charge, checkouts, goTo, isBeingPaid, leftPayments, newCheckout } from './payment.ts'
import { printSaleTicket } from './printing.ts'

const terminals = {
  stripe: 'Stripe Terminal',
  mypos_white: 'myPOS Blanco',
  bank_terminal: 'Datáfono Banco',
  tap_on_phone: 'Tap to Pay (NFC)',
}

// ---------------------------------------------------------------- the dialog

/** The checkout on the screen: by the time of an answer the waiter may be at another table. */
let shown: Checkout | undefined
let close = () => {}

/** A payment without an answer is still the table's checkout, and no other begins. */
export async function openPaymentTerminalModal() {
  const table = selectedTable()
  if (!table || shown) return
  const running = isBeingPaid(table.id) ? checkouts.get(table.id) : undefined
  const checkout = running ?? newCheckout(table)
  shown = checkout
  close = openLayer(
    close => checkoutDialog(checkout, close),
    () => {
      shown = undefined
    },
  )
  if (!running) await readInto(checkout)
  owesSomething(checkout)
}

/** Puts the amount on the dialog. Without it nothing can be charged. */
async function readInto(checkout: Checkout) {
  const { bill, error } = await readBill(checkout.table.id)
  checkout.bill = bill
  redraw()
  if (bill) return
  alert(`Error al buscar comandas: ${error?.message}`)
  if (shown === checkout) close()
}

function checkoutDialog(checkout: Checkout, close: () => void) {
  const { bill, step, method } = checkout
  return modal({
    title: 'Cobrar Mesa',
    close: step === 'choosing' || step === 'unanswered' ? close : undefined,
    body: html`
      <p class="opacity-70">${step === 'unanswered' ? method : 'Selecciona el método'}</p>
      <p class="money py-4 text-center text-5xl" aria-live="polite">
        ${bill ? formatPrice(bill.amount) : html`<span class="skeleton inline-block h-12 w-40"></span>`}
      </p>
      <div class="pb-4 text-center empty:hidden">${pointsFor(bill?.member)}</div>
      ${step === 'unanswered' ? unansweredPayment : waysToPay(checkout)}`,
  })
}

function waysToPay({ bill, step }: Checkout) {
  const waits = step !== 'choosing'
  const { cash_enabled, stripe_enabled, mypos_enabled, bank_enabled, nfc_enabled } = restaurant.payments
  const way = (shown: boolean, sign: string, words: string, pay: () => void) =>
    shown
      ? html`<button class="btn btn-xl justify-start" ?disabled=${waits || !bill} @click=${pay}>${icon(sign)} ${words}</button>`
      : nothing
  return html`
    ${page.cart.lines.length ? notSent : nothing}
    <div class="grid gap-3" aria-busy=${waits}>
      ${way(cash_enabled !== false, 'payments', 'Efectivo', () => confirmPaymentMethod('Efectivo'))}
      ${way(stripe_enabled === true, 'credit_card', 'Stripe Terminal', () => processTerminalPayment('stripe'))}
      ${way(mypos_enabled === true, 'credit_card', 'myPOS Blanco', () => processTerminalPayment('mypos_white'))}
      ${way(bank_enabled !== false, 'credit_card', 'Datáfono Banco', () => processTerminalPayment('bank_terminal'))}
      ${way(nfc_enabled === true, 'contactless', 'Este Móvil (NFC)', () => processTerminalPayment('tap_on_phone'))}
    </div>
    <p class="flex h-12 items-center justify-center text-xs opacity-70">
      ${waits ? html`<span class="loading loading-spinner"></span>` : 'Zantivo Waiter Pay v1.0'}
    </p>`
}

const notSent = html`
  <p class="mb-4 rounded-field bg-warning/20 p-3 text-center text-sm">Hay productos sin enviar: no se cobran</p>`

// ---------------------------------------------------------------- paying

/** The terminal is not driven from here: the waiter charges the card on it and then says so. */
export const processTerminalPayment = (terminal: keyof typeof terminals) => {
  const name = terminals[terminal]
  return pay(`Tarjeta (${name})`, ({ amount }) =>
    alert(`Cobra ${formatPrice(amount)} en «${name}». Cuando el cliente haya pagado, confírmalo aquí.`),
  )
}

export const confirmPaymentMethod = (method: string) => pay(method)

async function pay(method: string, takeCard?: (bill: Bill) => void) {
  const checkout = shown
  if (checkout?.step !== 'choosing' || mustWait(checkout.table.id)) return
  checkout.method = method
  goTo(checkout, 'agreeing')
  const bill = await billAsShown(checkout)
  if (bill) takeCard?.(bill)
  if (bill && isAgreed(checkout, bill)) await register(checkout, bill)
  else goTo(checkout, 'choosing')
}

/** Guests who have paid elsewhere are not asked again. */
function owesSomething(checkout: Checkout) {
  if (!checkout.bill || checkout.bill.orderIds.length) return true
  alert('No hay comandas activas en esta mesa.')
  if (shown === checkout) close()
  return false
}

/** Only what stands on the screen is charged. When the table owes something else by now, that is shown instead. */
async function billAsShown(checkout: Checkout) {
  const before = checkout.bill
  await readInto(checkout)
  const { bill } = checkout
  if (!bill) return null
  if (!owesSomething(checkout)) return null
  if (
    bill.amount === before?.amount &&
    bill.seating === before.seating &&
    bill.member?.id === before.member?.id
  )
    return bill
  alert('La cuenta de la mesa ha cambiado. Revísala y vuelve a cobrar.')
  return null
}

const isAgreed = ({ table, method }: Checkout, { left }: Bill) =>
  (!lacksDessert(unpaidOrdersOf(table)) ||
    confirm(
      '¡Atención! Hay postres pendientes de elegir en esta mesa. ¿Deseas cobrar la cuenta de todas formas?',
    )) &&
  confirm(
    `${left && `⚠️ Aún falta por servir: ${left}. Al cobrar, la mesa queda libre.\n\n`}¿Confirmar cobro de mesa ${tableLabel(table)} en ${method}?`,
  )

async function register(checkout: Checkout, bill: Bill) {
  const { table, method } = checkout
  const number = tableLabel(table)
  const { data: payment, error } = await charge(checkout, bill)
  if (!payment?.numero_ticket) {
    goTo(checkout, 'choosing')
    console.error('[Waiter Pago] rpc_cobrar_mesa abortado:', error)
    const where = page.tableId === table.id ? '' : `Mesa ${number}: `
    alert(`${where}❌ No se pudo registrar el cobro. ${error?.message ?? ''}`)
    return shown === checkout && readInto(checkout)
  }
  goTo(checkout, 'printing')
  printSaleTicket(payment.items as OrderLine[], number, method).then(() => goTo(checkout, 'done'))
  alert(`✅ Mesa ${number} cobrada con éxito (${method}).`)
  if (shown === checkout) close()
  // after a long wait the waiter may be taking the order of the next guests
  if (page.cart.seating === bill.seating) closeViewOf(table.id)
  fetchData()
}

/** The page was left before there was an answer. */
export function resumePayments() {
  for (const checkout of leftPayments()) {
    checkouts.set(checkout.table.id, checkout)
    if (checkout.bill) register(checkout, checkout.bill)
  }
}
