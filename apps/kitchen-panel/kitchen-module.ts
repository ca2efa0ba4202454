/**
 * The kitchen's own affairs, over the whole page: recipes and their costs, tasks, purchases. Most of it comes over the line
 * when it is first opened.
 */
import { html, nothing } from 'lit-html'
import { icon } from '../shared/icon.ts'
import { mayLeave } from '../shared/kit/leaving.ts'
import { office } from '../shared/kitchen-office/state.ts'
import { pendingBadge } from '../shared/kitchen-office/tasks/badge.ts'
import { loadTareas, subscribeTareas, unsubscribeTareas } from '../shared/kitchen-office/tasks/tasks.ts'
import { panelsFor } from '../shared/panels.ts'
import { session } from '../shared/session.ts'
import { showToast } from '../shared/toast.ts'
import { coverBoard } from './over-board.ts'
import { page } from './state.ts'

let close: (() => void) | undefined
let inside: typeof import('./kitchen-office.ts') | undefined
const waiting = html`<p class="grid h-full place-items-center"><span class="loading loading-xl"></span></p>`

export async function openCocinaModule() {
  if (!page.restaurantId || close) return
  office.restaurantId = page.restaurantId
  close = coverBoard(kitchenModule)
  loadTareas()
  subscribeTareas()
  try {
    inside = await import('./kitchen-office.ts')
    inside.openInKitchen(closeCocinaModule)
  } catch {
    closeCocinaModule()
    showToast('No hay conexión. Inténtalo de nuevo.', 'error')
  }
}

/** Typed text that is not saved is asked about. */
export async function closeCocinaModule() {
  if (!(await mayLeave())) return
  close?.()
  close = undefined
  unsubscribeTareas()
}

/** A till may look at the board; recipes and tasks are the cooks'. */
const isCook = () => panelsFor(session()?.roles ?? []).some(({ key }) => key === 'kitchen-panel')

/** Opens it, from the header of the page. */
export const moduleButton = () =>
  isCook()
    ? html`<button
        class="btn btn-ghost btn-square relative 2xl:w-auto 2xl:px-3"
        title="Recetario y Tareas"
        aria-label="Cocina"
        @click=${openCocinaModule}
      >
        ${icon('menu_book')} <span class="max-2xl:hidden">Cocina</span> ${pendingBadge('absolute top-0 right-0')}
      </button>`
    : nothing

const kitchenModule = () => ({
  title: 'Módulo Cocina',
  look: 'h-dvh max-h-none w-screen max-w-none bg-base-200 text-base-content',
  close: () => inside?.stepBackToList() || closeCocinaModule(),
  inside: inside?.kitchenOffice() ?? waiting,
})
