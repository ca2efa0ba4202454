/** The words, signs and colours for what stands in an employee's row. */
import { html, nothing } from 'lit-html'
import { photo } from '../../shared/kit/index.ts'
import { type Employee, isRider, rolesOf } from './staff.ts'

/**
 * Translates the values stored for an employee into the words, signs and colour classes that the
 * card and the drawer show. Each table is keyed by the stored value, so a new option in the form
 * needs its entry here to get a proper look. A State pairs words with a colour class, and dotted
 * draws that pair.
 */
const signs: Record<string, string> = {
  Camarero: '🍽️',
  Cajero: '💰',
  Cocina: '👨‍🍳',
  Manager: '🏆',
  Repartidor: '🛵',
}
/** "🍽️ Camarero"; with several roles the sign is that of `role`. */
export const roleLine = (employee: Employee, role = employee.rol) => html`
  <span aria-hidden="true">${signs[role] ?? '👤'}</span> ${rolesOf(employee).join(', ') || '—'}`

export type State = [words: string, colour: string]

const states: Record<string, State> = {
  activo: ['Activo', 'status-success'],
  inactivo: ['Inactivo', 'status-error'],
  baja: ['Baja temporal', 'status-warning'],
}
/**
 * An estado without an entry is shown as it is stored, with a dot that has no colour.
 */
export const stateOf = ({ estado }: Employee): State => states[estado] ?? [estado, '']

const riderStates: Record<string, State> = {
  disponible: ['Disponible', 'status-success'],
  en_ruta: ['En ruta', 'status-warning'],
  no_disponible: ['No disponible', 'status-error'],
}
/**
 * Unlike stateOf this can give undefined, for null or an unknown value, and callers have to allow
 * for it.
 */
export const riderStateOf = ({ estado_rider }: Employee): State | undefined => riderStates[estado_rider ?? '']

/**
 * The dot is hidden from screen readers, since the words beside it say the same.
 */
export const dotted = ([words, colour]: State) =>
  html`<span class="inline-flex items-center gap-2"><span class="status ${colour}" aria-hidden="true"></span>${words}</span>`

const shifts: Record<string, string> = { Manana: 'Mañana' }
/**
 * The table holds just the word that differs: "Tarde" finds no entry and comes back unchanged, and
 * so does null.
 */
export const shiftOf = ({ turno }: Employee) => shifts[turno ?? ''] ?? turno

/** "Moto · 4821 LKT" */
export const vehicleOf = ({ vehiculo, matricula }: Employee) =>
  [vehiculo, matricula].filter(Boolean).join(' · ')

/** The photo, over the first letter of the name in case there is none. */
export const avatar = (employee: Employee, size: string) => html`
  <span
    class="relative grid ${size} shrink-0 place-items-center overflow-hidden rounded-full font-display font-bold
      ${isRider(employee) ? 'bg-secondary/15' : 'bg-primary/15'}"
    aria-hidden="true"
  >
    ${[...employee.nombre][0]?.toUpperCase() ?? '?'} ${employee.foto_url ? photo(employee.foto_url) : nothing}
  </span>`
