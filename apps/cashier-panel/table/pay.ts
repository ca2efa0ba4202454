/** The ways of paying at the table, and the amount that the guest is asked for. */
import { html, nothing } from 'lit-html'
import { sumMoney } from '../../../domain/money.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { drivesTerminal } from '../../shared/card-terminals.ts'
import { formatPrice } from '../../shared/currency.ts'
import { pointsFor } from '../../shared/dining-room/points-for.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { icon } from '../../shared/icon.ts'
import { once } from '../../shared/kit/index.ts'
import { paymentMethods } from '../../shared/payment-methods.ts'
import { memberHere } from '../club/member.ts'
import { openRegaloRedeemModal } from '../gift-cards/redeem.ts'
import { mostrarNotificacion } from '../notice.ts'
import type { Checkout } from '../payment/checkout.ts'
import { openMyPOSPayment, openSimplePayModal } from '../payment/index.ts'
import { netAndTax } from '../payment/tax.ts'
import { isRegisterOpen } from '../register/opening.ts'
import { selectedTable } from '../table-at-hand.ts'
import { dueNow } from './amounts.ts'
import { visit } from './bill.ts'
import { mayBeLetGo } from './letting-go.ts'

/**
 * Stands in for the bill while none has been read, so that dueNow can still be asked for an
 * amount. It holds three fields only, and the cast in figures hides that from the type checker: if
 * dueNow comes to read another field of the bill, that field has to be added here too.
 */
const emptyBill: Pick<TableBill, 'comandas' | 'pendiente' | 'division'> = {
  comandas: [],
  pendiente: 0,
  division: null,
}

/**
 * No bill at all and a bill without orders both count as empty, since the optional chain gives
 * undefined for null.
 */
const isEmpty = (bill: TableBill | null) => !bill?.comandas.length

// ---------------------------------------------------------------- figures

export function figures(isFree: boolean) {
  // Without a visit this is null, and then isFree decides between a price and the grey skeleton. A
  // bill that has been read shows its price whatever isFree says.
  const bill = visit?.bill ?? null
  const due = dueNow(bill ?? (emptyBill as TableBill))
  // The tip is taken off before the split into net and tax, though the large figure includes it.
  // With 44 due, of which 4 is tip, netAndTax gets 40 and the guest reads 44.
  return html`
    ${bill && (bill.pagado || bill.division) ? paidSummary(bill) : nothing}
    <div class="flex items-end justify-between gap-3">
      ${netAndTax(due.amount - due.tip)}
      <p class="text-right leading-none" aria-live="polite">
        <span class="text-sm font-medium">${labelOf(due, bill)}</span>
        <output class="money block text-5xl max-sm:text-4xl">
          ${bill || isFree ? formatPrice(due.amount) : html`<span class="skeleton inline-block h-10 w-40"></span>`}
        </output>
      </p>
    </div>
    <div class="text-sm wrap-anywhere empty:hidden">${pointsFor(bill?.socio)}</div>`
}

/**
 * A part comes first, then picked lines, then the whole bill. The second of three parts reads
 * "PARTE 2/3". Under 'lines' the discount is an amount of money, hence formatPrice.
 */
function labelOf({ pays }: Pick<Checkout, 'pays'>, bill: TableBill | null) {
  if (pays.kind === 'part') return `PARTE ${pays.part}/${pays.of}`
  if (pays.kind === 'lines')
    return pays.discount ? `SELECCIÓN, dto. -${formatPrice(pays.discount)}` : 'SELECCIÓN'
  return bill?.pagado ? 'TOTAL PENDIENTE' : 'TOTAL'
}

/** Something was taken off the bill after it had been paid. */
const paidTooMuch = ({ total, descuento, pagado_en_partes }: TableBill) =>
  sumMoney([pagado_en_partes, descuento?.importe ?? 0, -total])

/**
 * The consumed total is put together from what is paid and what is pending: 30 and 12 give 42. The
 * warning below has its own sum: 40 paid in parts plus a discount of 5 against a total of 38 says
 * that 7 was paid too much.
 */
const paidSummary = (bill: TableBill) => html`
  <dl class="flex justify-between text-center">
    ${[
      ['Total Consumido', bill.pagado + bill.pendiente],
      ['Ya Pagado', bill.pagado],
      ['Pendiente', bill.pendiente],
    ].map(
      ([words, amount]) =>
        html`<div><dt class="text-xs opacity-75">${words}</dt><dd class="money text-sm">${formatPrice(amount)}</dd></div>`,
    )}
  </dl>
  ${paidTooMuch(bill) > 0 ? html`<p class="rounded-field bg-warning/20 px-3 py-2 text-sm">Han pagado ${formatPrice(paidTooMuch(bill))} de más</p>` : nothing}`

