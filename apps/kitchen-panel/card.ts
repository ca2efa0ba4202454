/** Draws a card of the board: folded or open, with its dishes by set menu and course. */
import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { dishesToCook } from '../../domain/orders/readers.ts'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { dismissCancelled } from './cancellations.ts'
import type { Card, Section } from './card-view.ts'
import { dishRow } from './dish-row.ts'
import { itemTouchMove, updateInteractionTime } from './hand.ts'
import type { CancelledCard } from './records.ts'
import { page } from './state.ts'
import { todoListoEstacion } from './workflow.ts'

/** Minutes after which a card is late. */
const critical = 15

export const ageOf = ({ order }: Card, now: number) =>
  Math.floor((now - Date.parse(order.creado_el)) / 60_000)

export const isCritical = (card: Card, now: number) => ageOf(card, now) >= critical

/** Folds a card, and opens it again. */
export function toggleMinimize(orderId: string) {
  const others = [...page.minimizedCards].filter(id => id !== orderId)
  page.minimizedCards = new Set(page.minimizedCards.has(orderId) ? others : [...others, orderId])
  redraw()
}

export const orderCard = (card: Card, now: number) => {
  const age = ageOf(card, now)
  const folded = page.minimizedCards.has(card.order.id)
  const { compactLayout, priorityCategoryIds } = page
  const marks = [...page.newItemMarks].filter(key => key.startsWith(card.order.id)).join()
  return guard([card, age, folded, compactLayout, marks, priorityCategoryIds], () =>
    folded ? (compactLayout ? foldedCard(card, age) : strip(card, age)) : openCard(card, age),
  )
}

// ---------------------------------------------------------------- what all forms share

function frame({ marched, order, takeaway, isActive, isLeaving }: Card, age: number) {
  const border = marched
    ? 'border-info'
    : order.urgente
      ? 'border-error'
      : takeaway
        ? 'border-secondary'
        : age >= critical
          ? 'border-accent'
          : 'border-base-300'
  const dimmed = isActive || isLeaving ? '' : 'opacity-60 saturate-0'
  return `order-card flex shrink-0 flex-col overflow-hidden rounded-box border-2 bg-base-100 ${border} ${dimmed}`
}

const banner = (
  { marched, order }: Card,
  marching: (label: string, course: number) => string,
  urgent: string,
) =>
  marched
    ? html`<p class="card-banner bg-info text-info-content">${marching(marched.label, marched.course)}</p>`
    : order.urgente
      ? html`<p class="card-banner bg-error text-error-content">${urgent}</p>`
      : nothing

const ageLook = (age: number, takeaway: boolean) =>
  takeaway ? 'badge-secondary' : age >= critical ? 'badge-accent' : age > 8 ? 'badge-primary' : 'badge-ghost'

const ageChip = ({ takeaway }: Card, age: number) => html`
  <span class="badge badge-lg gap-1 px-2 font-semibold tabular-nums ${ageLook(age, takeaway)}">
    ${icon('schedule', 'text-base/none')}${age}m
  </span>`

// ---------------------------------------------------------------- open

const openCard = (card: Card, age: number) => html`
  <article class=${frame(card, age)} data-id=${card.order.id} aria-label="Comanda ${card.title} ${card.number}">
    ${banner(card, label => `MARCHAR ${label}`, 'URGENTE / REPETICIÓN')}
    <header class="card-handle flex cursor-grab items-center gap-2 py-2 pr-3 pl-1">
      <button
        class="btn btn-ghost btn-square size-14"
        title="Minimizar"
        aria-label="Minimizar"
        @click=${() => toggleMinimize(card.order.id)}
      >
        ${icon('unfold_less')}
      </button>
      <div class="min-w-0 flex-1">
        <h2 class="truncate font-bold ${card.title.length > 6 ? 'text-xl' : 'text-3xl'}">${card.title}</h2>
        ${page.compactLayout ? nothing : whoFor(card)}
      </div>
      <div class="grid justify-items-end gap-1">
        ${ageChip(card, age)} ${card.number && html`<b class="leading-none">${card.number}</b>`} ${pickUp(card)}
      </div>
    </header>
    <div
      class="min-h-0 flex-1 overflow-y-auto border-t border-base-300"
      @scroll=${updateInteractionTime}
      @pointermove=${itemTouchMove}
      @pointercancel=${itemTouchMove}
      @contextmenu=${(event: Event) => event.preventDefault()}
    >
      ${repeat(
        card.sections,
        section => section.key,
        section => sectionOf(card, section),
      )}
      <p class="more-below">${icon('keyboard_double_arrow_down')}</p>
    </div>
    ${
      card.allAtPass
        ? html`<button class="btn btn-success m-3 h-16 text-xl" @click=${() => todoListoEstacion(card.order.id)}>
            ${icon('done_all')} TODO LISTO
          </button>`
        : nothing
    }
  </article>`

