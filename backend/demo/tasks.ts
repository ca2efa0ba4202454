/** The kitchen's tasks beside its orders. */
import type { Query } from '../server/database/index.ts'
import type { Clock } from './clock.ts'
import { restaurantId } from './restaurant.ts'
import { add, idOf } from './rows.ts'

/**
 * The last member holds only the flags that differ from an ordinary open task, so most rows leave
 * it out.
 */
const tasks: [
  descripcion: string,
  turno: string,
  minutesAgo: number,
  more?: { urgente?: true; hecha?: true },
][] = [
  ['Pedir hielo: queda para una hora', 'todos', 25, { urgente: true }],
  ['Limpiar los filtros de la campana', 'noche', 190],
  ['Poner los garbanzos en remojo', 'noche', 210],
  ['Etiquetar las salsas de la cámara', 'mañana', 400],
  ['Afilar los cuchillos', 'tarde', 420, { hecha: true }],
]

/**
 * The default {} lets rows without flags be destructured: the ice becomes 'urgente' and
 * 'pendiente', the knives 'normal' and 'hecha'. The id is made from the description alone, so
 * descriptions have to differ.
 */
export const addTasks = (query: Query, clock: Clock) =>
  add(
    query,
    'tareas_cocina',
    tasks.map(([descripcion, turno, minutesAgo, { urgente, hecha } = {}]) => ({
      id: idOf('task', descripcion),
      local_id: restaurantId,
      descripcion,
      turno,
      prioridad: urgente ? 'urgente' : 'normal',
      estado: hecha ? 'hecha' : 'pendiente',
      creado_por: 'Manuel',
      creado_el: clock.ago(minutesAgo),
    })),
  )
