/** The last steps of this screen, to take them back one by one. */
import { html, nothing } from 'lit-html'
import { type Move, makeMoves, reversed } from '../../domain/orders/kitchen-steps.ts'
import type { Rows } from '../../domain/rows.ts'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { showToast } from '../shared/toast.ts'
import { changeOrder } from './live.ts'
import { page, type UndoStep } from './state.ts'

const kept = 20

export function rememberStep({ id, estado }: Rows['comandas'], moves: Move[], completes = false) {
  const step: UndoStep = { orderId: id, estado, moves, completes }
  page.undoStack = [...page.undoStack, step].slice(-kept)
  redraw()
  return step
}

/** A step that could not be stored has been put back already. */
export function forgetStep(step?: UndoStep) {
  page.undoStack = page.undoStack.filter(other => other !== step)
  redraw()
}

export async function undoLast() {
  const step = page.undoStack.at(-1)
  if (!step) return
  page.undoStack = page.undoStack.slice(0, -1)
  const { done, error } = await changeOrder(step.orderId, order => takeBack(order, step))
  if (error) {
    console.error('Error al deshacer:', error)
    page.undoStack = [...page.undoStack, step]
    redraw()
    showToast(`No se ha podido deshacer: ${error.message}`, 'error')
  } else if (!done) showToast('No hay nada que deshacer: los platos han cambiado desde entonces.', 'info')
}

function takeBack(order: Rows['comandas'], { moves, estado, completes }: UndoStep) {
  if (completes) return order.estado === 'listo' ? { estado } : null
  return makeMoves(order, reversed(moves), estado)
}

export function undoButton() {
  const steps = page.undoStack.length
  return html`<button class="btn btn-soft btn-warning max-sm:px-3" aria-label="Deshacer" ?disabled=${!steps} @click=${undoLast}>
    ${icon('undo')} <span class="max-sm:hidden">Deshacer</span>
    ${steps ? html`<span class="money">${steps}</span>` : nothing}
  </button>`
}
