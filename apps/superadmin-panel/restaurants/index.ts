/** The restaurants of the service, and what operators do for each of them. */
import { html, nothing } from 'lit-html'
import type { ConsoleView } from '../../shared/console/index.ts'
import { dayOf, mailAddress } from '../../shared/console/written.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, searchField } from '../../shared/kit/index.ts'
import { turn } from '../../shared/kit/list.ts'
import { tableView } from '../../shared/kit/table.ts'
import { levelBadge } from '../rep-badges.ts'
import { isOnLeave, reps } from '../reps-list.ts'
import { deleteRestaurant, impersonateLocal, toggleSuspend } from './account.ts'
import { quickAssignComercial, quickUnassignComercial } from './assign-rep.ts'
import { loadRestaurantDirectory, type Restaurant, restaurants } from './data.ts'
import { openRestaurantDetail } from './detail.ts'
import { openResetPwdModal } from './new-password.ts'
import { generateSetupLink, setupLabel } from './setup-link.ts'

/** `todos`, `sin_asignar` or a rep's id. */
let wantedRep = 'todos'

/**
 * The search text is handed to the list itself, unlike the chosen rep, which is kept in wantedRep
 * and applied by isWanted.
 */
const searchLocales = (search: string) => turn(restaurants, { search })

/**
 * wantedRep has to be set before turn is called, because isWanted reads it when the table is
 * filtered. The list gets no setting of its own for this, hence the empty change.
 */
function filterByComercial(rep: string) {
  wantedRep = rep
  turn(restaurants, {})
}

const isWanted = ({ rep }: Restaurant) => wantedRep === 'todos' || (rep?.id ?? 'sin_asignar') === wantedRep

/**
 * How the console reaches the restaurants: open loads the directory, and draw builds the page from
 * what the module holds at that moment, namely the list, the reps and wantedRep.
 */
export const directory: ConsoleView = {
  key: 'restaurantes',
  label: 'Restaurantes',
  short: 'Locales',
  title: 'Restaurantes',
  sign: 'storefront',
  open: loadRestaurantDirectory,
  // Where a column has a by, it gives the stored value and draw the one to be read: Registrado
  // shows dayOf(creado_en) but hands over creado_en itself. The filter narrows the rows of the
  // table alone; coverage counts from restaurants.rows and stays the same.
  draw: () => html`
    <div class="mb-4 flex flex-wrap items-center gap-x-4 gap-y-2">
      ${searchField(restaurants, 'Buscar restaurante...', { look: 'max-sm:basis-full sm:w-72' })} ${repChoice()}
      <p class="basis-full text-sm lg:ml-auto lg:basis-auto">Cobertura comercial: <b>${coverage()}</b></p>
    </div>
    ${tableView(restaurants, {
      columns: {
        Restaurante: { draw: ({ nombre }) => html`<b>${nombre || '—'}</b>`, by: ({ nombre }) => nombre },
        Comercial: { draw: repCell, phone: 'wide' },
        Estado: { width: '7rem', draw: state, phone: 'beside' },
        Email: { draw: ({ email }) => mailAddress(email), phone: 'wide' },
        Registrado: {
          width: '6rem',
          kind: 'number',
          draw: ({ creado_en }) => dayOf(creado_en),
          by: ({ creado_en }) => creado_en,
        },
        Acciones: { width: '17rem', draw: actions, phone: 'wide' },
      },
      empty: 'Sin resultados',
      sign: 'storefront',
      failed: 'Error cargando restaurantes',
      isWide: true,
      filter: isWanted,
    })}`,
}

/**
 * Until the reps are loaded the menu holds just its two fixed choices. The chosen option is set as
 * a property from wantedRep at each drawing, so the menu agrees with the filter even when the reps
 * come in later or filterByComercial is called from elsewhere.
 */
const repChoice = () => html`
  <select
    class="select w-full text-base sm:w-60"
    aria-label="Comercial"
    @change=${({ target }: Event) => filterByComercial((target as HTMLSelectElement).value)}
  >
    ${[
      ['todos', 'Todos los comerciales'],
      ['sin_asignar', 'Sin asignar'],
      ...(reps.rows ?? []).map(({ id, nombre }) => [id, nombre]),
    ].map(
      ([value, words]) => html`<option value=${value} .selected=${value === wantedRep}>${words}</option>`,
    )}
  </select>`

