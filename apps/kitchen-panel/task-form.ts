/** The form for a new task of the kitchen. */
import { choice, longText, newForm, openForm, saveRow, text } from '../shared/kit/index.ts'
import { showToast } from '../shared/toast.ts'
import { page } from './state.ts'
import { loadTareas } from './tasks.ts'

/** Who wrote the last task on this device. */
const authorKey = 'kds_autor'

/**
 * Opens the form and waits until it is closed; the toast and the reading of the list follow only
 * if the task was stored.
 */
export async function openNewTareaModal() {
  // The name used last on this device fills the author field in advance; without one it starts
  // empty.
  const creado_por = localStorage.getItem(authorKey) ?? ''
  const form = newForm('new-task', { descripcion: '', turno: 'todos', prioridad: 'normal', creado_por })
  const isStored = await openForm(form, {
    title: 'Nueva Tarea',
    fields: () => [
      longText(form, 'descripcion', {
        label: 'Descripción',
        placeholder: 'Describe la tarea...',
        required: 'Escribe una descripción',
        atOnce: true,
      }),
      choice(form, 'turno', {
        label: 'Turno',
        options: { todos: 'Todos', mañana: 'Mañana', tarde: 'Tarde', noche: 'Noche' },
      }),
      choice(form, 'prioridad', {
        label: 'Prioridad',
        options: { normal: 'Normal', urgente: 'Urgente 🔴' },
      }),
      text(form, 'creado_por', { label: 'Autor', placeholder: 'Tu nombre (opcional)' }),
    ],
    // The row takes its id from the form and its restaurant from the page, and starts as
    // "pendiente". A blank author leaves the remembered name as it was, and the name is remembered
    // before the row is stored, whatever comes of that.
    save: () => {
      const author = form.values.creado_por.trim()
      if (author) localStorage.setItem(authorKey, author)
      return saveRow('tareas_cocina', undefined, {
        id: form.id,
        local_id: page.restaurantId,
        estado: 'pendiente',
        ...form.values,
      })
    },
  })
  // A form closed without storing ends here, without a message.
  if (!isStored) return
  showToast('Tarea guardada ✓')
  await loadTareas()
}
