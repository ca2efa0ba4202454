/** The deliveries from which a rider chooses, and those that he carries. */
import { html, nothing } from 'lit-html'
import { asOrdered } from '../../domain/orders/as-ordered.ts'
import { balanceOf } from '../../domain/orders/balance.ts'
import { serviceTime } from '../shared/clock.ts'
import { formatPrice } from '../shared/currency.ts'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { agreedHour, customerOf, type Order, riderOf, shortCode } from './order.ts'
import { loadOrders } from './orders.ts'
import { page } from './state.ts'
import { changeButtons, myOrders, unsentSteps } from './steps.ts'

/**
 * The cards win whenever there are any. With none, page.readAt decides: once a read has succeeded,
 * or its time came back with the kept orders, the empty page shows; before that only the spinner
 * does, so that a slow start is not taken for a day without deliveries.
 */
export function list() {
  const mine = myOrders()
  return html`
    <main class="mx-auto flex w-full max-w-xl flex-1 flex-col gap-3 p-3">
      ${
        mine.length
          ? html`
              <div class="flex items-center gap-2 pl-1">
                <h1 class="flex-1 text-2xl font-bold">${counted(mine.length, 'pedido')}</h1>
                ${refreshButton()}
              </div>
              ${mine.map(card)}`
          : page.readAt
            ? nothingToDo()
            : html`<span class="loading loading-spinner loading-lg m-auto text-primary" role="status" aria-label="Cargando pedidos"></span>`
      }
      ${riderLine(mine)}
    </main>`
}

/**
 * Adds a plain "s" for every count but one: "0 pedidos", "1 pedido", "2 pedidos". It suits only
 * words that form their plural in that way.
 */
export const counted = (count: number, what: string) => `${count} ${what}${count === 1 ? '' : 's'}`

/**
 * A tap runs loadOrders, which returns at once unless page.start is 'running'.
 */
const refreshButton = () => html`
  <button class="btn h-14 bg-base-100 text-base" @click=${loadOrders}>${icon('refresh')}Actualizar</button>`

/**
 * The green line needs both a read that succeeded and a last attempt that was not lost to the
 * network. After a network error it goes, while the rest stays.
 */
const nothingToDo = () => html`
  <div class="m-auto flex flex-col items-center gap-3 py-8 text-center text-lg">
    ${icon('two_wheeler', 'text-6xl opacity-50')}
    <h1 class="text-2xl font-bold">No hay pedidos pendientes.</h1>
    <p>Se actualizará automáticamente.</p>
    ${page.isReached && page.readAt ? html`<p class="flex items-center gap-2 text-success"><span class="size-2.5 rounded-full bg-current"></span>Escuchando pedidos</p>` : nothing}
    ${refreshButton()}
  </div>`

/**
 * Keyed by the stored estado. A value without an entry gets the kitchen badge in card, so a new
 * state that means something else needs its own line here.
 */
const states: Record<string, [name: string, look: string]> = {
  en_reparto: ['En reparto', 'badge-info'],
  listo: ['Listo', 'badge-success'],
  entregado: ['Entregado', 'badge-neutral'],
}

function card(order: Order) {
  const [state, look] = states[order.estado] ?? ['En cocina', 'badge-warning']
  const { direccion } = order.datos_cliente
  const rider = riderOf(order)
  const agreed = agreedHour(order)
  // Whole minutes, rounded down: 119 seconds give 1. The floor of 0 keeps an order whose creado_el
  // lies ahead of the service time from showing a negative age.
  const minutes = Math.max(0, Math.floor((serviceTime() - Date.parse(order.creado_el)) / 60_000))
  return html`
    <button
      class="flex w-full flex-col gap-1.5 rounded-box border-2 ${rider ? 'border-primary' : 'border-base-300'} bg-base-100 p-3 text-left shadow-sm active:bg-base-200"
      @click=${() => openOrder(order.id)}
    >
      <span class="flex flex-wrap items-center gap-x-2">
        <b class="money text-2xl">${shortCode(order)}</b>
        <span class="badge ${look} font-semibold">${state}</span>
        <span class="money ml-auto text-2xl">${formatPrice(order.total)}</span>
      </span>
      ${direccion ? html`<b class="line-clamp-2 text-xl leading-tight wrap-break-word">${direccion}</b>` : nothing}
      <span class="line-clamp-2 wrap-break-word">${customerOf(order)} · ${counted(asOrdered(order.items).length, 'artículo')}</span>
      <span class="flex flex-wrap items-center gap-1.5">
        ${moneyBadges(order)}
        ${rider ? html`<span class="flex min-w-0 items-center gap-1">${icon('two_wheeler')}<span class="truncate">${rider}</span></span>` : nothing}
        <span class="ml-auto">${agreed ? html`Entrega: <b>${agreed}</b>` : `Hace ${minutes}min`}</span>
      </span>
      ${unsentLine(order)}
    </button>`
}

/**
 * The amount is left out when all of the total is owed, as the card shows that figure already: of
 * 24, 24 owed reads just "Cobrar", while 10 owed adds the price. A change of null brings no second
 * badge; otherwise a sum that is lacking takes the place of the change.
 */
function moneyBadges(order: Order) {
  const { toCollect: owed, change, lacking } = balanceOf(order)
  return html`
    ${
      owed
        ? html`<span class="badge badge-accent badge-lg font-bold">Cobrar${owed === order.total ? nothing : ` ${formatPrice(owed)}`}</span>`
        : html`<span class="badge badge-soft badge-success badge-lg font-bold">Pagado</span>`
    }
    ${change === null ? nothing : html`<span class="badge badge-outline badge-lg font-bold">${lacking ? `No llega: faltan ${formatPrice(lacking)}` : `Cambio: ${formatPrice(change)}`}</span>`}`
}

/** Steps that the rider took with this order and nobody else knows yet. */
export function unsentLine({ id }: Order) {
  const unsent = unsentSteps().filter(step => step.order === id)
  if (!unsent.length) return nothing
  // Until the acceptance itself is stored, another rider can still take the order, hence the extra
  // warning. Waiting steps of the other kinds show the first sentence only.
  const isOpen = unsent.some(step => step.what === 'aceptar')
  return html`<span class="flex items-center gap-1.5 leading-tight font-semibold text-error">
    ${icon('cloud_off')}
    <span>Sin enviar todavía…${isOpen ? ' Otro repartidor puede aceptarlo antes.' : nothing}</span>
  </span>`
}

/** The phone may go from one rider to the next; what he carries has his name on it. */
function riderLine(mine: Order[]) {
  // One order with a rider's name on it is enough to hide the button. news.ts compares that name
  // with the rider's own, so a change in between would make his orders look like somebody else's.
  // An empty list counts as free.
  const isFree = !mine.some(riderOf)
  return html`<p class="mt-auto flex min-h-14 items-center gap-2 px-1">
    <span class="min-w-0 flex-1 truncate">Repartes como <b>${page.riderName}</b></span>
    ${isFree ? html`<button class="btn btn-ghost h-14" @click=${askName}>Cambiar</button>` : nothing}
  </p>`
}

/**
 * Only raises the flag and draws again; saveName in rider-name.ts lowers it once a name is given.
 */
function askName() {
  page.asksForName = true
  redraw()
}

function openOrder(id: string) {
  // While openId is set, a step back leads to leaveOrder (main.ts), except on a page asked for one
  // order. The scroll goes to the top because the tapped card may have been far down the list.
  page.openId = id
  scrollTo(0, 0)
  changeButtons()
}
