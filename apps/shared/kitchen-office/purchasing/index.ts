/**
 * The tab of the kitchen's purchases: one order that everybody fills, by supplier, and what was sent and has not come yet.
 *
 *   order.ts       what is read, the steps of an order, and its lines; line-form.ts, recurring.ts and stock.ts add some
 *   messages.ts    sends it on WhatsApp
 *   suppliers.ts, history.ts   dialogs
 *   hosts.ts       what is different at the owner's desk
 */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import {
  bySupplier,
  estimateOf,
  type OrderLine,
  productOf,
  quantityOf,
} from '../../../../domain/purchasing.ts'
import { ownTimeZone } from '../../../../domain/wall-clock.ts'
import { currency, formatPrice } from '../../currency.ts'
import { publish } from '../../handlers.ts'
import { icon, iconButton } from '../../icon.ts'
import { busyLabel } from '../../kit/index.ts'
import { notRead } from '../../kit/notice.ts'
import type { Tab } from '../state.ts'
import { openHistorialPedidos } from './history.ts'
import type { Purchasing } from './hosts.ts'
import { openAddLineaPedido } from './line-form.ts'
import { loadSender, sendWhatsAppOwner, sendWhatsAppProveedor } from './messages.ts'
import {
  avanzarEstadoPedido,
  buying,
  deleteLineaPedido,
  loadPedidoAbierto,
  retrocederEstadoPedido,
  turnTo,
  undoable,
} from './order.ts'
import { generarPedidoRecurrente } from './recurring.ts'
import { stateBadge } from './state-badge.ts'
import { addStockAlertsToPedido, loadStock, stockAlerts, stockBadge } from './stock.ts'
import { deleteProveedor, loadProveedores, openEditProveedor, openProveedoresModal } from './suppliers.ts'

/**
 * The keys matter: each function is published under its own name unless `how.names` has another
 * for it, so renaming one here also changes what scripts must call.
 */
const handlers = {
  ...{ avanzarEstadoPedido, retrocederEstadoPedido, openAddLineaPedido, deleteLineaPedido },
  ...{ generarPedidoRecurrente, addStockAlertsToPedido, sendWhatsAppOwner, sendWhatsAppProveedor },
  ...{ openProveedoresModal, openEditProveedor, deleteProveedor, openHistorialPedidos },
}

/**
 * Sets up the tab for one place. `buying.how` is shared by all the purchasing modules, so a second
 * call with another `how` changes the behaviour of the first tab too.
 */
export function purchases(how: Purchasing): Tab {
  buying.how = how
  // With `atDesk`, `deleteLineaPedido` goes out as `adminDeleteLinea`; `retrocederEstadoPedido`
  // isn't listed there and keeps its own name. The kitchen has no `names`, so there all of them
  // keep theirs.
  for (const [name, handler] of Object.entries(handlers)) publish({ [how.names?.[name] ?? name]: handler })
  // `waiting` is here the property of the tab, filled with `stockBadge`; the function called
  // `waiting` further down draws the button of another order.
  return { label: '🛒 Pedidos', open, draw, waiting: stockBadge }
}

function open() {
  // Forgets the order that somebody had turned to, so the tab opens on the usual one, and reads
  // the orders again. None of the four readings is waited for: they run side by side, and `draw`
  // has to cope with what isn't there yet.
  turnTo('')
  loadProveedores()
  loadStock()
  // Read on opening, so that the owner's phone and the restaurant's name are at hand when "Al
  // dueño" is tapped.
  loadSender()
}

/**
 * `isRead` stays true after the first success. When a later reading fails, the order read before
 * therefore stays below the notice, whose retry is `loadPedidoAbierto`. Until a first reading
 * succeeds, no order is drawn, so an unread one isn't taken for an empty one.
 */
