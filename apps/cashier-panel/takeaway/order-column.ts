/** The order: what has been picked, what it comes to, and how it is sent. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { roundMoney } from '../../../domain/money.ts'
import { type WayOfPaying, wayOfPaying } from '../../../domain/ways-of-paying.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { nameOf, totalOfCart, unitsIn } from '../../shared/dining-room/cart-lines.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import {
  amountIn,
  change as changeField,
  isBusy,
  numberInput,
  percentageIn,
  text,
} from '../../shared/kit/index.ts'
import { cartRow } from '../quick-add/cart-column.ts'
import { ofOrder } from '../quick-add/turns.ts'
import { orderTheUsual, usualOf } from './customers.ts'
import { type Entry, linesOf } from './entry.ts'
import { extrasFields } from './extras.ts'
import {
  changeFor,
  channelOf,
  figuresOf,
  isOfPlatform,
  isPaid,
  paidFor,
  wayAtTheDoor,
  waysAtTheDoor,
} from './figures.ts'
import { menuDishes } from './menu-dish.ts'
import { isWaiting } from './order.ts'
import { _submitTakeawayOrder, payNow } from './send.ts'

/**
 * With ofOrder() empty, the aside takes max-md:contents, and the footer has it too: on narrow
 * screens neither makes a box of its own. The sticky block with the sum and the buttons then holds
 * to the scrolling area around all the columns. Rows are keyed by the line object itself, so a
 * line must stay the same object for its row to be kept across redraws.
 */
export function orderColumn(entry: Entry) {
  const lines = linesOf(entry)
  return html`<aside
    class="${ofOrder() || 'max-md:contents'} flex flex-col border-base-300 bg-base-100 md:max-lg:col-start-2 md:max-lg:min-h-0 md:max-lg:w-80 md:border-l lg:w-76 lg:shrink-0 xl:w-[min(23rem,27vw)]"
    aria-label="Pedido"
  >
    <div class="flex-1 border-b border-base-300 bg-base-100 max-md:border-t md:min-h-0 md:overflow-y-auto md:overscroll-contain">
      ${
        lines.length
          ? html`<ul class="divide-y divide-base-200">${repeat(
              lines,
              line => line,
              line => cartRow(line, { byCourse: false, dishes: menuDishes }),
            )}</ul>`
          : empty(entry)
      }
    </div>
    <footer class="grid gap-2 p-3 max-md:contents">
      <div class="grid gap-2 bg-base-100 max-md:p-3">
        ${more(entry)} ${entry.type === 'Domicilio' && !isOfPlatform(entry) ? atTheDoor(entry) : nothing}
      </div>
      <div class="grid gap-2 bg-base-100 max-md:sticky max-md:bottom-0 max-md:z-1 max-md:border-t max-md:border-base-300 max-md:p-3 max-md:pb-[max(.75rem,env(safe-area-inset-bottom))]">
        ${totals(entry)} ${endings(entry)}
      </div>
    </footer>
  </aside>`
}

/**
 * Stands in for the list while the cart has no lines. If usualOf finds something, one button
 * offers all of it and orderTheUsual puts it in; otherwise only the words for an empty cart
 * appear. The price is left out as soon as one of the lines is not isClear, since the sum would
 * then promise too much.
 */
function empty(entry: Entry) {
  const usual = usualOf(entry)
  const lines = usual.map(({ line }) => line)
  if (!usual.length) return html`<p class="px-8 py-12 text-center opacity-70">Carrito vacío</p>`
  return html`<button
    class="btn m-3 h-auto min-h-16 w-[calc(100%-1.5rem)] flex-col items-start gap-1 py-3 text-left font-normal"
    @click=${() => orderTheUsual(entry)}
  >
    <b class="flex w-full justify-between">
      Lo de la última vez
      ${usual.every(({ isClear }) => isClear) ? html`<span class="money">${formatPrice(totalOfCart(lines))}</span>` : nothing}
    </b>
    <span class="text-sm opacity-75">${lines.map(line => `${line.quantity} ${nameOf(line)}`).join(' · ')}</span>
  </button>`
}

// ---------------------------------------------------------------- what few orders need

/** The entry for which they are shown. */
let shownFor: string | null = null

/**
 * Folds away the fields for discount, tip and notes. shownFor holds a single entry id outside the
 * entry, so opening them for one order closes them for another, and coming back to a different
 * customer starts folded.
 */
function more(entry: Entry) {
  const isOpen = shownFor === entry.id
  const { form } = entry
  const { notas_pedido, propina } = form.values
  const discount = percentageIn(form.values.descuento)
  // What is set stays readable while folded: a discount of 10 and a note give "−10% · 📝 ..." on
  // the button. Zero amounts and a note of mere spaces become empty strings and are filtered out;
  // if nothing is left, the button names the fields instead.
  const said = [
    discount ? `−${discount}%` : '',
    amountIn(propina) ? `Propina ${formatPrice(amountIn(propina))}` : '',
    notas_pedido.trim() ? `📝 ${notas_pedido}` : '',
  ].filter(Boolean)
  return html`
    <button
      class="btn btn-ghost h-11 justify-start px-2 font-normal"
      aria-expanded=${isOpen}
      @click=${() => {
        shownFor = isOpen ? null : entry.id
        redraw()
      }}
    >
      ${icon(isOpen ? 'expand_more' : 'chevron_right')}
      <span class="min-w-0 truncate">${said.join(' · ') || 'Descuento, propina, notas'}</span>
    </button>
    ${
      isOpen
        ? html`${extrasFields(form)}
            ${text(form, 'notas_pedido', { label: 'Notas generales del pedido', placeholder: 'Ej: alérgico al marisco' })}`
        : nothing
    }`
}

// ---------------------------------------------------------------- how the rider is paid

