/** The kitchen's tasks that are no orders: a list that all screens of the restaurant share. */
import type { Channel } from '../shared/backend/channel.ts'
import { backendClient } from '../shared/backend/index.ts'
import type { BackendError } from '../shared/backend/request.ts'
import { redraw } from '../shared/draw.ts'
import { oneAtATime } from '../shared/one-at-a-time.ts'
import { showToast } from '../shared/toast.ts'
import { page } from './state.ts'

// ---------------------------------------------------------------- reading

export const loadTareas = oneAtATime(async () => {
  // Reads the restaurant's tasks, the newest first, and replaces the list as a whole.
  const { data, error } = await backendClient
    .from('tareas_cocina')
    .select()
    .eq('local_id', page.restaurantId)
    .order('creado_el', { ascending: false })
  // After a failed read the list shown before stays in place.
  if (error) return tell(error)
  page.tasks = data
  redraw()
})

const tell = (error: BackendError) => showToast(`Error: ${error.message}`, 'error')

/**
 * The one channel this module holds; undefined while nothing is followed.
 */
let channel: Channel | undefined

/**
 * Leaves an earlier channel first, so calling this again does not follow the table twice. The
 * filter takes the restaurant's id as it is at this moment, so the id must be set before, and
 * another restaurant needs a new call.
 */
export function subscribeTareas() {
  unsubscribeTareas()
  channel = backendClient
    .channel('tareas-cocina-rt')
    .onChange({ table: 'tareas_cocina', filter: `local_id=eq.${page.restaurantId}` }, () => loadTareas())
    // after an interruption changes may have been missed
    .join(status => status === 'SUBSCRIBED' && loadTareas())
}

/**
 * Can be called when nothing is followed.
 */
export function unsubscribeTareas() {
  channel?.leave()
  channel = undefined
}

// ---------------------------------------------------------------- changes

export async function toggleTarea(id: string, estado: string) {
  // The new state follows from the one handed in, not from the stored one: "hecha" becomes
  // "pendiente", whatever else becomes "hecha".
  const { error } = await backendClient
    .from('tareas_cocina')
    .update({ estado: estado === 'hecha' ? 'pendiente' : 'hecha' })
    .eq('id', id)
  if (error) tell(error)
  // Read again after a failure too, so that the list shows what is really stored.
  await loadTareas()
}

export async function deleteTarea(id: string) {
  const { error } = await backendClient.from('tareas_cocina').delete().eq('id', id)
  if (error) tell(error)
  await loadTareas()
}

const authorKey = 'kds_autor'

/** Who wrote the last task on this device. */
export const lastAuthor = () => localStorage.getItem(authorKey) ?? ''

export function openNewTareaModal() {
  page.taskFormOpen = true
  redraw()
}

export function closeNewTareaModal() {
  page.taskFormOpen = false
  redraw()
}

/**
 * True while an insert is under way, so that a second press does not store the task twice.
 */
let saving = false

/**
 * Reads the fields from the form in the document and stores them as a new task. Without a
 * description nothing is sent. A failed insert leaves the form open with what was typed; only
 * success closes it and reads the list again.
 */
export async function saveTarea(event?: Event) {
  event?.preventDefault()
  const form = document.querySelector<HTMLFormElement>('#new-task')
  if (!form || saving) return
  const given = new FormData(form)
  const text = (name: string) => String(given.get(name)).trim()
  if (!text('descripcion')) return showToast('Escribe una descripción', 'error')
  if (text('autor')) localStorage.setItem(authorKey, text('autor'))
  saving = true
  const { error } = await backendClient.from('tareas_cocina').insert({
    local_id: page.restaurantId,
    descripcion: text('descripcion'),
    turno: text('turno'),
    prioridad: text('prioridad'),
    estado: 'pendiente',
    creado_por: text('autor') || null,
  })
  saving = false
  if (error) return tell(error)
  closeNewTareaModal()
  showToast('Tarea guardada ✓')
  await loadTareas()
}

// ---------------------------------------------------------------- what the list shows

export function filterTareas(shift: string) {
  // Only the shift is replaced; the state chosen beside it stays.
  page.taskFilter = { ...page.taskFilter, shift }
  redraw()
}

export function filterTareasEstado(state: string) {
  page.taskFilter = { ...page.taskFilter, state }
  redraw()
}