const draw = () => html`
  <div class="h-full overflow-y-auto">
    <div class="mx-auto max-w-[110rem] space-y-2 px-3 pb-6 lg:px-4">
      ${toolbar()} ${stockAlerts()} ${otherOrders()}
      ${notRead('No se ha podido leer el pedido.', buying.failure, loadPedidoAbierto, { isThere: buying.isRead, look: '' })}
      ${buying.isRead ? orderInSight() : nothing}
    </div>
  </div>`

// ---------------------------------------------------------------- what can be done

const button = 'btn h-12 px-3 2xl:text-lg'

/** Each step is the one that was drawn, whatever has become of the order since. */
function steps() {
  // Kept for the tap: `move` sends the state of this very object as the one to start from, so a
  // step taken meanwhile by somebody else is noticed instead of being taken twice.
  const { order } = buying
  // This may be an order just received, which is no longer among `buying.orders`. At the desk
  // `canStepBack` is false, so it is undefined and the button is left out.
  const last = undoable()
  return html`
    ${last ? iconButton('undo', 'Deshacer estado', () => retrocederEstadoPedido(last), 'size-12') : nothing}
    <button class="${button} bg-base-100" @click=${() => avanzarEstadoPedido(order)}>
      ${busyLabel('order', 'Avanzar →', 'Un momento…')}
    </button>`
}

/** The toolbar stays in sight; on a phone only what adds to the order does. */
const toolbar =
  () => html`<div class="z-10 gap-2 bg-base-200 pb-1 max-md:contents md:sticky md:top-0 md:flex">
  <nav class="flex flex-1 items-center gap-1 sm:gap-2" aria-label="Pedido">
    ${stateBadge(buying.order?.estado ?? 'borrador', 'h-10 sm:badge-lg 2xl:text-lg')}
    ${steps()}
    <span class="ml-auto flex">
      ${iconButton('local_shipping', 'Proveedores', openProveedoresModal, 'size-12')}
      ${iconButton('history', 'Historial', openHistorialPedidos, 'size-12')}
    </span>
  </nav>
  <div class="flex gap-2 max-md:sticky max-md:top-0 max-md:z-10 max-md:bg-base-200 max-md:py-2 max-md:*:flex-1">
    <button class="${button} bg-base-100" @click=${generarPedidoRecurrente}>Recurrentes</button>
    <button class="${button} bg-base-100" @click=${sendWhatsAppOwner}>Al dueño</button>
    <button class="${button} btn-primary" @click=${openAddLineaPedido}>Añadir</button>
  </div>
</div>`

/** Orders that were sent wait beside the draft until they come. */
function otherOrders() {
  // Comparing the objects themselves works because `readOrders` picks the order out of the same
  // array, and both are put into `buying` together. A copy in `buying.order` would make the order
  // on the screen show up here as well. When no order is shown, all of them are listed.
  const others = buying.orders.filter(order => order !== buying.order)
  if (!others.length) return nothing
  return html`<nav class="flex gap-2 overflow-x-auto" aria-label="Otros pedidos">${repeat(others, order => order.id, waiting)}</nav>`
}

/**
 * A tap turns to the order and reads everything again, so its lines arrive with it. A sent order
 * with two lines reads "lunes 4, 14:07 · 2 líneas"; one without a sending time reads "Pedido en
 * marcha" instead of the time.
 */
const waiting = ({ id, estado, enviado_el, pedidos_lineas }: (typeof buying.orders)[number]) => html`
  <button class="${button} shrink-0 bg-base-100 font-normal" @click=${() => turnTo(id)}>
    ${stateBadge(estado)} ${enviado_el ? dayAndTime(enviado_el) : 'Pedido en marcha'} · ${countOf(pedidos_lineas)}
  </button>`

/**
 * Needs only the length, so it takes whole lines as well as the bare ids of the other orders. One
 * gives "1 línea", none gives "0 líneas".
 */
const countOf = ({ length }: unknown[]) => (length === 1 ? '1 línea' : `${length} líneas`)

