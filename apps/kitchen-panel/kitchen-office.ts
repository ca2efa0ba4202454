/** The kitchen's office on the kitchen display: its tabs, and the names by which scripts reach what they do. */
import { publish } from '../shared/handlers.ts'
import { components } from '../shared/kitchen-office/components/index.ts'
import { dishes } from '../shared/kitchen-office/dishes/index.ts'
import { openOffice, switchTab } from '../shared/kitchen-office/frame.ts'
import { inKitchen } from '../shared/kitchen-office/purchasing/hosts.ts'
import { purchases } from '../shared/kitchen-office/purchasing/index.ts'
import { type Host, office } from '../shared/kitchen-office/state.ts'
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
const tabs = {
  recetario: { label: 'Recetario', ...components },
  libro: { label: 'Libro de platos', ...dishes },
  tareas: tasks,
  pedidos: purchases(inKitchen),
}

const host: Omit<Host, 'close'> = {
  wayBack: 'KDS',
  tabs,
  turnTo: switchTab,
  authorKey: 'kds_autor',
  forCooks: true,
  words: {
    noDishes: 'No hay platos — añade productos desde el menú',
    noDishOpen: 'Selecciona un plato para ver presentación y escandallo',
    noLines: 'Sin ingredientes todavía. Añádelos abajo.',
    lineRemoved: 'Ingrediente eliminado',
    nameAndCost: 'Nombre y coste son obligatorios',
  },
}

export const openInKitchen = (close: () => void) =>
  openOffice({ ...host, close }, office.restaurantId, 'recetario')
