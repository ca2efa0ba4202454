/** A whole order at a glance, with the state of every dish, as it was when it was opened. */
import { html, nothing } from 'lit-html'
import { minutesSince, waitsSince } from '../../domain/orders/kitchen-board.ts'
import type { LineState, OrderLine } from '../../domain/orders/order-line.ts'
import { dishListOf, wantedAs } from '../../domain/orders/readers.ts'
import { isServed, stateOf } from '../../domain/orders/states.ts'
import { isUrgentDish } from '../../domain/orders/urgency.ts'
import { serviceTime } from '../shared/clock.ts'
import { openDialog } from '../shared/kit/index.ts'
import { isTakeaway } from './card-view.ts'
import { orderNow } from './live.ts'
import type { Order } from './records.ts'
import { page } from './state.ts'

/**
 * The order is looked up once, outside the callback, so the dialog keeps showing this one however
 * often it asks for its content. If the order is no longer there, the tap does nothing.
 */
export function openMesaQuickView(orderId: string) {
  const order = orderNow(orderId)
  if (!order) return
  openDialog(close => ({
    title: titleOf(order),
    body: html`${standing(order)}
      ${
        order.items.length
          ? html`<ul class="divide-y divide-base-300">${order.items.map(line => entry(line, order))}</ul>`
          : html`<p class="py-8 text-center">Sin items en la comanda</p>`
      }
      <p class="pt-4 pb-2 text-center text-sm opacity-75">Vista rápida · click fuera para cerrar</p>`,
    close,
  }))
}

/** How an order is called where there is little room. */
export const shortName = (order: Order) =>
  order.mesas?.numero_mesa || (isTakeaway(order) ? `#${order.id.slice(-4)}` : 'BAR')

/**
 * Takeaway has its own colour, which wins over the one the caller passes for the rest, orders at
 * the bar included.
 */
export const squareLook = (order: Order, atTable: string) =>
  isTakeaway(order) ? 'bg-secondary text-secondary-content' : atTable

/**
 * A table number comes first, as in shortName, so title and square agree: an order with a table is
 * called by it even if it also passes for takeaway.
 */
const titleOf = (order: Order) =>
  order.mesas?.numero_mesa
    ? `Mesa ${order.mesas.numero_mesa}`
    : isTakeaway(order)
      ? `Para Llevar #${order.id.slice(-4)}`
      : 'Barra'

function standing(order: Order) {
  const minutes = minutesSince(waitsSince(order), serviceTime())
  // The count leaves out cancelled lines, though the list below still shows them struck through.
  // It looks at the order's own lines only: a set menu of three dishes beside a cancelled coffee
  // gives 1.
  return html`<p class="flex items-center gap-3 pb-3">
    <b class="font-display grid min-h-12 min-w-12 place-items-center rounded-field px-2 text-lg ${squareLook(order, 'bg-base-300')}">
      ${shortName(order)}
    </b>
    <span>
      ⏱ ${minutes} min · ${order.items.filter(line => stateOf(line) !== 'cancelado').length} item(s)
      ${order.urgente ? html`<b class="text-error">· URGENTE</b>` : nothing}
    </span>
  </p>`
}

/**
 * A state without a word here reads SERVIDO in the list, so a new state needs its entry, or its
 * dishes would look served.
 */
const words: Partial<Record<LineState, string>> = {
  en_cocina: 'EN COCINA',
  en_pase: 'EN PASE',
  en_espera: 'ESPERA',
  cancelado: 'CANCELADO',
}

/**
 * A set menu gives its own row and then, by calling itself, one for each of its dishes. These
 * follow as further rows of the same list, not as a list inside it, so only the indent and the
 * badge tell that they belong to the menu.
 */
function entry(line: OrderLine, order: Order, isOfMenu = false): unknown {
  // An urgent order marks all its rows; in any other, each dish is judged by itself against the
  // priority categories.
  const goesFirst = order.urgente || isUrgentDish(line, page.priorityCategoryIds)
  // Cancelled is asked first, so such a dish is struck through in red; a served one is struck
  // through without the colour.
  const look =
    stateOf(line) === 'cancelado' ? 'text-error line-through' : isServed(line) ? 'line-through' : ''
  const wanted = wantedAs(line)
  // A missing quantity, or 0, shows as 1×.
  return html`<li class="flex gap-3 py-3 ${isOfMenu ? 'pl-8' : ''} ${isServed(line) ? 'opacity-60' : ''}">
      <b class="money text-lg">${line.cantidad || 1}×</b>
      <div class="min-w-0 flex-1">
        <p class="text-lg leading-snug wrap-break-word">
          ${goesFirst ? html`<span class="badge badge-warning badge-sm font-bold">YA</span>` : nothing}
          ${isOfMenu ? html`<span class="badge badge-secondary badge-sm">MENÚ</span>` : nothing}
          <span class=${look}>${line.nombre}</span>
        </p>
        ${wanted ? html`<p class="text-warning">📝 ${wanted}</p>` : nothing}
      </div>
      <span class="shrink-0 text-sm leading-7 font-semibold">${words[stateOf(line)] ?? 'SERVIDO'}</span>
    </li>
    ${dishListOf(line)?.map(dish => entry(dish, order, true))}`
}