/** "lunes 4, 14:07": some days have two orders. */
const dayAndTime = (instant: string) =>
  new Date(instant).toLocaleString('es-ES', { ...inWords, timeZone: ownTimeZone() })
/**
 * May stand below `dayAndTime`, since it is read only when that is called, after the module has
 * been set up.
 */
const inWords = { weekday: 'long', day: 'numeric', hour: '2-digit', minute: '2-digit' } as const

// ---------------------------------------------------------------- the order

function orderInSight() {
  // Without an order `lines` is empty too, so a missing draft and an empty one look alike here:
  // both give the same message.
  const { lines, how, order } = buying
  if (!lines.length)
    return html`<div class="grid justify-items-center gap-3 py-16 text-center text-lg 2xl:text-2xl">
      ${icon('shopping_cart', 'text-5xl opacity-50')}
      <p>${how.words.emptyOrder}</p>
    </div>`
  // Rounding needs the decimals of the currency in use. An estimate of 0 isn't shown, as it would
  // read like a price.
  const estimate = estimateOf(lines, currency().decimals)
  return html`
    <p class="flex justify-between px-1 py-2 font-semibold 2xl:text-2xl">
      <span>
        ${countOf(lines)}
        ${order?.enviado_el ? html`<span class="font-normal opacity-80">· ${dayAndTime(order.enviado_el)}</span>` : nothing}
      </span>
      ${estimate > 0 ? html`<span class="money">Est. ${formatPrice(estimate)}</span>` : nothing}
    </p>
    <div class="grid items-start gap-3 lg:grid-cols-2 2xl:grid-cols-3">${repeat(bySupplier(lines), group => group.id, supplierGroup)}</div>`
}

/**
 * The button needs both: the id to find the lines and the phone to write to. It hands over only
 * the id, and `sendWhatsAppProveedor` gathers the lines from `buying` at the tap, so the message
 * holds what is there then.
 */
const supplierGroup = ({ id, name, phone, lines }: ReturnType<typeof bySupplier>[number]) => html`
  <section class="card bg-base-100 p-3">
    <header class="flex items-center gap-2 pb-1">
      <div class="min-w-0 flex-1 leading-snug">
        <h2 class="text-lg font-bold wrap-anywhere 2xl:text-2xl">${name}</h2>
        ${phone ? html`<p class="text-sm opacity-75 2xl:text-lg">${phone}</p>` : nothing}
      </div>
      ${
        id && phone
          ? html`<button class="btn btn-success h-12 px-3 2xl:text-lg" @click=${() => sendWhatsAppProveedor(id)}>${icon('chat')} WhatsApp</button>`
          : nothing
      }
    </header>
    <ul class="divide-y divide-base-300">${repeat(lines, line => line.id, orderLine)}</ul>
  </section>`

function orderLine(line: OrderLine) {
  // Deleting sends the state that the order had when this line was drawn. If the order has been
  // sent since, the backend can tell from it that the line must stay. A line without a price, or
  // with a price of 0, shows its quantity alone.
  const { how, order } = buying
  return html`
  <li class="flex items-center gap-2 py-1.5">
    <div class="min-w-0 flex-1 leading-snug">
      <p class="text-lg font-medium wrap-anywhere 2xl:text-2xl">
        ${productOf(line)}
        ${line.es_recurrente && how.isDetailed ? html`<span title="Recurrente">↻</span>` : nothing}
      </p>
      <p class="2xl:text-xl">
        ${quantityOf(line)}${line.precio_estimado ? ` · ${formatPrice(line.precio_estimado)}` : nothing}
      </p>
      ${line.notas ? html`<p class="text-sm italic opacity-80 2xl:text-lg">${line.notas}</p>` : nothing}
    </div>
    ${iconButton('delete', `Eliminar: ${productOf(line)}`, () => deleteLineaPedido(line.id, order?.estado), 'size-12')}
  </li>`
}
