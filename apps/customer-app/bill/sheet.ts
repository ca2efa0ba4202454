/** The table's bill: what was eaten, by whom, what is paid, and the ways to pay the rest. */
import { html, nothing } from 'lit-html'
import { groupBy } from '../../../domain/group-by.ts'
import type { BillLine } from '../../../domain/orders/bill-lines.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { openDialog } from '../../shared/modal.ts'
import { ownTickets } from '../closing/own-tickets.ts'
import { removeBenefit } from '../club/index.ts'
import { page, tableNumber } from '../state.ts'
import {
  hasPaidPart,
  isMine,
  isPayable,
  myCharge,
  myLines,
  myPart,
  nameOnBill,
  owesPart,
  ownerOf,
  sumOf,
  unitsOf,
  wholeBill,
} from './amounts.ts'
import { chooseDivision } from './division.ts'
import { groupPayments } from './group.ts'
import { openPaymentHub } from './hub.ts'
import { payButton } from './pay-button.ts'
import { isUnsettled, unsettledPayment } from './standing.ts'

/**
 * Kept outside the drawing functions so that a redraw does not lose the chosen view.
 */
let billView: 'all' | 'mine' = 'all'

/**
 * Starts with the whole table each time, whatever was chosen before. The bill is read inside the
 * callback, so each run draws the current one; `close` goes on to the footer, where choosing
 * dishes needs it.
 */
export function openSheet() {
  billView = 'all'
  return openDialog(close => {
    const bill = page.now.cuenta
    return {
      title: `Cuenta Mesa ${tableNumber()}`,
      close,
      body: bill ? html`<div class="grid grid-cols-1 gap-3 pb-2">${content(bill)}</div>` : nothing,
      actions: bill ? footer(bill, close) : nothing,
    }
  })
}

/**
 * The sum already paid is that of the whole table in both views, unlike the rows and the discount,
 * which follow `billView`.
 */
const content = (bill: TableBill) => html`
  <div class="grid grid-cols-2 gap-2">${viewButton('all', 'Toda la Mesa')}${viewButton('mine', 'Solo lo Mío')}</div>
  ${
    bill.pagado
      ? html`<p class="flex justify-between rounded-field bg-success/10 px-3 py-2 font-medium">
          <span>Ya pagado</span><span class="tabular-nums">-${formatPrice(bill.pagado)}</span>
        </p>`
      : nothing
  }
  ${ownTickets()} ${billRows(bill)} ${discountBox(bill)} ${bill.division ? groupPayments(bill) : nothing}
  <p class="text-center text-xs opacity-75">Pago seguro con Stripe · Apple Pay · Google Pay</p>`

/**
 * Switching changes the rows, the discount and the total. `ways` does not read the view, so the
 * pay buttons stay as they are.
 */
const viewButton = (view: typeof billView, label: string) => html`<button
  class="btn ${billView === view ? 'btn-primary' : 'btn-soft'}"
  type="button"
  aria-pressed=${billView === view}
  @click=${() => {
    billView = view
    redraw()
  }}
>${label}</button>`

// ---------------------------------------------------------------- lines

/** Discounts on the own dishes stand with them, whoever they are from. */
const inView = (bill: TableBill) =>
  billView === 'all'
    ? unitsOf(bill)
    : [...unitsOf(bill).filter(line => line.paid && isMine(line)), ...myLines(bill).lines]

/**
 * Lines that agree in all these traits share a row: three open beers of one guest at 2 each, one
 * unit per line, become "3x" and 6. Once one of them is paid it gets a row of its own, since
 * `paid` is part of the key, and so do the beers of another guest.
 */
function billRows(bill: TableBill) {
  const equal = groupBy(inView(bill), line =>
    [line.name, line.options, line.dishes, ownerOf(line), line.amount, line.paid].join(),
  )
  if (!equal.size)
    return html`<p class="py-6 text-center opacity-75">No hay consumos registrados<br>en esta sesión.</p>`
  return html`<ul class="divide-y divide-base-300" aria-label="Consumos">
    ${[...equal.values()].map(row)}
  </ul>`
}

/**
 * The first line can speak for the rest because name, owner and payment are part of the grouping
 * key. The count multiplies lines by units: two lines of 3 units read "6x". A paid row shows a
 * tick instead of the count, but still the sum of its lines.
 */
