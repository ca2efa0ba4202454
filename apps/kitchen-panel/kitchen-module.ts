/** The kitchen's own affairs, over the whole page: its list of tasks. */
import { html, nothing } from 'lit-html'
import { icon } from '../shared/icon.ts'
import { coverBoard } from './over-board.ts'
import { page } from './state.ts'
import { taskList } from './task-list.ts'
import { loadTareas, pendingTasks, subscribeTareas, unsubscribeTareas } from './tasks.ts'

let close: (() => void) | undefined

export function openCocinaModule() {
  if (!page.restaurantId || close) return
  close = coverBoard(kitchenModule)
  loadTareas()
  subscribeTareas()
}

export function closeCocinaModule() {
  close?.()
  close = undefined
  unsubscribeTareas()
}

/** Opens it, from the header of the page. */
export const moduleButton = () => html`
  <button class="btn btn-ghost btn-square relative" title="Tareas" aria-label="Cocina" @click=${openCocinaModule}>
    ${icon('checklist')} ${pendingBadge('absolute top-0 right-0')}
  </button>`

function pendingBadge(look = '') {
  const pending = pendingTasks()
  return pending
    ? html`<span class="badge badge-error badge-sm px-1.5 font-bold ${look}">${pending}</span>`
    : nothing
}

const kitchenModule = () => ({
  title: 'Módulo Cocina',
  look: 'h-dvh max-h-none w-screen max-w-none bg-base-200 text-base-content',
  close: closeCocinaModule,
  inside: html`<div class="mx-auto flex h-full max-w-4xl flex-col">
    <header class="flex items-center gap-3 px-4 py-3">
      <button class="btn bg-base-100" @click=${closeCocinaModule}>${icon('arrow_back')} KDS</button>
      <h1 class="min-w-0 flex-1 truncate text-xl font-bold">Módulo Cocina</h1>
      <p class="flex items-center gap-2 font-semibold">✅ Tareas ${pendingBadge()}</p>
    </header>
    ${taskList()}
  </div>`,
})
