/** Paying a part of the bill: the dishes that the diner taps, or an equal part of a divided bill. */
import { html, nothing } from 'lit-html'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { openDialog } from '../../shared/modal.ts'
import { page } from '../state.ts'
import {
  type Charge,
  hasPaidPart,
  isPayable,
  myPart,
  nameOnBill,
  owedOf,
  ownerOf,
  pickedCharge,
  priceOf,
  unitsOf,
  wholeBill,
} from './amounts.ts'
import { endDivision } from './division.ts'
import { expectNewAmount, payButton } from './pay-button.ts'
import { stillPicked, type Unit, unitsWithKeys } from './picks.ts'
import { isUnsettled, unsettledPayment } from './standing.ts'

/**
 * Keys from `unitsWithKeys`, not lines, because the units are built anew from the bill at each
 * drawing. The set is replaced as a whole: emptied when the hub opens, brought up to date in
 * `dishes`, and exchanged in `pick`.
 */
let picked = new Set<string>()
/**
 * The hub can be asked for by a tap and by the news of a division, so a second call has to find
 * out that it is already open.
 */
let isOpen = false

/**
 * `pick` and the pay button must use the same id, or a tap on a dish would not release the button
 * whose amount it changes.
 */
const confirmButton = 'hub-confirm-btn'

/**
 * A call while the hub is open returns at once and leaves the picks alone.
 */
export async function openPaymentHub() {
  if (isOpen) return
  isOpen = true
  picked = new Set()
  await openDialog(close => {
    // The bill is read each time this callback runs, so the body can change from dishes to equal
    // parts when somebody divides it meanwhile. The body has to be built before the actions:
    // `dishes` renews `picked`, and `barOf` then adds up by it. The other way round the bar would
    // reckon with outdated keys.
    const bill = page.now.cuenta
    return {
      title: 'Centro de Pago',
      size: 'screen',
      close,
      body: bill ? (bill.division ? equalParts(bill) : dishes(bill)) : nothing,
      actions: bill ? actionBar(bill) : nothing,
    }
  })
  isOpen = false
}

// ---------------------------------------------------------------- dishes

function dishes(bill: TableBill) {
  // Discounts get no row of their own; they show in the prices of the dishes and in the bar.
  const units = unitsWithKeys(unitsOf(bill)).filter(({ line }) => line.kind !== 'discount')
  // Moves the picks along with the bill: if the second of two equal beers was picked and somebody
  // pays one, the pick passes to the beer that is left.
  picked = stillPicked(picked, units)
  const free = units.filter(({ line }) => isPayable(line))
  // Read by position: entry 0 belongs to the first payable unit, so `free` must keep the order
  // that `owedOf` counts in. A paid unit is not in `free`; its index of -1 finds nothing, and the
  // row falls back to the line's own amount.
  const owed = owedOf(bill)
  // A toggle: with 3 of 5 payable units picked it picks all 5, with 5 of 5 it clears them.
  // Comparing the sizes is enough because `stillPicked` leaves only keys of payable units.
  const all = () => pick(picked.size === free.length ? [] : free.map(({ key }) => key))
  return html`
    <div class="flex items-center justify-between gap-2 pb-1">
      <h3 class="font-semibold">Toca tus platos para pagar</h3>
      <button class="btn btn-soft btn-primary btn-sm" type="button" ?disabled=${!free.length} @click=${all}>Seleccionar Todos</button>
    </div>
    <ul class="grid gap-2 pb-2">
      ${units.map(unit => unitRow(unit, owed[free.indexOf(unit)]?.amount ?? unit.line.amount))}
    </ul>`
}

/**
 * Takes the whole new selection, not a change to it. Forgetting the amount on the button makes the
 * next drawing note the new one as payable at once; otherwise the guest's own tap would hold the
 * button for 700 ms, as a change by somebody else does.
 */
function pick(keys: string[]) {
  picked = new Set(keys)
  expectNewAmount(confirmButton)
  redraw()
}

/** `price` is what benefits leave of the dish's own. */
function unitRow({ line, key }: Unit, price: number) {
  // Shared by paid and tappable rows. The old amount is struck out only if less is left to pay: a
  // dish of 10 with 8 owed shows both, one with 10 owed shows a single price.
  const words = html`
    <span class="min-w-0 flex-1 text-left wrap-anywhere">
      <span class=${line.paid ? 'line-through opacity-70' : 'font-medium'}>${nameOnBill(line)}</span>
      ${line.paid ? html`<span class="badge badge-success badge-sm">PAGADO</span>` : nothing}
      <span class="block text-sm opacity-70">${ownerOf(line)}</span>
    </span>
    <span class="text-right tabular-nums">
      ${price < line.amount ? html`<s class="block text-sm opacity-70">${formatPrice(line.amount)}</s>` : nothing}${formatPrice(price)}
    </span>`
  const look = 'flex min-h-14 w-full items-center gap-3 rounded-field border px-3 py-2'
  // Without a checkbox a paid unit cannot be picked by a tap.
  if (line.paid)
    return html`<li class="${look} border-base-300">${icon('check', 'text-success')}${words}</li>`
  const isPicked = picked.has(key)
  const tap = () => pick(isPicked ? [...picked].filter(one => one !== key) : [...picked, key])
  // `.checked` sets the property, not the attribute, which would only give the box its first
  // state.
  return html`<li>
    <label class="${look} cursor-pointer ${isPicked ? 'border-primary bg-primary/10' : 'border-base-300'}">
      <input class="checkbox checkbox-primary" type="checkbox" .checked=${isPicked} @change=${tap}>${words}
    </label>
  </li>`
}