function row(lines: BillLine[]) {
  const [line] = lines
  return html`<li class="flex items-start gap-3 py-2">
    <span class="min-w-6 font-semibold text-primary">${line.paid ? icon('check', 'text-success') : `${lines.length * line.units}x`}</span>
    <span class="min-w-0 flex-1 wrap-anywhere">
      <span class=${line.paid ? 'line-through opacity-70' : ''}>${nameOnBill(line)}</span>
      ${line.paid ? html`<span class="badge badge-success badge-sm">PAGADO</span>` : nothing}
      <span class="block text-sm opacity-70">${ownerOf(line)}</span>
    </span>
    <span class="tabular-nums ${line.paid ? 'opacity-70' : ''}">${formatPrice(sumOf(lines))}</span>
  </li>`
}

/** Gifts have words and take nothing off. */
function discountBox(bill: TableBill) {
  // The text on the bill goes first; the benefit known to the page stands in when the bill carries
  // none. With neither there is no box.
  const words = bill.descuento?.texto ?? page.now.beneficio
  if (!words) return nothing
  // In the guest's own view this is the discount on their lines alone. If it is 0 or missing, only
  // the figure goes; the words and the button to remove the benefit stay.
  const off = billView === 'all' ? bill.descuento?.importe : myLines(bill).discount
  return html`<p class="flex items-center gap-2 rounded-field bg-warning/15 px-3 py-2">
    ${icon('star', 'text-warning')}<span class="min-w-0 flex-1 wrap-anywhere">${words}</span>
    ${off ? html`<span class="tabular-nums">-${formatPrice(off)}</span>` : nothing}
    <button class="btn btn-ghost btn-sm" type="button" @click=${removeBenefit}>Quitar</button>
  </p>`
}

// ---------------------------------------------------------------- paying

function footer(bill: TableBill, close: () => void) {
  const total = billView === 'all' ? bill.pendiente : myLines(bill).amount
  return html`<div class="grid w-full grid-cols-1 gap-2">
    <p class="flex items-baseline justify-between text-lg font-bold">
      <span>Total</span><span id="bill-total-amount" class="text-2xl tabular-nums">${formatPrice(total)}</span>
    </p>
    ${isUnsettled() ? unsettledPayment() : ways(bill, close)}
  </div>`
}

/**
 * Offers the whole bill on the first button and one narrower choice on the second. On a divided
 * bill the second is the guest's part if they owe one, their own dishes if they owe no part but
 * have a charge for dishes, and otherwise another part. On an undivided bill it is their own
 * dishes.
 */
function ways(bill: TableBill, close: () => void) {
  const part = myPart(bill)
  // Null closes the button for the own dishes, and on a divided bill makes way for another part.
  const mine = myCharge(bill)
  // of a divided bill only who came later, or has paid a part, pays dishes apart
  const isForPart = part && (owesPart(bill) || !mine)
  // The sheet closes first, so the hub takes its place instead of opening on top of it.
  const chooseDishes = () => {
    close()
    openPaymentHub()
  }
  // Picking dishes and dividing are offered only while there is no part to pay and at least one
  // unit is still payable. The emphasis moves as well: the button for the whole bill loses its
  // strong look as soon as there is a part.
  return html`
    ${hasPaidPart(bill) ? html`<p class="text-center font-medium text-success">✅ Tu parte está pagada.</p>` : nothing}
    <div class="flex gap-2">
      ${payButton({
        id: 'pay-all-btn',
        label: 'PAGAR TODO',
        sign: 'credit_card',
        charge: bill.comandas.length ? wholeBill(bill) : null,
        look: part ? 'btn-soft btn-primary' : 'btn-primary',
      })}
      ${
        isForPart
          ? payButton({
              id: 'pay-part-btn',
              sign: 'group',
              charge: part,
              ...(owesPart(bill)
                ? { label: 'PAGAR MI PARTE' }
                : { label: 'PAGAR OTRA PARTE', look: 'btn-soft btn-primary' }),
            })
          : payButton({
              id: 'pay-mine-btn',
              label: 'PAGAR LO MÍO',
              sign: 'person',
              charge: mine,
              look: part ? 'btn-primary' : 'btn-soft btn-primary',
            })
      }
    </div>
    ${
      part || !unitsOf(bill).some(isPayable)
        ? nothing
        : html`<div class="flex gap-2">
            <button class="btn btn-ghost h-auto min-h-10 flex-1 px-1" type="button" @click=${chooseDishes}>Elegir platos</button>
            <button class="btn btn-ghost h-auto min-h-10 flex-1 px-1" type="button" @click=${chooseDivision}>Dividir la cuenta</button>
          </div>`
    }`
}
