/** Draws a card of the board. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { stateOf } from '../../domain/orders/states.ts'
import { dismissCancelled } from './cancellations.ts'
import type { Card, Row } from './card-view.ts'
import type { CancelledCard } from './records.ts'
import { itemTouchEnd, itemTouchMove, itemTouchStart, marcharPase, todoListoEstacion } from './workflow.ts'

export const orderCard = (card: Card) => html`
  <article class="card w-80 shrink-0 border-2 border-base-300 bg-base-100">
    <header class="px-4 py-3"><h2 class="text-3xl font-bold">${card.title}</h2></header>
    <ul class="flex-1 overflow-y-auto" @pointermove=${itemTouchMove}>
      ${card.sections.map(section =>
        section.courses.map(course =>
          repeat(
            course.rows,
            row => row.key,
            row => dishRow(card, row),
          ),
        ),
      )}
    </ul>
    ${card.allAtPass ? html`<button class="btn btn-success" @click=${() => todoListoEstacion(card.order.id)}>TODO LISTO</button>` : nothing}
  </article>`

const dishRow = ({ order }: Card, { key, position, place, dish, marches, course }: Row) => html`
  ${marches ? html`<li><button class="btn btn-info btn-block" @click=${() => marcharPase(order.id, course)}>Marchar Pase ${course}º y Servir Resto</button></li>` : nothing}
  <li
    id="item-${key}"
    class="px-4 py-3"
    @pointerdown=${(event: Event) => itemTouchStart(event, order.id, position, place)}
    @pointerup=${(event: Event) => itemTouchEnd(event, order.id, position, place)}
  >${dish.cantidad || 1}x ${dish.nombre} ${stateOf(dish)}</li>`

export const cancelledCard = (card: CancelledCard) => html`
  <article class="card w-80 shrink-0 border-2 border-error bg-base-100 p-4">
    <h2 class="text-2xl font-bold">⛔ MESA ${card._mesaNum || '--'} — ANULADA</h2>
    <ul class="flex-1">${card.items.map(dish => html`<li class="line-through">${dish.cantidad || 1}x ${dish.nombre}</li>`)}</ul>
    <button class="btn btn-error" @click=${() => dismissCancelled(card.id)}>ENTENDIDO</button>
  </article>`