// ---------------------------------------------------------------- equal parts

function equalParts(bill: TableBill) {
  // `openPaymentHub` comes here only with a division, so the empty list just satisfies the type.
  const parts = bill.division?.partes ?? []
  // Without a part for this guest the box with the amount is left out. The total in the text adds
  // up all parts, paid ones too: three parts of 10 still read as 30 after one is paid. Taking the
  // division back is offered only while no part is paid.
  const mine = myPart(bill)
  return html`<section class="grid justify-items-center gap-3 py-4 text-center">
    ${icon('group', 'text-5xl text-primary')}
    <h3 class="text-xl font-bold">Pago Equitativo</h3>
    <p>Habéis dividido la cuenta de ${formatPrice(parts.reduce((sum, { importe }) => sum + importe, 0))} entre ${parts.length} partes iguales.</p>
    ${
      mine
        ? html`<div class="w-full rounded-box bg-base-200 p-4">
              <p>${hasPaidPart(bill) ? 'Tu parte está pagada. Queda la de otra persona:' : 'Tu parte a pagar'}</p>
              <p class="text-4xl font-bold tabular-nums">${formatPrice(mine.amount)}</p>
              <p class="text-sm opacity-70">Cálculo automático</p>
            </div>
            ${hasPaidPart(bill) ? nothing : html`<p class="text-sm">Pulsa el botón inferior para proceder con el pago seguro de tu parte.</p>`}`
        : nothing
    }
    ${
      parts.some(({ estado }) => estado === 'pagada')
        ? nothing
        : html`<button class="btn btn-ghost" type="button" @click=${endDivision}>No dividir la cuenta</button>`
    }
  </section>`
}

// ---------------------------------------------------------------- the bar at the foot

interface Bar {
  words: string
  button: string
  /**
   * What the button pays. The large figure in the bar comes from its amount too, so both always
   * match.
   */
  charge: Charge
  discount?: string
}

/**
 * The first that applies wins: a part of the divided bill, then the picked dishes, then everything
 * that is pending. Picks therefore do not count while there is a part to pay.
 */
function barOf(bill: TableBill): Bar {
  const part = myPart(bill)
  if (part)
    return {
      words: `Pagarás 1/${bill.division?.partes.length} del total`,
      button: `Pagar ${hasPaidPart(bill) ? 'otra' : 'mi'} parte (${formatPrice(part.amount)})`,
      charge: part,
    }
  // The keys are worked out again from the same bill as in `dishes`, so they match those in
  // `picked`. A unit that is not picked becomes an empty list, which `flatMap` drops.
  const lines = unitsWithKeys(unitsOf(bill)).flatMap(({ key, line }) => (picked.has(key) ? line : []))
  const some = pickedCharge(bill, lines)
  // Tests for a charge, not for its amount: a selection that benefits bring down to 0 still
  // counts, and its button then confirms instead of naming a payment.
  if (some) {
    const { discount } = priceOf(bill, lines)
    return {
      words: `Pagarás tu selección (${lines.length} ${lines.length === 1 ? 'ítem' : 'ítems'})`,
      button: some.amount
        ? `Pagar mi selección (${formatPrice(some.amount)})`
        : `Confirmar y Cerrar (${formatPrice(0)})`,
      charge: some,
      discount: discount ? `Incluye descuento: -${formatPrice(discount)}` : undefined,
    }
  }
  return {
    words: 'Pagarás el total pendiente',
    button: bill.pendiente ? 'Pagar Todo el Pendiente' : 'Confirmar y Cerrar Mesa',
    charge: wholeBill(bill),
    discount: bill.descuento ? `Descuento aplicado: -${formatPrice(bill.descuento.importe)}` : undefined,
  }
}

function actionBar(bill: TableBill) {
  // Comes before everything else, so that no second payment can be started from here while the
  // outcome of the first is unknown.
  if (isUnsettled()) return html`<div class="w-full">${unsettledPayment()}</div>`
  if (!bill.comandas.length) return html`<p>No hay platos pendientes de cobro.</p>`
  const { words, button, charge, discount } = barOf(bill)
  return html`<div class="grid w-full gap-2">
    <div class="flex items-center justify-between gap-3">
      <p class="min-w-0">${words}${discount ? html`<span class="block text-sm text-success">${discount}</span>` : nothing}</p>
      <p class="text-2xl font-bold tabular-nums">${formatPrice(charge.amount)}</p>
    </div>
    ${payButton({ id: confirmButton, label: button, sign: 'payments', charge, alone: true })}
    <p class="flex items-center justify-center gap-1 text-xs opacity-70">${icon('lock', 'text-sm')}Pago Seguro</p>
  </div>`
}
