/** The kitchen's tasks that are no orders: a list that all screens of the restaurant share. */
import type { Rows } from '../../../../domain/rows.ts'
import type { Channel } from '../../backend/channel.ts'
import { backendClient } from '../../backend/index.ts'
import type { BackendError } from '../../backend/request.ts'
import { redraw } from '../../draw.ts'
import { once } from '../../kit/index.ts'
import { oneAtATime } from '../../one-at-a-time.ts'
import { showToast } from '../../toast.ts'
import { office } from '../state.ts'

/** A job of the kitchen that is no order. */
export type Task = Rows['tareas_cocina']

/** Tasks, the newest first; none until the list is opened. */
let tasks: Task[] = []

/** How many are to be done, whatever the list shows. */
export const pendingTasks = () => tasks.filter(task => task.estado !== 'hecha').length

// ---------------------------------------------------------------- reading

export const loadTareas = oneAtATime(async () => {
  const { data, error } = await backendClient
    .from('tareas_cocina')
    .select()
    .eq('local_id', office.restaurantId)
    .order('creado_el', { ascending: false })
  if (error) return tell(error)
  tasks = data
  redraw()
})

const tell = (error: BackendError) => showToast(`Error: ${error.message}`, 'error')

let channel: Channel | undefined

export function subscribeTareas() {
  unsubscribeTareas()
  channel = backendClient
    .channel('tareas-cocina-rt')
    .onChange({ table: 'tareas_cocina', filter: `local_id=eq.${office.restaurantId}` }, () => loadTareas())
    // after an interruption changes may have been missed
    .join(status => status === 'SUBSCRIBED' && loadTareas())
}

export function unsubscribeTareas() {
  channel?.leave()
  channel = undefined
}

// ---------------------------------------------------------------- changes

export const toggleTarea = (id: string, estado: string) =>
  once(id, async () => {
    const { error } = await backendClient
      .from('tareas_cocina')
      .update({ estado: estado === 'hecha' ? 'pendiente' : 'hecha' })
      .eq('id', id)
    if (error) tell(error)
    await loadTareas()
  })

export const deleteTarea = (id: string) =>
  once(id, async () => {
    const { error } = await backendClient.from('tareas_cocina').delete().eq('id', id)
    if (error) tell(error)
    await loadTareas()
  })

// ---------------------------------------------------------------- what the list shows

let filter = { shift: 'todas', state: 'pendientes' }

export const taskFilter = () => filter

export const shownTasks = () =>
  tasks.filter(
    task =>
      (filter.shift === 'todas' || [filter.shift, 'todos'].includes(task.turno)) &&
      (task.estado === 'hecha') === (filter.state === 'hechas'),
  )

export function filterTareas(shift: string) {
  filter = { ...filter, shift }
  redraw()
}

export function filterTareasEstado(state: string) {
  filter = { ...filter, state }
  redraw()
}
