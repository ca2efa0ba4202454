/** Draws what was cancelled. The red cards stand beside the board, and beside whatever lies over it. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { dismissCancelled } from './cancellations.ts'
import { cancelledOnBoard } from './cards-on-board.ts'
import { dishNote } from './dish-row.ts'
import { updateInteractionTime } from './hand.ts'
import type { CancelledCard } from './records.ts'
import { page } from './state.ts'
import { breakable } from './syllables.ts'

export function cancelledCards() {
  const cards = cancelledOnBoard()
  if (!cards.length) return nothing
  return html`<aside class="cancelled-cards" aria-label="Anulaciones" @pointerdown=${updateInteractionTime}>
    ${repeat(cards, card => card.id, cancelledCard)}
  </aside>`
}

/** Taken note of, it leaves its place empty until the hand is gone: the next card is not to go unread. */
const cancelledCard = ({ id, title, items }: CancelledCard) => html`
  <article class="cancelled-card ${page.cancelledCards.has(id) ? '' : 'invisible'}" role="alert">
    <h2 class="bg-error px-4 py-2 text-2xl font-bold text-error-content wrap-break-word">⛔ ${title}</h2>
    <ul class="space-y-2 px-4 pt-3">
      ${items.map(
        dish => html`<li class="dish-text">
          <span class="line-through">${dish.cantidad || 1}x ${breakable(dish.nombre.toUpperCase())}</span>
          ${dishNote(dish)}
        </li>`,
      )}
    </ul>
    <button class="btn btn-error m-3 h-14 text-xl" @click=${() => dismissCancelled(id)}>ENTENDIDO</button>
  </article>`
