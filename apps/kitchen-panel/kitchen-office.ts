/** The kitchen's office on the kitchen display: its tabs, and the names by which scripts reach what they do. */
import { publish } from '../shared/handlers.ts'
import { openOffice, switchTab } from '../shared/kitchen-office/frame.ts'
import { office } from '../shared/kitchen-office/state.ts'
import { openNewTareaModal } from '../shared/kitchen-office/tasks/form.ts'
import { tasks } from '../shared/kitchen-office/tasks/index.ts'
import {
  deleteTarea,
  filterTareas,
  filterTareasEstado,
  toggleTarea,
} from '../shared/kitchen-office/tasks/tasks.ts'

export { kitchenOffice } from '../shared/kitchen-office/frame.ts'

publish({ switchCocinaTab: switchTab })
publish({ filterTareas, filterTareasEstado, openNewTareaModal, toggleTarea, deleteTarea })

/** In the order in which they stand. */
const tabs = { tareas: tasks }

export const openInKitchen = (close: () => void) =>
  openOffice(
    { wayBack: 'KDS', close, tabs, turnTo: switchTab, authorKey: 'kds_autor' },
    office.restaurantId,
    Object.keys(tabs)[0],
  )
