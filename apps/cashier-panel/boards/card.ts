/** One order on a board: who gets it, what it costs, and the next thing to be done with it. */
import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { balanceOf } from '../../../domain/orders/balance.ts'
import { quantityOf } from '../../../domain/orders/prices.ts'
import { notesOfOrder } from '../../../domain/orders/readers.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import type { Order } from '../../shared/dining-room/records.ts'
import { icon } from '../../shared/icon.ts'
import { isBusy, openDialog } from '../../shared/kit/index.ts'
import { openTakeawayModal, wallClock, wallClockAt } from '../takeaway/index.ts'
import {
  canChangeRider,
  codeOf,
  type Handover,
  handoverOf,
  isDelivery,
  isOfPlatform,
  isSettled,
  isWithRider,
  linesOf,
  methodOfRider,
  stateAfter,
} from './life.ts'
import { _collectTakeawayPayment, _confirmRiderCash, _deleteTakeawayOrder } from './money.ts'
import { _printOrderProforma } from './pro-forma.ts'
import {
  _advanceTakeawayOrder,
  _deliverTakeawayOrder,
  _endLongPress,
  _shipDeliveryOrder,
  _startLongPress,
  freeOfRider,
} from './steps.ts'
import { orderOnBoard } from './still.ts'
import { _sendTakeawayWhatsApp, canBeTold } from './whatsapp.ts'

/** Drawn anew only when something about the order has changed. */
export const orderCard = (order: Order) =>
  guard([order, isBusy(order.id), currency().code], () => renderTakeawayOrderCard(order))

function renderTakeawayOrderCard(order: Order) {
  const { id, total, datos_cliente: customer } = order
  const name = nameOf(order)
  const code = codeOf(order)
  const notes = notesOfOrder(order)
  return html`<article
    class="order-card"
    aria-label="${name} ${code}"
    aria-busy=${isBusy(id)}
    data-offers=${[order.estado, handoverOf(order)].join()}
    @pointerdown=${(event: Event) => _startLongPress(event, id)}
    @pointerup=${_endLongPress}
    @pointerleave=${_endLongPress}
    @pointercancel=${_endLongPress}
  >
    <p class="flex flex-wrap items-center gap-x-1.5 gap-y-1 text-sm">
      <time class="money opacity-75">${wallClockAt(order.creado_el).time}</time>
      ${customer.hora_recogida ? pickUp(customer.hora_recogida) : nothing} ${payment(order)} ${road(order)}
    </p>
    <div class="flex items-start gap-2">
      <h3 class="line-clamp-2 min-w-0 flex-1 text-lg leading-tight font-semibold wrap-anywhere">
        ${name} <span class="money text-sm opacity-75">${code}</span>
      </h3>
      <p class="text-right leading-tight">
        <b class="money text-xl">${formatPrice(total)}</b>
        ${
          isOfPlatform(order) && customer.comision_pct
            ? html`<small class="block">-${customer.comision_pct}% · Neto: ${formatPrice(customer.neto_restaurante)}</small>`
            : nothing
        }
      </p>
    </div>
    <p class="line-clamp-2 text-sm wrap-anywhere @max-xs:line-clamp-1">${contentsOf(order)}</p>
    <p class="line-clamp-2 text-sm wrap-anywhere opacity-75">${whereaboutsOf(order).join(' · ')}</p>
    ${notes ? html`<p class="rounded-field bg-warning/20 px-2 py-1 text-sm font-semibold wrap-anywhere">📝 ${notes}</p>` : nothing}
    <div class="flex gap-1.5 pt-1">${next(order)} ${others(order)}</div>
  </article>`
}

// ---------------------------------------------------------------- words

const nameOf = ({ datos_cliente }: Order) => datos_cliente.nombre || 'Sin nombre'

/** "21:30", and the day when it is another one. */
function pickUp(moment: string) {
  const [day, time = day] = moment.split('T')
  const isToday = day === time || day === wallClock().date
  return html`<b class="badge badge-neutral badge-soft gap-1 px-2" title="Hora de recogida">
    ${icon('schedule', 'text-sm/none')}
    <span class="money">${isToday ? '' : `${day.slice(8)}/${day.slice(5, 7)} `}${time.slice(0, 5)}</span>
  </b>`
}

/** A pulsing dot draws the eye, while what is to be read or pressed keeps still. */
const beat = html`<span class="size-2 animate-pulse rounded-full bg-current"></span>`

const badge = (
  words: string,
  look: string,
  draws = false,
) => html`<span class="badge gap-1.5 px-2 font-medium ${look}">
  ${draws ? beat : nothing} ${words}
</span>`

