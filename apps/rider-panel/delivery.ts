/** A delivery: where it goes, what is to be collected there, and the one step that comes next. */
import { html, nothing } from 'lit-html'
import { asOrdered } from '../../domain/orders/as-ordered.ts'
import { balanceOf } from '../../domain/orders/balance.ts'
import { wayOfPaying } from '../../domain/ways-of-paying.ts'
import { serviceTime } from '../shared/clock.ts'
import { formatPrice } from '../shared/currency.ts'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { counted, unsentLine } from './list.ts'
import {
  agreedHour,
  customerOf,
  type Order,
  riderOf,
  type StepName,
  shortCode,
  stageOf,
  wayAtTheDoor,
} from './order.ts'
import { loadOrders } from './orders.ts'
import { scanCode } from './scanner.ts'
import { page } from './state.ts'
import { isSettling, myName, takeStep } from './steps.ts'

/**
 * In the kitchen, the estimate counts down from 15 minutes: four and a half minutes after
 * en_cocina_el, or after creado_el if that is missing, 4 whole minutes have passed and 11 are
 * shown. It stays between 0 and 15, even if the clocks disagree. An order that has ended shows
 * neither the money nor the telephone.
 */
export function delivery(order: Order) {
  const { direccion, notas_reparto, telefono } = order.datos_cliente
  const agreed = agreedHour(order)
  return html`
    <main class="mx-auto flex w-full max-w-xl flex-1 flex-col gap-3 p-3">
      <div class="flex flex-wrap items-center gap-x-2 px-1">
        <h1 class="money text-3xl">${shortCode(order)}</h1>
        ${
          order.estado === 'listo'
            ? html`<span class="badge badge-success badge-lg font-bold">¡Listo!</span>`
            : order.estado === 'en_cocina'
              ? html`<span class="badge badge-warning badge-lg font-bold">En Cocina</span>
                  <span class="ml-auto">Recogida estimada: <b>${minutesToPickUp(order)} minutos</b></span>`
              : stageOf(order) === 'collected'
                ? html`<span class="flex items-center gap-1 font-semibold text-success">${icon('check_circle')}Pedido Recogido</span>`
                : nothing
        }
      </div>
      <section class="rounded-box bg-base-100 p-3 shadow-sm">
        <h2 class="text-sm">Punto de Entrega${agreed ? html` · <b class="text-base">${agreed}</b>` : nothing}</h2>
        <p class="text-2xl leading-tight font-bold wrap-break-word short:text-xl">${direccion || 'Sin dirección'}</p>
        ${notas_reparto ? html`<p class="pt-1 text-lg wrap-break-word">${notas_reparto}</p>` : nothing}
      </section>
      ${stageOf(order) === 'ended' ? nothing : money(order)}
      <section class="rounded-box bg-base-100 p-3 shadow-sm">
        <h2 class="text-sm">Pedido de</h2>
        <p class="text-xl font-bold wrap-break-word">${customerOf(order)}</p>
        <p>${counted(asOrdered(order.items).length, 'artículo')} • ${formatPrice(order.total)}</p>
        ${telefono && stageOf(order) !== 'ended' ? html`<p>${telefono}</p>` : nothing}
      </section>
    </main>
    <footer class="sticky bottom-0 mx-auto flex w-full max-w-xl flex-col gap-2 border-t border-base-300 bg-base-200 p-3 pb-[max(0.75rem,env(safe-area-inset-bottom))]">
      ${unsentLine(order)} ${controls(order)}
    </footer>`
}

/** The kitchen takes a quarter of an hour. */
const minutesToPickUp = ({ en_cocina_el, creado_el }: Order) =>
  Math.min(15, Math.max(0, 15 - Math.floor((serviceTime() - Date.parse(en_cocina_el ?? creado_el)) / 60_000)))

/**
 * The order of the cases matters: money to give back comes before "Pagado", which would otherwise
 * hide it, and the amount to collect is what remains.
 */
function money(order: Order) {
  const { toCollect: owed, toReturn, change, lacking } = balanceOf(order)
  // After the delivery the refund is no longer announced, and the section goes by what is still
  // owed.
  if (toReturn && stageOf(order) !== 'delivered')
    return html`<section class="flex flex-wrap items-baseline justify-between gap-x-3 rounded-box bg-accent p-3 text-accent-content">
      <span class="text-xl font-bold">Devolver al cliente</span> <b class="money text-4xl">${formatPrice(toReturn)}</b>
    </section>`
  // Nothing owed means paid, whatever the way of paying.
  if (!owed)
    return html`<section class="flex items-center gap-2 rounded-box bg-success p-3 text-2xl font-bold text-success-content">
      ${icon('check_circle')}Pagado
    </section>`
  // A change of null leaves out the line about the note the customer pays with. Otherwise an
  // amount that is lacking goes before the change, so the rider does not read both. The other ways
  // of paying are offered between pick-up and delivery, and just to the rider who carries the
  // order.
  return html`<section class="rounded-box bg-accent p-3 text-accent-content">
    <p class="flex flex-wrap items-baseline justify-between gap-x-3">
      <span class="text-xl font-bold">Cobrar ${wordsFor(wayAtTheDoor(order))}</span>
      <b class="money text-4xl">${formatPrice(owed)}</b>
    </p>
    ${
      change === null
        ? nothing
        : html`<p class="flex flex-wrap items-baseline justify-between gap-x-3 text-xl">
            <span>Paga con ${formatPrice(order.datos_cliente.cambio_de)}</span>
            ${
              lacking
                ? html`<b role="alert">No llega: faltan <span class="money">${formatPrice(lacking)}</span></b>`
                : html`<b>Cambio: <span class="money">${formatPrice(change)}</span></b>`
            }
          </p>`
    }
    ${stageOf(order) === 'collected' && riderOf(order) === myName() ? otherWays(order) : nothing}
  </section>`
}

