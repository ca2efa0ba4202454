/** Draws one dish of a card, and over it the button that starts its course. */
import { html, nothing } from 'lit-html'
import type { LineState, OrderLine } from '../../domain/orders/order-line.ts'
import { noteOf, optionNames } from '../../domain/orders/readers.ts'
import { stateOf } from '../../domain/orders/states.ts'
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
  servido: {
    row: 'scale-[1.02] bg-[#a7f3d0] text-black [&_.text-warning]:text-inherit',
    name: 'line-through',
    badge: 'border-0 bg-emerald-800 text-white',
    word: 'SERVIDO',
  },
  en_pase: {
    row: 'bg-warning/20 shadow-[inset_6px_0_var(--color-warning)]',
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

export function dishRow({ order }: Card, row: Row) {
  const { key, position, place, dish, course } = row
  const look = looks[page.freshMoves.get(key) ?? stateOf(dish)] ?? cooking
  return html`
    ${row.marches ? marchButton(order.id, course) : nothing}
    <li
      id="item-${key}"
      class="dish-row flex min-h-16 gap-2 py-3 pr-3 pl-1 select-none ${look.row}"
      @pointerdown=${(event: Event) => itemTouchStart(event, order.id, position, place)}
      @pointerup=${itemTouchEnd}
    >
      <div class="grid w-18 shrink-0 content-start justify-items-center gap-1.5">
        <span class="money text-2xl leading-none ${look === looks.en_pase ? 'text-warning' : ''}">
          ${dish.cantidad || 1}x
        </span>
        <span class="badge badge-sm px-2 ${look.badge}">${look.word}</span>
      </div>
      <div class="min-w-0 flex-1 leading-snug">
        ${chips(row)}
        <p class="wrap-break-word">
          ${urgentChip(dish)}
          <b class="text-(length:--dish-name) font-semibold ${look.name}">${dish.nombre.toUpperCase()}</b>
        </p>
        ${details(row)}
      </div>
    </li>`
}

const marchButton = (orderId: string, course: number) => html`
  <li class="p-2">
    <button class="btn btn-info btn-block h-14 px-1 text-sm" @click=${() => marcharPase(orderId, course)}>
      Marchar Pase ${course}º y Servir Resto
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
