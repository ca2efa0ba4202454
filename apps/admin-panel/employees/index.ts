/** The people who work in the restaurant. */
import { html } from 'lit-html'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { listView, orderChoice, searchField, tabs } from '../../shared/kit/index.ts'
import { heading } from '../heading.ts'
import { page } from '../state.ts'
import type { View } from '../view.ts'
import { employeeCard } from './card.ts'
import { openEmpDrawer } from './drawer.ts'
import { openEmpModal } from './form.ts'
import { shareEmpInvite } from './invite.ts'
import {
  deleteEmployee,
  type Employee,
  formerReps,
  initEmployees,
  isRider,
  staff,
  takePinsBack,
} from './staff.ts'

// Puts the employees view together and publishes the functions that others call by name. Opening
// the view loads the staff, and each draw builds the heading, notes for the owner, figures,
// filters and cards from what is loaded at that moment. The figures and the cards share the staff
// list, so one load serves both. The current tab picks its filter from groups by key.
publish({ initEmployees, openEmpDrawer, openEmpModal, deleteEmployee, shareEmpInvite })

/**
 * The keys must be the same as those of the tabs drawn below; the empty key is the tab with
 * everybody.
 */
const groups: Record<string, (employee: Employee) => boolean> = {
  '': () => true,
  // Compares the whole text, so it leaves out those whose sole role is Repartidor. Someone with
  // "Cocina,Repartidor" appears under both tabs.
  sala: ({ rol }) => rol !== 'Repartidor',
  riders: isRider,
}

export const employees: View = {
  open: initEmployees,
  // The notes about former reps are for the owner's account; until their list has loaded, the
  // fallback to an empty array draws none.
  draw: tab => html`
    ${heading(
      'Gestión de Empleados',
      'Empleados de sala, cocina y repartidores del restaurante.',
      html`<button class="btn btn-primary" @click=${() => openEmpModal()}>${icon('person_add')} Añadir Empleado</button>`,
    )}
    ${(page.isOwnersAccount ? (formerReps.rows ?? []) : []).map(
      rep => html`<div class="alert mb-4" role="note">
        ${icon('key')}
        <span class="wrap-anywhere">
          ${rep.nombre} ya no lleva tu restaurante, pero conoce el PIN de parte del equipo, porque se lo puso.
        </span>
        <button class="btn" @click=${() => takePinsBack(rep)}>Ver los PIN</button>
      </div>`,
    )}
    ${figures()}
    <div class="my-4 flex flex-wrap items-center gap-3">
      ${searchField(staff, 'Buscar empleado...', { id: 'emp-search' })} ${orderChoice(staff)}
      ${tabs('employees', { '': 'Todos', sala: 'Sala & Cocina', riders: 'Repartidores' }, tab)}
    </div>
    ${listView(staff, {
      draw: employeeCard,
      filter: groups[tab],
      look: 'grid gap-4 sm:grid-cols-2 xl:grid-cols-3',
      loading: 'Cargando empleados...',
      skeleton: 'h-56',
      failed: 'Error al cargar empleados.',
      empty: 'No se encontraron empleados.',
      sign: 'badge',
      next: html`<button class="btn" @click=${() => openEmpModal()}>Añadir primer empleado</button>`,
    })}`,
}

/**
 * Counts over all loaded staff, whichever tab is open. Before the first load there are no rows and
 * a dash is shown; an empty list gives 0, which ?? lets through.
 */
function figures() {
  const count = (which: (employee: Employee) => boolean) => staff.rows?.filter(which).length ?? '—'
  const isActive = ({ estado }: Employee) => estado === 'activo'
  const numbers = {
    'Total activos': count(isActive),
    'En turno hoy': count(isActive),
    Repartidores: count(one => isActive(one) && isRider(one)),
    'En ruta ahora': count(one => isRider(one) && one.estado_rider === 'en_ruta'),
  }
  // The tiles follow the order in which the entries of numbers are written, as Object.entries
  // keeps it for such keys.
  return html`<dl class="grid grid-cols-2 gap-3 lg:grid-cols-4 lg:gap-4">
    ${Object.entries(numbers).map(
      ([words, number]) => html`<div class="card bg-base-100 p-4 lg:p-5">
        <dt class="text-sm opacity-75">${words}</dt>
        <dd class="money text-3xl">${number}</dd>
      </div>`,
    )}
  </dl>`
}
