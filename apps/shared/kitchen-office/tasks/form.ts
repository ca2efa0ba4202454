/** The form for a new task of the kitchen. */
import { choice, longText, newForm, openForm, saveRow, text } from '../../kit/index.ts'
import { showToast } from '../../toast.ts'
import { office } from '../state.ts'
import { loadTareas } from './tasks.ts'

/**
 * Asks for a new task, stores it as 'pendiente' and reads the list again. The author's name is
 * filled in from this device's storage, if the host gives a key for it, and goes back there on
 * saving. Leaving the form without storing changes nothing in the list.
 */
export async function openNewTareaModal() {
  const authorKey = office.host?.authorKey
  // Both a host without a key and a key with nothing stored end in an empty name.
  const creado_por = (authorKey && localStorage.getItem(authorKey)) ?? ''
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
    save: () => {
      // An empty author does not overwrite the name remembered before.
      const author = form.values.creado_por.trim()
      if (author && authorKey) localStorage.setItem(authorKey, author)
      return saveRow('tareas_cocina', undefined, {
        id: form.id,
        local_id: office.restaurantId,
        estado: 'pendiente',
        ...form.values,
      })
    },
  })
  if (!isStored) return
  showToast('Tarea guardada ✓')
  await loadTareas()
}
