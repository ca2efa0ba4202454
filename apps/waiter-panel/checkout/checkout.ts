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

/**
 * Card terminals by the key that processTerminalPayment takes. The words are more than a caption:
 * byCard wraps them into the method, which goes to the server with the charge and onto the sale
 * ticket. A changed word is therefore a changed payment method.
 */
const terminals = {
  stripe: 'Stripe Terminal',
  mypos_white: 'myPOS Blanco',
  bank_terminal: 'Datáfono Banco',
  tap_on_phone: 'Tap to Pay (NFC)',
}

// ---------------------------------------------------------------- the dialog

/** The checkout on the screen: by the time of an answer the waiter may be at another table. */
let shown: Checkout | undefined
/**
 * Holds what openLayer returned for the dialog opened last. After a wait it is called behind the
 * test `shown === checkout`, or it would shut the dialog of another table.
 */
let close = () => {}

/** A payment without an answer is still the table's checkout, and no other begins. */
export async function openPaymentTerminalModal() {
  const table = selectedTable()
  if (!table || shown) return
  // A checkout between agreeing and unanswered is taken up again with its key, so the repeated
  // call still counts as one payment. One that is choosing, printing or done gives way to a fresh
  // checkout with a new key and no bill.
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
  // A failed reading sets the bill to null as well: no old amount stays on the screen, the buttons
  // go dead and billAsShown gives up.
  checkout.bill = bill
  redraw()
  if (bill) return
  alert(`Error al buscar comandas: ${error?.message}`)
  if (shown === checkout) close()
}

function checkoutDialog(checkout: Checkout, close: () => void) {
  const { bill, step, method } = checkout
  const isByCard = step === 'by card'
  // A close is handed over while choosing, and while unanswered, when register goes on without the
  // dialog. Agreeing, paying and printing fall through to waysToPay, which then shows dead buttons
  // and a spinner.
  return modal({
    title: 'Cobrar Mesa',
    close: step === 'choosing' || step === 'unanswered' ? close : undefined,
    body: html`
      <p class="opacity-70">${step === 'unanswered' || isByCard ? method : 'Selecciona el método'}</p>
      <p class="money py-4 text-center text-5xl" aria-live="polite">
        ${bill ? formatPrice(bill.amount) : html`<span class="skeleton inline-block h-12 w-40"></span>`}
      </p>
      <div class="pb-4 text-center empty:hidden">${pointsFor(bill?.member)}</div>
      ${step === 'unanswered' ? unansweredPayment : isByCard && bill ? chargingCard(checkout, bill) : waysToPay(checkout)}`,
  })
}

