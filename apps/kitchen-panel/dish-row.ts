/** Draws one dish of a card, and over it the button that starts its course. */
import { html, nothing } from 'lit-html'
import type { LineState, OrderLine } from '../../domain/orders/order-line.ts'
import { wantedAs } from '../../domain/orders/readers.ts'
import { stateOf } from '../../domain/orders/states.ts'
import { type Card, changedKey, isHeld, type Row } from './card-view.ts'
import { isMarkedNew } from './cards-on-board.ts'
import { itemTouchEnd } from './hand.ts'
import { page } from './state.ts'
import { breakable } from './syllables.ts'
import { itemTouchStart, marcharPase, toggleItemStatus } from './workflow.ts'

/**
 * The first three fields are class lists put into the markup as they are, and an empty one adds
 * nothing to the plain row.
 */
interface Look {
  row: string
  name: string
  badge: string
  /**
   * Text, not classes: it stands in the badge beside the count, so the state can be read without
   * its colour.
   */
  word: string
}

/**
 * Stands in for every state without an entry in looks. As looks is Partial, a state added to
 * LineState compiles without a look of its own and is shown as COCINA.
 */
const cooking: Look = { row: '', name: '', badge: 'bg-base-200', word: 'COCINA' }

/* A look changes colours only: no dish may grow or shrink by its state. */
const looks: Partial<Record<LineState, Look>> = {
  servido: {
    row: 'scale-[1.02] bg-[#a7f3d0] text-black [--note:currentColor]',
    name: 'line-through',
    badge: 'bg-emerald-800 text-white',
    word: 'SERVIDO',
  },
  en_pase: {
    row: 'bg-warning/20 shadow-[inset_6px_0_var(--color-warning)]',
    name: '',
    badge: 'bg-warning text-warning-content',
    word: 'EN PASE',
  },
  cancelado: {
    row: 'bg-error/20',
    name: 'text-error line-through',
    badge: 'bg-error text-error-content',
    word: 'ANULADO',
  },
  en_espera: {
    row: 'cursor-not-allowed opacity-65 saturate-0',
    name: '',
    badge: 'bg-base-200',
    word: 'ESPERA',
  },
}

/** A finger taps or presses it long; a click without a finger comes from a keyboard or a screen reader. */
export function dishRow(card: Card, row: Row) {
  // position and place go with the order's id to both the touch handler and the click handler, so
  // a finger and a keyboard reach the same dish.
  const { key, position, place, dish } = row
  const { id } = card.order
  const look = looks[stateOf(dish)] ?? cooking
  // The march button has to come before the dish: it is a piece of its own with the class leads,
  // which fillColumns joins to the piece after it. After a tap the browser also sends a click,
  // with a detail of 1 or more; only a detail of 0 toggles here, or a tap would count twice. A
  // missing or zero cantidad is shown as 1x.
  return html`
    ${row.marches ? marchButton(card, row) : nothing}
    <li class="piece ${row.waits ? 'waits' : ''}">
      <button
        id="item-${key}"
        class="dish ${look.row}"
        @pointerdown=${(event: Event) => itemTouchStart(event, id, position, place)}
        @pointerup=${itemTouchEnd}
        @click=${({ detail }: MouseEvent) => detail === 0 && toggleItemStatus(id, position, place)}
      >
        <span class="dish-count">
          ${dish.cantidad || 1}x <span class="dish-state ${look.badge}">${look.word}</span>
        </span>
        <span class="dish-text">
          ${chips(row)} ${urgentChip(dish)}
          <b class="dish-name ${look.name}">${breakable(dish.nombre.toUpperCase())}</b>
          ${details(row)}
        </span>
      </button>
    </li>`
}

/** Once it has done its work, its place stays empty until the hand is gone. */
const marchButton = (card: Card, row: Row) => html`
  <li class="piece leads p-2">
    <button
      class="btn btn-info btn-block h-14 px-1 text-base ${isHeld(row) ? '' : 'invisible'}"
      @click=${() => marcharPase(card.order.id, row.course)}
    >
      Marchar Pase ${row.course}º y Servir Resto
    </button>
  </li>`

/**
 * New and changed are marked under two keys, the row's own and the one that changedKey makes from
 * it, so both chips can stand together. Without a mark or a menu it returns nothing, which spares
 * the dish an empty line. A dish of a menu also shows its pase_nombre, or PLATO when that is
 * empty.
 */
const chips = ({ key, dish, menu }: Row) => {
  const isNew = isMarkedNew(key)
  const isChanged = isMarkedNew(changedKey(key))
  if (!isNew && !isChanged && !menu) return nothing
  return html`<span class="flex flex-wrap gap-1">
    ${isNew ? html`<span class="chip bg-success text-success-content">NUEVO</span>` : nothing}
    ${isChanged ? html`<span class="chip bg-warning text-warning-content">CAMBIO</span>` : nothing}
    ${
      menu
        ? html`<span class="chip bg-secondary text-secondary-content">MENÚ</span>
            <span class="chip bg-base-200">${dish.pase_nombre || 'PLATO'}</span>`
        : nothing
    }
  </span>`
}

/**
 * Either the dish itself is urgent or its category has priority. The colour asks the dish alone,
 * so a dish with both reasons gets the error colour, and one with only the category's gets the
 * warning colour.
 */
const urgentChip = (dish: OrderLine) =>
  dish.urgente || page.priorityCategoryIds.has(dish.categoria_id ?? '')
    ? html`<span
        class="chip ${dish.urgente ? 'bg-error text-error-content' : 'bg-warning text-warning-content'}"
      >YA</span>`
    : nothing

/**
 * From the general to the particular: the menu, the guest, then what was wished. Each line drops
 * out by itself when its value is empty.
 */
const details = ({ dish, menu }: Row) => html`
    ${menu ? html`<span class="dish-origin">${menu.nombre}</span>` : nothing}
    ${dish.comensal_nombre ? html`<span class="dish-origin">Por: ${dish.comensal_nombre}</span>` : nothing}
    ${dishNote(dish)}`

/** Its options and its note. */
export function dishNote(dish: OrderLine) {
  // Put in capitals before breakable gets them, like the dish's name, so that the words are broken
  // in the form in which they are shown.
  const words = wantedAs(dish).toUpperCase()
  return words ? html`<span class="dish-note">${breakable(words)}</span>` : nothing
}