const whoFor = ({ takeaway, order }: Card) => html`
  <p class="flex items-center gap-1 text-sm opacity-75">
    ${takeaway ? icon('shopping_bag', 'text-base/none') : icon('person', 'text-base/none')}
    <span class="truncate">${takeaway ? 'Para Llevar' : order.datos_cliente.creado_por || 'Principal'}</span>
  </p>`

const pickUp = ({ order }: Card) => {
  const time = order.datos_cliente.hora_recogida?.slice(-5)
  return time
    ? html`<span class="badge gap-1 font-semibold">${icon('timer', 'text-base/none')}${time}</span>`
    : nothing
}

const sectionOf = (card: Card, { menu, courses }: Section) => html`
  <section class=${menu ? 'm-2 overflow-hidden rounded-field border-2 border-secondary/60' : ''}>
    ${menu ? html`<h3 class="bg-secondary/20 px-3 py-1 font-bold text-secondary">${menu}</h3>` : nothing}
    ${repeat(
      courses,
      ({ course }) => course,
      ({ label, course, held, rows }) => html`
        ${
          course
            ? html`<h4 class="flex gap-2 px-3 pt-2 text-sm ${held ? 'opacity-70' : 'text-accent'}">
                <span class="min-w-0 flex-1 font-semibold">${label}</span>${course}º Pase
              </h4>`
            : nothing
        }
        <ul class="divide-y divide-base-300">
          ${repeat(
            rows,
            row => row.key,
            row => dishRow(card, row),
          )}
        </ul>`,
    )}
  </section>`

// ---------------------------------------------------------------- folded

const foldedCard = (card: Card, age: number) => html`
  <article class=${frame(card, age)} data-id=${card.order.id}>
    ${banner(card, label => `MARCHAR ${label}`, 'URGENTE')}
    <button
      class="card-handle flex min-h-14 w-full items-center gap-3 px-4 text-left"
      aria-label="Abrir ${card.title}"
      @click=${() => toggleMinimize(card.order.id)}
    >
      <span class="font-display min-w-0 flex-1 truncate text-2xl font-bold">${card.title} ${card.number}</span>
      ${ageChip(card, age)} ${icon('unfold_more')}
    </button>
  </article>`

const strip = (card: Card, age: number) => html`
  <article class="${frame(card, age)} w-20" data-id=${card.order.id}>
    ${banner(card, (_, course) => `M${course}`, 'URG')}
    <button
      class="card-handle flex w-full flex-1 flex-col items-center gap-4 py-4"
      aria-label="Abrir ${card.title}"
      @click=${() => toggleMinimize(card.order.id)}
    >
      <span class="badge size-11 rounded-full p-0 font-semibold tabular-nums ${ageLook(age, false)}">${age}</span>
      <span class="font-display text-3xl font-bold [text-orientation:upright] [writing-mode:vertical-rl]">
        ${card.order.mesas?.numero_mesa || (card.takeaway ? 'LLEVAR' : 'BARRA')}
      </span>
    </button>
  </article>`

// ---------------------------------------------------------------- cancelled

export const cancelledCard = (card: CancelledCard) => html`
  <article
    class="cancelled-card flex shrink-0 flex-col overflow-hidden rounded-box border-2 border-error bg-base-100"
    role="alert"
  >
    <h2 class="shrink-0 bg-error px-4 py-2 text-xl font-bold text-error-content">
      ⛔ ${card.customer?.toUpperCase() ?? `MESA ${card._mesaNum || '--'}`} — ANULADA
    </h2>
    <ul class="min-h-0 space-y-2 overflow-y-auto px-4 pt-3 text-lg font-semibold">
      ${dishesToCook(card.items).map(
        dish =>
          html`<li class="line-through">${dish.cantidad || 1}x ${(dish.nombre || 'PLATO').toUpperCase()}</li>`,
      )}
    </ul>
    <button class="btn btn-error m-3 h-14 shrink-0 text-xl" @click=${() => dismissCancelled(card.id)}>
      ENTENDIDO
    </button>
  </article>`
