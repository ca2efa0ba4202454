/** Why a restaurant has its score. */
import { html } from 'lit-html'
import { publish } from '../../shared/handlers.ts'
import { openDialog, stepOutOfDialog } from '../../shared/kit/index.ts'
import { scoreMark, scores } from './scores.ts'
import { openTimelineModal } from './timeline.ts'

/**
 * Explains one restaurant's score in a dialog, from the row already loaded in `scores`, and leads
 * on to its timeline. openHealthModal stores here a function tied to that restaurant, for the
 * dialog's button and the published name to call; until then it does nothing.
 */
let openTimelineModalFromHealth = () => {}

export function openHealthModal(id: string) {
  const restaurant = scores.rows?.find(row => row.id === id)
  // An unknown id, or rows not read yet, opens nothing.
  if (!restaurant) return
  const { nombre, owner_email, ciudad, score, razones } = restaurant
  // Set before the dialog is built, because the button takes the function it finds while being
  // drawn.
  openTimelineModalFromHealth = () => openTimelineModal(id, nombre, owner_email)
  return openDialog(close => ({
    title: nombre || '—',
    close,
    body: html`
        <p class="mb-4 wrap-anywhere opacity-75">${owner_email || 'sin email'}${ciudad ? ` · ${ciudad}` : ''}</p>
        <h3 class="mb-2 font-medium">Score</h3>
        <p class="mb-5 flex items-center gap-3">${scoreMark(restaurant)} <span class="opacity-75">${score} / 100</span></p>
        <h3 class="mb-2 font-medium">Razones del score</h3>
        <ul class="mb-2 grid list-disc gap-2 pl-5">${razones.map(reason => html`<li>${reason}</li>`)}</ul>`,
    actions: html`<button class="btn btn-primary btn-lg max-sm:w-full" @click=${openTimelineModalFromHealth}>
        📜 Ver timeline completa del local
      </button>`,
  }))
}
publish({
  openHealthModal,
  closeHealthModal: stepOutOfDialog,
  // The arrow looks the variable up at each call; publishing its value would fix the empty
  // starting function for good.
  openTimelineModalFromHealth: () => openTimelineModalFromHealth(),
})
