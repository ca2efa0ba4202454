/** The kitchen's office on the kitchen display: its tabs, and the names by which scripts reach what they do. */
import { publish } from '../shared/handlers.ts'
import { guardTab } from '../shared/kit/leaving.ts'
import { deleteRecetaIndep, saveRecetaIndep } from '../shared/kitchen-office/components/detail.ts'
import {
  components,
  createNuevaReceta,
  filterRecetas,
  openRecetaDetail,
} from '../shared/kitchen-office/components/index.ts'
import { removeIngredienteFromReceta } from '../shared/kitchen-office/components/sheet.ts'
import { saveRecetaChanges } from '../shared/kitchen-office/dishes/card.ts'
import {
  closeEscandalloModal,
  dishes,
  filterLibro,
  openEscandalloModal,
} from '../shared/kitchen-office/dishes/index.ts'
import { removeIngredienteFromEscandallo } from '../shared/kitchen-office/dishes/lines.ts'
import { escalarReceta } from '../shared/kitchen-office/dishes/scaling.ts'
import { openOffice, switchTab } from '../shared/kitchen-office/frame.ts'
import { openAddIngredienteGlobal } from '../shared/kitchen-office/new-ingredient.ts'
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
export { stepBackToList } from '../shared/kitchen-office/panes.ts'

// a reload asks before it takes away what is typed on a card
guardTab()
// These calls run when the module is first loaded. Opening the office again imports it again, but
// its body does not run a second time. The keys are the names that scripts use: `switchTab` goes
// out as `switchCocinaTab`, while the shorthand ones below take the name of the import, so
// renaming an import changes what scripts must call.
publish({ switchCocinaTab: switchTab, openAddIngredienteGlobal })
publish({ filterRecetas, openRecetaDetail, createNuevaReceta, saveRecetaIndep, deleteRecetaIndep })
publish({ removeIngredienteFromReceta, filterLibro, openEscandalloModal, closeEscandalloModal })
publish({ saveRecetaChanges, removeIngredienteFromEscandallo, escalarReceta })
publish({ filterTareas, filterTareasEstado, openNewTareaModal, toggleTarea, deleteTarea })

/** In the order in which they stand. */
const tabs = {
  recetario: { label: 'Recetario', ...components },
  libro: { label: 'Libro de platos', ...dishes },
  tareas: tasks,
  pedidos: purchases(inKitchen),
}

/**
 * `close` is left out of the type because it is known only at the opening; everything else is the
 * same each time.
 */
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

/**
 * `office.restaurantId` is read at the call, not at the import, so it has to be set before:
 * `openCocinaModule` does that first. `close` goes into a copy, and `host` itself stays as it is.
 * The office starts on 'recetario', which has to remain a key of `tabs`.
 */
export const openInKitchen = (close: () => void) =>
  openOffice({ ...host, close }, office.restaurantId, 'recetario')