// ---------------------------------------------------------------- buttons

/** The payment registers the amount on the screen, which is handed on. A gift may be for guests who owe nothing yet. */
async function pay(open: (checkout: Checkout) => unknown, { orNothing = false } = {}) {
  // Table and bill are read at the tap, not when the button was drawn, because either may have
  // changed in between.
  const table = selectedTable()
  const bill = visit?.bill
  // somebody may have closed it since the table was opened
  if (!table || !bill || (isEmpty(bill) && !orNothing) || !isRegisterOpen()) return
  // Amount and way of paying come from a single call, so the two in the checkout belong together.
  const { amount, pays } = dueNow(bill)
  // Picked lines can be worth more than the table still owes, for example 25 picked with 20
  // pending after an earlier payment. Charging them would take 5 too much, so the cashier is sent
  // to the whole bill.
  if (pays.kind === 'lines' && amount > bill.pendiente)
    return mostrarNotificacion(
      `La mesa solo debe ya ${formatPrice(bill.pendiente)}. Cobra la cuenta entera.`,
      'warning',
    )
  // Put together before the wait below: the payment opens with the figures of the tap, even if the
  // bill changes while mayBeLetGo is deciding. A falsy answer opens nothing.
  const checkout = { table, seating: bill.sesion_id, member: memberHere()?.id, amount, pays }
  if (await once('letting-go', () => mayBeLetGo(bill, checkout))) open(checkout)
}

/**
 * Keys are in lower case because payButtons lowers the method's name before looking it up. A
 * method that is not listed gets the wallet icon and no colour.
 */
const looks: Record<string, [sign: string, look: string]> = {
  efectivo: ['payments', 'btn-success'],
  tarjeta: ['credit_card', 'btn-info'],
}

/** "Transferencia" */
const isLong = (words: string) => /\S{12}/.test(words)

export function payButtons() {
  // an amount of earlier is not charged
  const waits = !visit?.isCurrent || isEmpty(visit.bill)
  const { stripe_enabled, mypos_enabled, mypos_tid, nfc_enabled } = restaurant.payments
  // Twelve characters without a space make the text smaller: "Transferencia" has 13, while
  // "TARJETA REGALO" has no word over 7 and keeps the normal size.
  const way = (words: string, sign: string, use: () => unknown, look = '', isClosed = waits) => html`
    <button class="btn h-16 flex-col gap-0.5 px-1 leading-tight ${isLong(words) ? 'text-xs tracking-tight max-sm:px-0 max-sm:text-[.7rem] xl:text-sm' : 'text-sm max-sm:text-xs'} ${look}" ?disabled=${isClosed} @click=${use}>
      ${icon(sign)}<span class="line-clamp-2 wrap-anywhere">${words}</span>
    </button>`
  // Gives back a function, so nothing is charged while drawing. The method's name is fixed here
  // and the checkout comes from pay at the tap.
  const by = (method: string) => () => pay(checkout => openSimplePayModal(method, checkout))
  // Decides two things for myPOS: whether a tap opens the terminal payment or the simple modal,
  // and whether the button needs mypos_tid to be shown at all. A panel that does not drive the
  // terminal needs only mypos_enabled.
  const isDriven = drivesTerminal(restaurant.isDemo)
  const terminal = isDriven ? () => pay(openMyPOSPayment) : by('myPOS Terminal')
  // The gift card button has its own condition for being closed: an empty bill does not close it,
  // in step with orNothing in pay. The others wait for orders on a current bill.
  return html`<div id="checkout-actions-container" class="grid grid-cols-[repeat(auto-fit,minmax(5.5rem,1fr))] max-sm:grid-cols-[repeat(auto-fit,minmax(4.5rem,1fr))] gap-2" role="group" aria-label="MÉTODO DE PAGO">
    ${paymentMethods().map(method => {
      const [sign, look] = looks[method.toLowerCase()] ?? ['account_balance_wallet', '']
      return way(method, sign, by(method), look)
    })}
    ${stripe_enabled ? way('STRIPE TERMINAL', 'contactless', by('Stripe Terminal')) : nothing}
    ${way('TARJETA REGALO', 'redeem', () => pay(openRegaloRedeemModal, { orNothing: true }), '', !visit?.isCurrent)}
    ${mypos_enabled && (mypos_tid || !isDriven) ? way('myPOS Terminal', 'point_of_sale', terminal) : nothing}
    ${nfc_enabled ? way('TAP TO PAY / NFC', 'contactless', by('NFC / Tap to Pay')) : nothing}
  </div>`
}