/**
 * The pattern fits the whole word alone: "Tarjeta" becomes "con tarjeta", while a longer name that
 * begins with it keeps its capital.
 */
const wordsFor = (method: string) =>
  wayOfPaying(method) === 'cash' ? 'en efectivo' : `con ${method.replace(/^Tarjeta$/, 'tarjeta')}`

/** The customer at the door pays in another way than was said on the telephone. */
function otherWays(order: Order) {
  const chosen = wayAtTheDoor(order)
  // The chosen way is added in case the list lacks it, so one button is pressed in any case. The
  // Set drops the double: Efectivo and Tarjeta with Tarjeta chosen stay two, with Vale chosen they
  // become three.
  const ways = [...new Set([...page.waysToPay, chosen])]
  // With a single way there is nothing to choose. A tap below is kept in page.paysOtherwise under
  // the order's id; nothing is sent at that moment.
  if (ways.length < 2) return nothing
  return html`<div class="flex flex-wrap gap-2 pt-2" role="group" aria-label="¿Cómo paga el cliente?">
    ${ways.map(
      method => html`<button
        class="btn h-12 flex-1 ${method === chosen ? 'btn-neutral' : ''}"
        aria-pressed=${method === chosen}
        @click=${() => {
          page.paysOtherwise[order.id] = method
          redraw()
        }}
      >${method}</button>`,
    )}
  </div>`
}

// ---------------------------------------------------------------- what the rider does next

const tile = 'btn h-16 flex-col flex-nowrap gap-1 bg-base-100 px-1 leading-none'

/**
 * The checks build on each other. An order that has ended says so to anyone; after that, another
 * rider's order stops here, before any button that would move it on. What comes later can
 * therefore take the order to be free or the rider's own.
 */
function controls(order: Order) {
  const { direccion, telefono } = order.datos_cliente
  const stage = stageOf(order)
  const rider = riderOf(order)
  if (stage === 'ended')
    return ending(
      order.estado === 'pagada' ? 'Pedido cerrado' : 'Pedido cancelado',
      'No hay nada más que hacer.',
    )
  // An order without a rider passes, which lets it be accepted in the next line.
  if (rider && rider !== myName()) return ending(`Este pedido lo lleva ${rider}.`)
  if (stage === 'pending') return stepButton(order, 'aceptar', 'ACEPTAR SERVICIO')
  if (stage === 'delivered') return ending('¡Pedido Entregado!', `Buen trabajo, ${myName()}.`)
  // Left for an order under way. The tiles share the width evenly however many there are: the
  // route needs an address, the call a telephone, and scanning is there in any case. The number is
  // reduced to digits and plus signs for the tel: link, so 555 01-23 becomes 5550123. Below them,
  // an accepted order is offered the pick-up, and otherwise the delivery.
  return html`
    <div class="grid auto-cols-fr grid-flow-col gap-2">
      ${
        direccion
          ? html`<a class=${tile} href=${routeTo(direccion)} target="_blank" rel="noopener">
              ${icon('navigation', 'text-primary')}Ver ruta Maps
            </a>`
          : nothing
      }
      ${
        telefono
          ? html`<a class=${tile} href="tel:${telefono.replace(/[^\d+]/g, '')}">${icon('call', 'text-primary')}Llamar</a>`
          : nothing
      }
      <button class=${tile} @click=${scanCode}>${icon('qr_code_scanner', 'text-primary')}Escanear QR</button>
    </div>
    ${
      stage === 'accepted'
        ? html`<p class="text-center font-semibold">Pedido Aceptado • En camino al local</p>
            ${stepButton(order, 'recoger', 'Confirmar Recogida')}`
        : stepButton(order, 'entregar', 'Marcar como Entregado')
    }`
}

/**
 * Passes on the id and not the order, so takeStep() does not depend on the object this draw was
 * made from.
 */
function stepButton({ id }: Order, what: StepName, label: string) {
  // Not tied to this order or step: while any press is pending, the button is locked and shows the
  // spinner. isSettling() locks it too, but without the spinner.
  const isWaiting = page.pressing !== null
  return html`<button
    class="btn btn-primary h-20 w-full text-2xl leading-tight disabled:bg-primary/60 disabled:text-primary-content"
    ?disabled=${isWaiting || isSettling()}
    @click=${() => takeStep(id, what)}
  >${isWaiting ? html`<span class="loading loading-spinner"></span>` : nothing}${label}</button>`
}

/**
 * Closes the footer when the rider has no step to take: the one button leads back through
 * leaveOrder(). An empty text leaves out the second line.
 */
const ending = (title: string, text = '') => html`
  <p class="text-center text-2xl font-bold wrap-break-word">${title}</p>
  ${text ? html`<p class="text-center text-lg">${text}</p>` : nothing}
  <button class="btn btn-primary h-16 w-full text-xl" @click=${leaveOrder}>Volver al inicio</button>`

/** The page that was opened for one order has no other place to go. */
export function leaveOrder() {
  // Nothing after this line runs for such a page; the reload replaces the clearing and the drawing
  // below.
  if (page.askedFor) return location.reload()
  // The page is drawn at once with what it already holds. loadOrders() is started last and not
  // awaited, so the way back does not hang on the network.
  page.openId = null
  scrollTo(0, 0)
  redraw()
  loadOrders()
}

/** On a phone it opens the app in which the rider finds his way. */
const routeTo = (address: string) =>
  `https://www.google.com/maps/dir/?api=1&destination=${encodeURIComponent(address)}&travelmode=motorcycle`