function payment(order: Order) {
  const { pagado, estado, datos_cliente: customer } = order
  if (isOfPlatform(order))
    return badge(`💳 ${customer.canal_nombre || 'Plataforma'}`, 'badge-secondary badge-soft')
  if (isWithRider(order)) {
    const rest = customer.por_cobrar ? ` ${formatPrice(customer.por_cobrar)}` : ''
    return badge(`${methodOfRider(order)} pendiente${rest}`, 'badge-warning', true)
  }
  const { lacking } = balanceOf(order)
  if (lacking)
    return badge(
      `Paga con ${formatPrice(customer.cambio_de)}: faltan ${formatPrice(lacking)}`,
      'badge-error',
      true,
    )
  if (!pagado) return badge('Pendiente', 'badge-warning', true)
  if (!isSettled(order)) return badge(`Faltan ${formatPrice(customer.por_cobrar)}`, 'badge-warning', true)
  return badge(estado === 'entregado' ? '✓ Cobrado' : '✓ Pagado', 'badge-success badge-soft')
}

function road({ estado }: Order) {
  if (estado === 'entregado') return badge('✓ Entregado', 'badge-success badge-soft')
  return estado === 'en_reparto' ? badge('En camino', 'badge-info', true) : nothing
}

function contentsOf(order: Order) {
  const lines = linesOf(order)
  const first = lines.slice(0, 3).map(line => `${quantityOf(line)}x ${line.nombre}`)
  return first.join(' · ') + (lines.length > 3 ? ` +${lines.length - 3} más` : '')
}

const whereaboutsOf = (order: Order) => {
  const { telefono, direccion, repartidor_nombre } = order.datos_cliente
  return [
    ...(repartidor_nombre ? [`🛵 ${repartidor_nombre}`] : []),
    telefono || 'Sin teléfono',
    ...(isDelivery(order) ? [direccion || 'Sin dirección'] : []),
  ]
}

// ---------------------------------------------------------------- buttons

const handovers: Record<Handover, [words: unknown, use: (id: string) => unknown, look: string]> = {
  send: ['ENTREGAR', _shipDeliveryOrder, 'btn-primary'],
  charge: [html`${beat} COBRAR`, _collectTakeawayPayment, 'btn-primary'],
  confirm: [html`${beat} CONFIRMAR COBRO`, _confirmRiderCash, 'btn-primary'],
  close: ['ENTREGADO', _deliverTakeawayOrder, 'btn-success'],
}

function next(order: Order) {
  const handover = handoverOf(order)
  if (handover) {
    const [words, use, look] = handovers[handover]
    return mainButton(
      order,
      handover === 'close' && order.estado !== 'listo' ? 'CERRAR PEDIDO' : words,
      use,
      look,
    )
  }
  if (!stateAfter(order)) return nothing
  const words = order.estado === 'en_cocina' ? 'Marcar Listo' : 'Enviar a Cocina'
  return mainButton(order, words, _advanceTakeawayOrder, 'btn-primary btn-soft')
}

const mainButton = ({ id }: Order, words: unknown, use: (id: string) => unknown, look: string) => html`
  <button class="btn ${look} h-12 min-w-0 flex-1 px-2 text-base leading-tight" @click=${() => use(id)}>
    ${isBusy(id) ? html`<span class="loading loading-spinner loading-sm"></span>` : nothing} ${words}
  </button>`

const others = (order: Order) => html`
  ${canBeTold(order) ? smallButton('chat', 'Enviar WhatsApp', () => _sendTakeawayWhatsApp(order.id), 'text-success') : nothing}
  ${
    canChangeRider(order)
      ? more(order)
      : html`<span class="contents @max-xs:hidden">${changes(order)}</span>
          <span class="contents @xs:hidden">${more(order)}</span>`
  }`

const more = (order: Order) => smallButton('more_vert', 'Más', () => showChanges(order))

const changes = ({ id }: Order) => html`
  ${smallButton('edit', 'Editar', () => _editTakeawayOrder(id))}
  ${smallButton('receipt_long', 'Imprimir ticket de venta (proforma)', () => _printOrderProforma(id))}
  ${smallButton('delete', 'Eliminar', () => _deleteTakeawayOrder(id))}`

const smallButton = (sign: string, words: string, use: () => unknown, look = '') => html`
  <button class="btn size-12 px-0 ${look}" aria-label=${words} title=${words} @click=${use}>${icon(sign)}</button>`

/** In a narrow column they have no place on the card, nor beside a rider. */
const showChanges = (order: Order) =>
  openDialog(close => {
    const button = (sign: string, words: string, use: (id: string) => unknown) => html`
      <button
        class="btn btn-xl justify-start text-lg"
        @click=${() => {
          close()
          use(order.id)
        }}
      >${icon(sign)} ${words}</button>`
    return {
      title: `${nameOf(order)} ${codeOf(order)}`,
      size: 'small',
      close,
      body: html`<div class="grid gap-3">
        ${button('edit', 'Editar', _editTakeawayOrder)} ${button('receipt_long', 'Imprimir proforma', _printOrderProforma)}
        ${canChangeRider(order) ? button('two_wheeler', `Quitar a ${order.datos_cliente.repartidor_nombre}`, freeOfRider) : nothing}
        ${button('delete', 'Eliminar', _deleteTakeawayOrder)}
      </div>`,
      actions: nothing,
    }
  })

/** "Editar": it is taken once more, with all that is known of it. */
export function _editTakeawayOrder(id: string) {
  const order = orderOnBoard(id)
  if (order) openTakeawayModal(order.tipo, order)
}