function waysToPay({ bill, step }: Checkout) {
  const waits = step !== 'choosing'
  // Cash and the bank terminal show unless their setting is false, the other three when theirs is
  // true. With no setting stored, the waiter sees Efectivo and Datáfono Banco.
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

/** No terminal is driven from here: the waiter charges the card, and only then is it a payment. */
const chargingCard = (checkout: Checkout, bill: Bill) => html`
  <p class="mb-6 rounded-field bg-info/15 p-4">
    Cobra <b>${formatPrice(bill.amount)}</b> ${whereToCharge(checkout.method)}. Cuando el cliente haya pagado,
    confírmalo aquí.
  </p>
  <div class="grid gap-3">
    <button class="btn btn-primary btn-xl" @click=${() => register(checkout, bill)}>${icon('check')} YA HA PAGADO</button>
    <button class="btn btn-xl" @click=${() => goTo(checkout, 'choosing')}>No ha pagado</button>
  </div>`

const byCard = (terminal: keyof typeof terminals) => `Tarjeta (${terminals[terminal]})`

/**
 * The checkout keeps no terminal key, so the name is cut back out of the method: 'Tarjeta
 * (Datáfono Banco)' loses its first nine characters and the last bracket and gives 'en Datáfono
 * Banco'. This relies on the form that byCard builds.
 */
const whereToCharge = (method: string) =>
  method === byCard('tap_on_phone')
    ? 'en la app de cobros de este móvil'
    : `en ${method.slice('Tarjeta ('.length, -1)}`

// ---------------------------------------------------------------- paying

export const processTerminalPayment = (terminal: keyof typeof terminals) => pay(byCard(terminal), 'by card')

export const confirmPaymentMethod = (method: string) => pay(method)

async function pay(method: string, next?: 'by card') {
  // The checkout is held for the whole payment, since `shown` may change during the waits. It
  // moves to agreeing before the first wait, so a second tap fails the test for choosing.
  const checkout = shown
  if (checkout?.step !== 'choosing' || mustWait(checkout.table.id)) return
  checkout.method = method
  goTo(checkout, 'agreeing')
  const bill = await billAsShown(checkout)
  if (!bill || !isAgreed(checkout, bill, next)) goTo(checkout, 'choosing')
  else if (next) goTo(checkout, next)
  else await register(checkout, bill)
}

/** Guests who have paid elsewhere are not asked again. */
function owesSomething(checkout: Checkout) {
  // An unread bill counts as owing: readInto has already told of the failure, and a second alert
  // would be false.
  if (!checkout.bill || checkout.bill.orderIds.length) return true
  alert('No hay comandas activas en esta mesa.')
  if (shown === checkout) close()
  return false
}

/** Only what stands on the screen is charged. When the table owes something else by now, that is shown instead. */
async function billAsShown(checkout: Checkout) {
  // Kept first, because readInto overwrites the bill. If 42 stood on the screen and 45 is read,
  // the payment stops and the dialog shows 45; the next tap compares 45 with 45 and goes on. The
  // seating and the member must match too, so an equal amount owed by the next guests is refused.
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

/** A charge by card is confirmed afterwards. */
const isAgreed = ({ table, method }: Checkout, { left }: Bill, next?: 'by card') =>
  (!lacksDessert(unpaidOrdersOf(table)) ||
    confirm(
      '¡Atención! Hay postres pendientes de elegir en esta mesa. ¿Deseas cobrar la cuenta de todas formas?',
    )) &&
  ((next && !left) ||
    confirm(
      `${left && `⚠️ Aún falta por servir:\n${left}\nAl cobrar, la mesa queda libre.\n\n`}¿Confirmar cobro de mesa ${tableLabel(table)} en ${method}?`,
    ))

async function register(checkout: Checkout, bill: Bill) {
  // The step is read before charge moves it to paying. Read later, it would no longer tell that a
  // card was charged, and the warning not to charge it again would be lost.
  const { table, method, step } = checkout
  const number = tableLabel(table)
  const { data: payment, error } = await charge(checkout, bill)
  // An answer without a ticket number counts as a failure, even when it carries no error.
  if (!payment?.numero_ticket) {
    goTo(checkout, 'choosing')
    console.error('[Waiter Pago] rpc_cobrar_mesa abortado:', error)
    const where = page.tableId === table.id ? '' : `Mesa ${number}: `
    const isCharged = step === 'by card'
    const reason =
      isCharged && error?.details === 'bill_changed'
        ? 'La cuenta de la mesa ha cambiado mientras pagaban.'
        : (error?.message ?? '')
    alert(
      `${where}❌ No se pudo registrar el cobro. ${reason}${isCharged ? `\n\nLa tarjeta ya está cobrada (${formatPrice(bill.amount)}): no la cobres otra vez. Avisa en caja para que lo apunten.` : ''}`,
    )
    return shown === checkout && readInto(checkout)
  }
  // Printing is among the steps that goTo keeps in the tab's memory, so a page left before the
  // ticket is out takes the payment up again. The printing is not awaited: a slow printer holds up
  // neither the message nor the closing.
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
  // The map is filled before register runs, because goTo writes the memory from that map and would
  // drop a checkout absent from it. The calls are not awaited, so one table without an answer does
  // not hold up the others.
  for (const checkout of leftPayments()) {
    checkouts.set(checkout.table.id, checkout)
    if (checkout.bill) register(checkout, checkout.bill)
  }
}
