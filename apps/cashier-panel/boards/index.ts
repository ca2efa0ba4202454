/**
 * The boards on which the restaurant follows its orders for outside: those that are picked up, and those that are delivered.
 *
 *   columns.ts   what stands where; card.ts: one order
 *   life.ts      where an order stands, and what comes next
 *   steps.ts     moves it; money.ts: collects and gives back; pro-forma.ts and whatsapp.ts: what its customer gets
 *   still.ts     nothing moves under a finger
 */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import type { Order } from '../../shared/dining-room/records.ts'
import { icon } from '../../shared/icon.ts'
import { page } from '../state.ts'
import { openTakeawayModal } from '../takeaway/index.ts'
import { orderCard } from './card.ts'
import { type Board, type Column, columns } from './columns.ts'
import { comeDown, leave, ordersOnBoard, tapped } from './still.ts'

export { _editTakeawayOrder } from './card.ts'
export { _collectTakeawayPayment, _confirmRiderCash, _deleteTakeawayOrder } from './money.ts'
export { _printOrderProforma } from './pro-forma.ts'
export {
  _advanceTakeawayOrder,
  _deliverTakeawayOrder,
  _rewindTakeawayOrder,
  _shipDeliveryOrder,
} from './steps.ts'
export { _sendTakeawayWhatsApp } from './whatsapp.ts'

/**
 * The list is fetched once per drawing and then split by state, so every column shows the same
 * moment, even while a finger holds the board. An order whose state belongs to no column is not
 * drawn. The press and click listeners capture: they run on the way down, before the handlers of
 * cards and buttons, and that is how an astray tap can be stopped in time. Only the first column
 * gets the button for a new order.
 */
export function ordersScreen(board: Board) {
  const orders = ordersOnBoard(board)
  return html`<main
    class="flex min-w-0 flex-1 gap-2 p-2 xl:gap-3 xl:p-3 max-md:flex-col max-md:overflow-y-auto
      md:max-lg:grid md:max-lg:grid-cols-2 md:max-lg:grid-rows-2 ${columns[board].length > 3 ? '' : 'md:max-lg:*:first:row-span-2'}"
    @pointerdown=${{ handleEvent: comeDown, capture: true }}
    @pointerup=${leave}
    @pointercancel=${leave}
    @click=${{ handleEvent: tapped, capture: true }}
    @contextmenu=${(event: Event) => event.preventDefault()}
  >
    ${columns[board].map((column, place) =>
      columnOf(
        column,
        orders.filter(({ estado }) => column.states.includes(estado)),
        place ? nothing : newOrder(board),
      ),
    )}
  </main>`
}

/**
 * The class order-list is no mere styling: after each drawing still.ts looks for it and notes the
 * position of each child in it, so the cards must stay its direct children. While the page is
 * loading, skeletons stand in, because the words for an empty column would claim that there are no
 * orders.
 */
const columnOf = ({ id, title, look, empty }: Column, orders: Order[], foot: unknown) => html`
  <section class="flex min-h-0 min-w-0 flex-1 flex-col max-md:contents" aria-labelledby="title-${id}">
    <h2 class="flex items-center gap-2 px-1 pb-2 font-semibold">
      <span class="h-5 w-1.5 rounded-full ${look}"></span>
      <span id="title-${id}" class="min-w-0 flex-1 truncate">${title}</span>
      <span id="count-${id}" class="badge money font-semibold">${orders.length}</span>
    </h2>
    <div id="list-${id}" class="order-list flex flex-col gap-2 md:min-h-0 md:flex-1 md:overflow-y-auto md:overscroll-contain">
      ${page.start === 'loading' ? loading : orders.length ? cards(orders) : nothingHere(empty)}
    </div>
    ${foot}
  </section>`

/**
 * Keyed by id, so a card's element moves with its order within the list. Without the key an
 * element could pass to another order, and still.ts, which remembers places by element, would take
 * the new one for long seen.
 */
const cards = (orders: Order[]) => repeat(orders, ({ id }) => id, orderCard)

const nothingHere = (words: string) => html`
  <p class="rounded-box border border-dashed border-base-content/25 px-4 py-8 text-center opacity-75">${words}</p>`

const loading = html`<div class="skeleton h-48 shrink-0"></div><div class="skeleton h-48 shrink-0"></div>`

const newOrder = (board: Board) => html`
  <button
    class="btn btn-primary btn-xl h-16 w-full shrink-0 text-lg max-md:sticky max-md:bottom-0 max-md:z-10 max-md:order-1 max-md:mt-auto max-md:shadow-[0_0_0_0.5rem_var(--color-base-200)] md:mt-2"
    @click=${() => openTakeawayModal(board === 'delivery' ? 'Domicilio' : 'Para Llevar')}
  >${icon('add')} Nuevo pedido</button>`