/** Of all restaurants, whatever is looked for. */
function coverage() {
  // Null until the directory has been loaded, which reads as a dash rather than as 0 %.
  const all = restaurants.rows
  if (!all) return '—'
  const covered = all.filter(({ rep }) => rep).length
  // With 7 of 9 restaurants covered this gives "7/9 (78%)". The divisor falls back to 1 for an
  // empty directory, so that 0/0 does not print NaN: it reads "0/0 (0%)".
  return `${covered}/${all.length} (${Math.round((covered / (all.length || 1)) * 100)}%)`
}

const state = ({ suspendido }: Restaurant) =>
  suspendido
    ? html`<span class="text-error"><span class="status status-error mr-1"></span> Suspendido</span>`
    : html`<span class="status status-success mr-1"></span> Activo`

/** Lower under a mouse, so that more restaurants fit on the screen. */
const small = 'btn btn-ghost px-2 font-medium pointer-fine:h-8'
/** Their words stand under those of the other rows. */
const inLine = '-ml-2 flex flex-wrap'

/**
 * Three cases, and their order matters: the one without a rep comes first, since the other two
 * read fields of rep.
 */
function repCell({ id, nombre, rep }: Restaurant) {
  // All three cases assign through the same call and differ in the words alone. Without a hint,
  // nothing removes the title attribute instead of leaving an empty one.
  const assign = (words: string, hint = '') =>
    html`<button class=${small} title=${hint || nothing} @click=${() => quickAssignComercial(id, nombre)}>${words}</button>`
  if (!rep) return html`<span class=${inLine}>${assign('+ Asignar')}</span>`
  // A rep on leave is struck through, with the date of leaving if there is one. The only button
  // here is the one to reassign; taking the rep away is offered for reps who are not on leave.
  if (isOnLeave(rep))
    return html`
      <s>${rep.nombre}</s>
      <span class="badge badge-soft badge-error badge-sm">BAJA${rep.fecha_baja ? ` · ${dayOf(rep.fecha_baja)}` : ''}</span>
      <span class=${inLine}>${assign('↻ Reasignar')}</span>`
  return html`
    ${rep.nombre} ${levelBadge(rep.nivel)}
    <span class=${inLine}>
      ${assign('↻ Cambiar', 'Cambiar comercial asignado')}
      <button
        class=${small}
        title="Quitar comercial (restaurante queda sin comercial)"
        @click=${() => quickUnassignComercial(id, nombre)}
      >✕ Quitar</button>
    </span>`
}

/**
 * A suspended restaurant gets Activar in the place where others have Eliminar, so a row never
 * shows both. These two wait under the bare id, while the setup link waits under "setup" and the
 * id: making a link does not turn the label of its neighbour into "Eliminando…".
 */
const actions = ({ id, nombre, email, suspendido }: Restaurant) => html`
  <span class=${inLine}>
    <button class=${small} @click=${() => openRestaurantDetail(id, nombre)}>📋 Ficha</button>
    <button class=${small} @click=${() => impersonateLocal(id, nombre)}>${icon('visibility', 'text-xl')} Entrar</button>
    ${
      suspendido
        ? html`<button class=${small} @click=${() => toggleSuspend(id, false)}>${busyLabel(id, '▶ Activar', 'Activando…')}</button>`
        : html`<button class=${small} @click=${() => deleteRestaurant(id, nombre)}>${busyLabel(id, '🗑 Eliminar', 'Eliminando…')}</button>`
    }
    <button class=${small} @click=${() => generateSetupLink(id, nombre, email)}>${setupLabel(id)}</button>
    <button class=${small} @click=${() => openResetPwdModal(id, nombre, email)}>🔑 Contraseña</button>
  </span>`

// Callers find these by the names given here, so renaming a function must keep its key.
// renderRestaurantDirectory is the general redraw and does nothing of its own for this view.
publish({
  loadRestaurantDirectory,
  renderRestaurantDirectory: redraw,
  searchLocales,
  filterByComercial,
  openRestaurantDetail,
  impersonateLocal,
  generateSetupLink,
  deleteRestaurant,
  toggleSuspend,
  openResetPwdModal,
  quickAssignComercial,
  quickUnassignComercial,
})
