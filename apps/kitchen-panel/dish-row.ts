/** Draws one dish of a card, and over it the button that starts its course. */
import { html, nothing } from 'lit-html'
import type { LineState, OrderLine } from '../../domain/orders/order-line.ts'
import { noteOf, optionNames } from '../../domain/orders/readers.ts'
import { stateOf } from '../../domain/orders/states.ts'
import { icon } from '../shared/icon.ts'
import type { Card, Row } from './card-view.ts'
import { page } from './state.ts'
import { itemTouchEnd, itemTouchStart, marcharPase } from './workflow.ts'

interface Look {
  row: string
  name: string
  badge: string
  word: string
}

const cooking: Look = { row: '', name: '', badge: 'badge-ghost', word: 'COCINA' }

const looks: Partial<Record<LineState, Look>> = {
  en_pase: {
    row: 'bg-warning/20 border-l-6 border-l-warning',
    name: '',
    badge: 'badge-warning',
    word: 'EN PASE',
  },
  cancelado: {
    row: 'bg-error/20',
    name: 'text-error line-through',
    badge: 'badge-error',
    word: 'ANULADO',
  },
  en_espera: {
    row: 'cursor-not-allowed opacity-40 saturate-0',
    name: '',
    badge: 'badge-ghost',
    word: 'ESPERA',
  },
}

const serving: Look = {
  row: 'scale-[1.02] bg-[#a7f3d0] text-black',
  name: 'line-through',
  badge: 'border-0 bg-emerald-800 text-white',
  word: 'SERVIDO',
}

export function dishRow({ order }: Card, row: Row) {
  const { key, position, place, dish, course } = row
  const look = page.servingMarks.has(key) ? serving : (looks[stateOf(dish)] ?? cooking)
  return html`
    ${row.marches ? marchButton(order.id, course) : nothing}
    <li
      id="item-${key}"
      class="dish-row flex min-h-16 gap-3 px-4 py-3 select-none ${look.row}"
      @pointerdown=${(event: Event) => itemTouchStart(event, order.id, position, place)}
      @pointerup=${(event: Event) => itemTouchEnd(event, order.id, position, place)}
    >
      <span class="money text-2xl leading-none ${look === looks.en_pase ? 'text-warning' : ''}">
        ${dish.cantidad || 1}x
      </span>
      <div class="min-w-0 flex-1 leading-snug">
        ${chips(row)}
        <p class="${page.ticketFontSize} font-semibold wrap-break-word ${look.name}">
          ${urgentChip(dish)}${dish.nombre.toUpperCase()}
        </p>
        ${details(row)}
      </div>
      <div class="grid shrink-0 content-start justify-items-end gap-1 text-xs">
        <span class="badge badge-sm ${look.badge}">${look.word}</span>
        ${course > 0 ? html`<span class="opacity-60">${course}º Pase</span>` : nothing}
      </div>
    </li>`
}

const marchButton = (orderId: string, course: number) => html`
  <li class="p-2">
    <button class="btn btn-info btn-block h-14 text-base" @click=${() => marcharPase(orderId, course)}>
      ${icon('play_arrow')} Marchar Pase ${course}º y Servir Resto
    </button>
  </li>`

const chips = ({ key, dish, menu }: Row) => {
  const isNew = page.newItemMarks.has(key)
  if (!isNew && !menu) return nothing
  return html`<p class="mb-1 flex flex-wrap gap-1">
    ${isNew ? html`<span class="badge badge-success badge-sm font-bold">NUEVO</span>` : nothing}
    ${
      menu
        ? html`<span class="badge badge-secondary badge-sm">MENÚ</span>
            <span class="badge badge-ghost badge-sm">${dish.pase_nombre || 'PLATO'}</span>`
        : nothing
    }
  </p>`
}

const urgentChip = (dish: OrderLine) =>
  dish.urgente || page.priorityCategoryIds.has(dish.categoria_id ?? '')
    ? html`<span class="badge badge-sm mr-1 font-bold ${dish.urgente ? 'badge-error' : 'badge-warning'}">YA</span>`
    : nothing

function details({ dish, menu }: Row) {
  const options = optionNames(dish).join(' · ')
  const note = noteOf(dish).toUpperCase()
  return html`
    ${menu ? html`<p class="text-sm opacity-70">${menu.nombre}</p>` : nothing}
    ${dish.comensal_nombre ? html`<p class="text-sm opacity-70">Por: ${dish.comensal_nombre}</p>` : nothing}
    ${options ? html`<p class="text-warning">${options}</p>` : nothing}
    ${note ? html`<p class="text-warning">${note}</p>` : nothing}`
}