const signs: Partial<Record<WayOfPaying, string>> = { cash: 'payments', card: 'credit_card' }

/**
 * Used for deliveries that no platform collects for. A tap writes the method to entry.paysRider
 * and redraws. The field for the customer's cash is made invisible rather than removed for other
 * methods, so that the column does not jump; what was typed in it stays in the form, and
 * deliveryOf passes it on for cash only.
 */
function atTheDoor(entry: Entry) {
  const { form } = entry
  const chosen = wayAtTheDoor(entry)
  // Null shows no words at all. Below zero the money does not reach: −3 reads as 3 missing and
  // marks the field. Zero counts as enough and shows a change of 0.
  const change = changeFor(entry)
  return html`<div class="flex flex-wrap items-center gap-2" role="group" aria-label="¿Cómo paga el cliente?">
      ${waysAtTheDoor(entry).map(
        method => html`<button
          class="btn h-12 flex-1 ${chosen === method ? 'btn-neutral' : ''}"
          aria-pressed=${chosen === method}
          @click=${() => {
            entry.paysRider = method
            redraw()
          }}
        >${icon(signs[wayOfPaying(method)] ?? 'account_balance_wallet')} ${method}</button>`,
      )}
    </div>
    <label class="flex items-center gap-2 text-sm ${wayOfPaying(chosen) === 'cash' ? '' : 'invisible'}">
      <span class="flex-1">
        Cliente paga con
        ${
          change === null
            ? nothing
            : change < 0
              ? html`<b class="block text-error" role="alert">No llega: faltan ${formatPrice(-change)}</b>`
              : html`<b class="block">Cambio a devolver ${formatPrice(change)}</b>`
        }
      </span>
      ${numberInput({
        id: `${form.name}-paga_con`,
        look: `h-12 w-28 text-lg ${change !== null && change < 0 ? 'input-error' : ''}`,
        placeholder: currency().symbol,
        value: form.values.paga_con,
        typed: text => changeField(form, 'paga_con', text),
      })}
    </label>`
}

// ---------------------------------------------------------------- the sum, and the end of the call

function totals(entry: Entry) {
  const { products, off, tip, fee, isFree, total } = figuresOf(entry)
  // The third value decides whether a row is shown. The subtotal appears only if a discount, tip,
  // fee or free delivery sets it apart from the total. A free delivery has to count by isFree,
  // because its fee alone may be 0 and would hide the row.
  const parts = [
    ['Subtotal', formatPrice(products), off || tip || fee || isFree],
    ['Descuento', `-${formatPrice(off)}`, off],
    ['Propina', formatPrice(tip), tip],
    ['Envío', isFree ? 'GRATIS 🎁' : formatPrice(fee), fee || isFree],
  ] as const
  // For an order paid already, the total less what was paid goes to difference: 25 against 20
  // leaves 5 to collect, 18 against 20 gives −2, shown as 2 to return. Rounding first keeps a tiny
  // floating-point remainder from counting as a difference.
  return html`
    <dl class="grid grid-cols-[1fr_auto] text-sm opacity-75">
      ${parts.map(([words, value, counts]) => (counts ? html`<dt>${words}</dt><dd class="money text-right">${value}</dd>` : nothing))}
    </dl>
    <p class="flex items-baseline justify-between">
      <span>TOTAL <small class="opacity-75">${unitsIn(linesOf(entry))} items</small></span>
      <output class="money text-4xl" aria-live="polite">${formatPrice(total)}</output>
    </p>
    ${isPaid(entry) && !isOfPlatform(entry) ? difference(roundMoney(total - paidFor(entry), currency().decimals)) : nothing}`
}

/** Of an order that is paid already. */
const difference = (
  more: number,
) => html`<p class="rounded-field bg-warning/20 p-2 text-center text-sm" role="status">
  Ya pagado${more ? html` · ${more > 0 ? 'faltan por cobrar' : 'hay que devolver'} <b class="money">${formatPrice(Math.abs(more))}</b>` : nothing}
</p>`

/**
 * Both buttons lead to send.ts: payNow takes the money before the order is stored,
 * _submitTakeawayOrder stores it straight away. They are disabled while the entry is being sent or
 * isBusy says so, and the main one then shows a spinner instead of its words.
 */
function endings(entry: Entry) {
  const { type } = entry
  const waits = entry.sending !== null || isBusy(entry)
  const isPlatform = isOfPlatform(entry)
  // The order of the cases matters: an order that is paid, or is past waiting, is merely saved,
  // whichever type or platform it has. Only after that does the platform come before the type, as
  // its deliveries are not paid at the door.
  const words =
    isPaid(entry) || !isWaiting(entry)
      ? 'GUARDAR PEDIDO'
      : isPlatform
        ? 'ENVIAR A COCINA'
        : type === 'Domicilio'
          ? 'ENVIAR PEDIDO'
          : 'COBRAR AL RECOGER'
  // An unpaid order that the kitchen already has can still be paid here, so this does not ask
  // isWaiting.
  const canPayNow = type === 'Para Llevar' && !isPlatform && !isPaid(entry)
  return html`
    ${isPlatform ? html`<p class="text-center text-sm">Pago gestionado por ${channelOf(entry)?.nombre}</p>` : nothing}
    <div class="flex gap-2">
      ${
        canPayNow
          ? html`<button class="btn btn-xl px-4 text-base" ?disabled=${waits} @click=${() => payNow(entry)}>PAGAR AHORA</button>`
          : nothing
      }
      <button
        class="btn btn-primary btn-xl flex-1 px-2 text-base"
        ?disabled=${waits}
        @click=${() => _submitTakeawayOrder(entry)}
      >${waits ? html`<span class="loading loading-spinner"></span> Enviando...` : words}</button>
    </div>`
}
