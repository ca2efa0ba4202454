/** The kitchen's own affairs, over the whole page: its list of tasks. */
import { html, nothing } from 'lit-html'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { opened } from '../shared/modal.ts'
import { cancelledCards } from './red-cards.ts'
import { page } from './state.ts'
import { taskForm, taskList } from './task-list.ts'
import { loadTareas, subscribeTareas, unsubscribeTareas } from './tasks.ts'

export function openCocinaModule() {
  if (!page.restaurantId) return
  page.moduleOpen = true
  redraw()
  loadTareas()
  subscribeTareas()
}

export function closeCocinaModule() {
  page.moduleOpen = false
  redraw()
  unsubscribeTareas()
}

/** Opens it, from the header of the page. */
export const moduleButton = () => html`
  <button class="btn btn-ghost btn-square relative" title="Tareas" aria-label="Cocina" @click=${openCocinaModule}>
    ${icon('checklist')} ${pendingBadge('absolute top-0 right-0')}
  </button>`

/** How many tasks are to be done, whatever the list shows. */
function pendingBadge(look = '') {
  const pending = page.tasks.filter(task => task.estado !== 'hecha').length
  return pending
    ? html`<span class="badge badge-error badge-sm px-1.5 font-bold ${look}">${pending}</span>`
    : nothing
}

export function kitchenModule() {
  if (!page.moduleOpen) return nothing
  return html`<dialog
      class="h-dvh max-h-none w-screen max-w-none bg-base-200 text-base-content"
      aria-label="Módulo Cocina"
      ${opened()}
      @cancel=${(event: Event) => {
        event.preventDefault()
        closeCocinaModule()
      }}
    >
      ${cancelledCards()}
      <div class="mx-auto flex h-full max-w-4xl flex-col">
        <header class="flex items-center gap-3 px-4 py-3">
          <button class="btn bg-base-100" @click=${closeCocinaModule}>${icon('arrow_back')} KDS</button>
          <h1 class="min-w-0 flex-1 truncate text-xl font-bold">Módulo Cocina</h1>
          <p class="flex items-center gap-2 font-semibold">✅ Tareas ${pendingBadge()}</p>
        </header>
        ${taskList()}
      </div>
    </dialog>
    ${taskForm()}`
}
