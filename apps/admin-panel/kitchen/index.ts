/** The kitchen's office at the owner's desk: costs of the dishes, the kitchen's tasks. It lies over the whole back office. */
import { html } from 'lit-html'
import { publish } from '../../shared/handlers.ts'
import { saveRecetaChanges } from '../../shared/kitchen-office/dishes/card.ts'
import {
  closeEscandalloModal,
  dishes,
  filterLibro,
  openEscandalloModal,
} from '../../shared/kitchen-office/dishes/index.ts'
import { removeIngredienteFromEscandallo } from '../../shared/kitchen-office/dishes/lines.ts'
import { kitchenOffice, openOffice, switchTab } from '../../shared/kitchen-office/frame.ts'
import { openAddIngredienteGlobal } from '../../shared/kitchen-office/new-ingredient.ts'
import { followHistory } from '../../shared/kitchen-office/panes.ts'
import { atDesk } from '../../shared/kitchen-office/purchasing/hosts.ts'
import { purchases } from '../../shared/kitchen-office/purchasing/index.ts'
import type { Host } from '../../shared/kitchen-office/state.ts'
import { openNewTareaModal } from '../../shared/kitchen-office/tasks/form.ts'
import { tasks } from '../../shared/kitchen-office/tasks/index.ts'
import {
  deleteTarea,
  filterTareas,
  filterTareasEstado,
  loadTareas,
  subscribeTareas,
  toggleTarea,
  unsubscribeTareas,
} from '../../shared/kitchen-office/tasks/tasks.ts'
import { page } from '../state.ts'
import type { View } from '../view.ts'

/** In the order in which they stand. */
const tabs = { recetario: { label: '📖 Recetario', ...dishes }, tareas: tasks, pedidos: purchases(atDesk) }
/**
 * Object keys keep the order in which they are written, so this is recetario. Putting another tab
 * first also changes where the office opens when the address names no tab.
 */
const [firstTab] = Object.keys(tabs)

/**
 * Writes the tab into the address and turns nothing itself; switchTab is called from turnTo in the
 * view below. The address thus stays in step with the open tab.
 */
const switchAdminCocinaTab = (tab: string) => {
  location.hash = `cocina/${tab}`
}

/**
 * What the shared kitchen office needs to know about this desk. switchAdminCocinaTab is a const
 * and must stand above this object, whereas closeAdminCocinaModule is a function declaration and
 * may follow.
 */
const host: Host = {
  wayBack: 'Admin',
  close: closeAdminCocinaModule,
  isInHistory: true,
  tabs,
  turnTo: switchAdminCocinaTab,
  forCooks: false,
  words: {
    noDishes: 'Sin platos',
    noDishOpen: 'Selecciona un plato para ver su receta y escandallo',
    noLines: 'Sin ingredientes todavía.',
    lineRemoved: 'Eliminado',
    nameAndCost: 'Nombre y coste obligatorios',
  },
}

/** Back to the view over which it was opened. */
function closeAdminCocinaModule() {
  // Leaving is a change of address too, so closing goes the same way as a link to the earlier
  // view.
  location.hash = page.cameFrom
}

publish({ closeAdminCocinaModule, switchAdminCocinaTab })
// The shared functions are published under names of this panel's own; the behaviour is the same.
publish({
  adminFilterRecetario: filterLibro,
  openAdminEscandalloModal: openEscandalloModal,
  closeAdminEscandalloModal: closeEscandalloModal,
  adminSaveRecetaChanges: saveRecetaChanges,
  adminRemoveIngrediente: removeIngredienteFromEscandallo,
  openAdminAddIngrediente: openAddIngredienteGlobal,
})
publish({ adminFilterTareas: filterTareas, adminFilterTareasEstado: filterTareasEstado })
publish({
  openAdminNewTarea: openNewTareaModal,
  adminToggleTarea: toggleTarea,
  adminDeleteTarea: deleteTarea,
})

/**
 * What open starts, leave has to end: the listener and the subscription to the tasks. The tasks
 * are loaded and followed whichever tab is opened first. Both listener calls must name the same
 * followHistory, or the removal would find nothing.
 */
export const cocina: View = {
  open(tab) {
    openOffice(host, page.adminLocalId, tab || firstTab)
    addEventListener('popstate', followHistory)
    loadTareas()
    subscribeTareas()
  },
  turnTo: tab => switchTab(tab || firstTab),
  leave() {
    removeEventListener('popstate', followHistory)
    unsubscribeTareas()
  },
  // Its layer lies above the sticky header and the bottom bar, which have z-10.
  draw: () => html`<div class="fixed inset-0 z-20 bg-base-200">${kitchenOffice()}</div>`,
}
