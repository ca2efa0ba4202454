/** Draws one dish of a card, and over it the button that starts its course. */
import { html, nothing } from 'lit-html'
import type { LineState, OrderLine } from '../../domain/orders/order-line.ts'
import { noteOf, optionNames } from '../../domain/orders/readers.ts'
import { stateOf } from '../../domain/orders/states.ts'
import type { Card, Row } from './card-view.ts'
import { itemTouchEnd } from './hand.ts'
import { page } from './state.ts'
import { itemTouchStart, marcharPase, toggleItemStatus } from './workflow.ts'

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

/** A finger taps or presses it long; a click without a finger comes from a keyboard or a screen reader. */
export function dishRow({ order }: Card, row: Row) {
  const { key, position, place, dish, course } = row
  const look = looks[stateOf(dish)] ?? cooking
  return html`
    ${row.marches ? marchButton(order.id, course) : nothing}
    <li>
      <button
        id="item-${key}"
        class="flex min-h-16 w-full gap-2 py-3 pr-3 pl-1 text-left leading-snug select-none ${look.row}"
        @pointerdown=${(event: Event) => itemTouchStart(event, order.id, position, place)}
        @pointerup=${itemTouchEnd}
        @click=${({ detail }: MouseEvent) => detail === 0 && toggleItemStatus(order.id, position, place)}
      >
        <span class="grid w-18 shrink-0 content-start justify-items-center gap-1.5">
          <span class="money text-2xl leading-none ${look === looks.en_pase ? 'text-warning' : ''}">
            ${dish.cantidad || 1}x
          </span>
          <span class="badge badge-sm px-2 ${look.badge}">${look.word}</span>
        </span>
        <span class="min-w-0 flex-1 wrap-break-word">
          ${chips(row)} ${urgentChip(dish)}
          <b class="text-(length:--dish-name) font-semibold ${look.name}">${dish.nombre.toUpperCase()}</b>
          ${details(row)}
        </span>
      </button>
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
  return html`<span class="mb-1 flex flex-wrap gap-1">
    ${isNew ? html`<span class="badge badge-success badge-sm font-bold">NUEVO</span>` : nothing}
    ${
      menu
        ? html`<span class="badge badge-secondary badge-sm">MENÚ</span>
            <span class="badge badge-ghost badge-sm">${dish.pase_nombre || 'PLATO'}</span>`
        : nothing
    }
  </span>`
}

const urgentChip = (dish: OrderLine) =>
  dish.urgente || page.priorityCategoryIds.has(dish.categoria_id ?? '')
    ? html`<span class="badge badge-sm mr-1 font-bold ${dish.urgente ? 'badge-error' : 'badge-warning'}">YA</span>`
    : nothing

function details({ dish, menu }: Row) {
  const options = optionNames(dish).join(' · ')
  const note = noteOf(dish).toUpperCase()
  return html`
    ${menu ? html`<span class="block text-sm opacity-70">${menu.nombre}</span>` : nothing}
    ${dish.comensal_nombre ? html`<span class="block text-sm opacity-70">Por: ${dish.comensal_nombre}</span>` : nothing}
    ${options ? html`<span class="block text-warning">${options}</span>` : nothing}
    ${note ? html`<span class="block text-warning">${note}</span>` : nothing}`
}
