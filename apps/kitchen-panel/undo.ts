/** The last steps of this screen, to take them back one by one. */
import { html, nothing } from 'lit-html'
import { type Move, reversed } from '../../domain/orders/kitchen-steps.ts'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { showToast } from '../shared/toast.ts'
import { takeStep } from './live.ts'
import { page } from './state.ts'

/**
 * Keeps the latest steps in a list on the page, so that they can be reversed from the newest back.
 * A step is remembered before it is stored and forgotten if storing it fails. With 20 kept, the
 * 21st pushes out the oldest.
 */
const kept = 20

/**
 * Returns the very array it was given: forgetStep finds a step by identity, so a copy with equal
 * moves would not be removed.
 */
export function rememberStep(moves: Move[]) {
  page.undoStack = [...page.undoStack, moves].slice(-kept)
  redraw()
  return moves
}

/** A step that could not be stored has been put back already. */
export function forgetStep(step?: Move[]) {
  page.undoStack = page.undoStack.filter(other => other !== step)
  redraw()
}

export async function undoLast() {
  const step = page.undoStack.at(-1)
  if (!step) return
  // Taken off before the waiting begins, so that a second tap meanwhile means the step before it.
  page.undoStack = page.undoStack.slice(0, -1)
  const ids = [...new Set(step.map(({ comanda_id }) => comanda_id))]
  const { done, error } = await takeStep(ids, { que: 'mover', platos: reversed(step) })
  if (error) {
    console.error('Error al deshacer:', error)
    // Only an error puts the step back for another try; if the dishes have moved on since, it
    // stays dropped.
    page.undoStack = [...page.undoStack, step]
    redraw()
    showToast(`No se ha podido deshacer: ${error.message}`, 'error')
  } else if (!done) showToast('No hay nada que deshacer: los platos han cambiado desde entonces.', 'info')
}

export function undoButton() {
  const steps = page.undoStack.length
  return html`<button class="btn btn-soft btn-warning max-sm:px-3" aria-label="Deshacer" ?disabled=${!steps} @click=${undoLast}>
    ${icon('undo')} <span class="max-sm:hidden">Deshacer</span>
    ${steps ? html`<span class="money">${steps}</span>` : nothing}
  </button>`
}
