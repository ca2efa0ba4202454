/** The tab of the kitchen's tasks. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { stamp } from '../../../../domain/tickets/texts.ts'
import { icon } from '../../icon.ts'
import type { Tab } from '../state.ts'
import { pendingBadge } from './badge.ts'
import { openNewTareaModal } from './form.ts'
import {
  deleteTarea,
  filterTareas,
  filterTareasEstado,
  shownTasks,
  type Task,
  taskFilter,
  toggleTarea,
} from './tasks.ts'

/**
 * Draws the tasks under two filters, with a button for a new one. It keeps no state of its own:
 * `taskList` asks tasks.ts for the filter and the matching tasks at each drawing, and taps on a
 * filter, a check or a bin call back there, where the change leads to a redraw. The keys of the
 * two tables below the imports are the filter values that `shownTasks` compares.
 */
const shifts = { todas: 'Todas', mañana: 'Mañana', tarde: 'Tarde', noche: 'Noche' }
/**
 * 'hechas' shows what is done, and every other value what is not. These are plural filter words,
 * not the stored 'hecha' and 'pendiente'.
 */
const states = { pendientes: 'Pendientes', hechas: 'Hechas' }

/**
 * There is no `open`, so choosing the tab reads nothing; the rows come through `loadTareas`, which
 * the subscription in tasks.ts runs on joining and on each change.
 */
export const tasks: Tab = {
  label: '✅ Tareas',
  draw: taskList,
  waiting: () => pendingBadge(),
}

/**
 * In here `tasks` is the list to show and hides the tab of the same name.
 */
function taskList() {
  const { shift, state } = taskFilter()
  const tasks = shownTasks()
  return html`<div class="mx-auto flex h-full max-w-4xl flex-col">
    <nav class="flex flex-wrap gap-x-6 gap-y-2 px-4 pb-3">
      ${choice('Turno', shifts, shift, filterTareas)} ${choice('Estado', states, state, filterTareasEstado)}
    </nav>
    <div class="min-h-0 flex-1 overflow-y-auto px-4">
      ${
        tasks.length
          ? html`<ul class="space-y-2 pb-4">${repeat(tasks, task => task.id, entry)}</ul>`
          : html`<p class="py-16 text-center text-lg">No hay tareas</p>`
      }
    </div>
    <footer class="p-4 text-right">
      <button class="btn btn-primary btn-lg" @click=${openNewTareaModal}>${icon('add')} Nueva Tarea</button>
    </footer>
  </div>`
}

/**
 * The buttons stand in the order in which the keys are written above. The chosen one is marked by
 * colour and, for screen readers, by `aria-pressed`.
 */
const choice = (
  name: string,
  choices: Record<string, string>,
  chosen: string,
  choose: (value: string) => void,
) =>
  html`<div class="join" role="group" aria-label=${name}>
    ${Object.entries(choices).map(
      ([value, label]) => html`<button
        class="btn join-item ${value === chosen ? 'btn-primary' : 'bg-base-100'}"
        aria-pressed=${value === chosen}
        @click=${() => choose(value)}
      >${label}</button>`,
    )}
  </div>`

/**
 * Only for display: a shift that has no entry here is shown as it is stored.
 */
const shiftNames: Record<string, string> = {
  todos: 'Todos',
  mañana: '🌅 Mañana',
  tarde: '☀️ Tarde',
  noche: '🌙 Noche',
}

/**
 * The check passes on the state as drawn, and `toggleTarea` writes its opposite. Two screens that
 * both tick a task shown as open both write 'hecha', so the second tap does not undo the first.
 */
function entry({ id, descripcion, turno, prioridad, estado, creado_por, creado_el }: Task) {
  // Anything but 'hecha' counts as open, the same test as in `pendingTasks`.
  const isDone = estado === 'hecha'
  // An urgent task that is done loses its red background, because `isDone` is asked first, but
  // keeps the word "Urgente".
  const isUrgent = prioridad === 'urgente'
  return html`<li
    class="flex items-center gap-3 rounded-box p-2 ${isDone ? 'bg-base-100 opacity-60' : isUrgent ? 'bg-error/20' : 'bg-base-100'}"
  >
    <button
      class="btn btn-circle size-14 shrink-0 ${isDone ? 'btn-success' : 'border-2 border-base-content/60'}"
      role="checkbox"
      aria-checked=${isDone}
      aria-label=${descripcion}
      @click=${() => toggleTarea(id, estado)}
    >
      ${isDone ? icon('check') : nothing}
    </button>
    <div class="min-w-0 flex-1">
      <p class="text-lg leading-snug wrap-break-word ${isDone ? 'line-through' : ''}">${descripcion}</p>
      <p class="text-sm opacity-75">
        ${isUrgent ? '🔴 Urgente' : 'Normal'} · ${shiftNames[turno] ?? turno}
        ${creado_por ? `· ${creado_por}` : nothing} · ${stamp(creado_el, { year: undefined })}
      </p>
    </div>
    <button
      class="btn btn-ghost btn-square size-14 shrink-0"
      aria-label="Eliminar: ${descripcion}"
      @click=${() => deleteTarea(id)}
    >
      ${icon('delete')}
    </button>
  </li>`
}
