/** The kitchen's stations: what each cooks, in how many steps, and where its tickets come out. */
import { html } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { publish } from '../../shared/handlers.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { deleteRow, listView, once, storedSwitch } from '../../shared/kit/index.ts'
import { tinted } from '../../shared/paint.ts'
import { showToast } from '../../shared/toast.ts'
import { categories, type Station, stations } from '../catalogue.ts'
import { heading } from '../heading.ts'
import { changeRestaurant, loadRestaurant, restaurant } from '../restaurant.ts'
import type { View } from '../view.ts'
import { openStationModal } from './form.ts'

/**
 * The three reads do not depend on each other and run side by side. The cards take category names
 * from the first and stations from the second; the switch under them needs the restaurant's row.
 * The promise is fulfilled when all three are, and rejects as soon as one does.
 */
const initKdsConfig = () => Promise.all([categories.load(), stations.load(), loadRestaurant()])

async function deleteStation(id: string) {
  // Looks for the products that name this station before the question is put, so that it can say
  // how many lose their assignment. Only the ids are fetched, since nothing but their number is
  // used.
  const { data, error } = await backendClient.from('productos').select('id').eq('estacion_id', id)
  // Without the count there is no question and no deletion: the person would decide without
  // knowing what hangs on the station.
  if (error) return showToast(`Error: ${error.message}`, 'error', 6000)
  // With 3 such products the question gains a paragraph that names the 3 and says where they go
  // from then on. With none it stays a single sentence.
  const products = data.length
    ? `\n\nProductos que la tienen asignada: ${data.length}. Sin ella van a las estaciones de su categoría; si no hay ninguna, a todas.`
    : ''
  await deleteRow('kds_stations', id, `¿Estás seguro de eliminar esta estación?${products}`, stations)
}

publish({ initKdsConfig, loadKdsStations: stations.load, openStationModal, deleteStation })

/**
 * Drawing does not wait for the reads of open. Until they are in, card takes missing categories as
 * an empty list, and the switch for waiting dishes stays closed.
 */
export const kdsConfig: View = {
  open: initKdsConfig,
  draw: () => html`
    ${heading(
      'Estaciones KDS',
      'Configura tus pantallas de cocina y flujos de trabajo.',
      html`<button class="btn btn-primary" @click=${() => openStationModal()}>${icon('add')} Añadir Estación</button>`,
    )}
    ${listView(stations, {
      draw: card,
      look: 'grid gap-4 sm:grid-cols-2 xl:grid-cols-3',
      skeleton: 'h-44',
      empty: 'No hay estaciones configuradas',
      sign: 'countertops',
    })}
    ${behaviour()}`,
}

function card(station: Station) {
  const { id, nombre, icono, color, modo_flujo } = station
  // Goes through the categories rather than the station's ids, so deleted ones are neither named
  // nor counted: of two stored ids with one category left, the card says 1. The names stand in the
  // order of the categories, not in that of the assignment.
  const assigned =
    categories.rows?.filter(category => station.categorias_asignadas.includes(category.id)) ?? []
  // Any value other than 'one_tap' is shown as the flow of two steps, which is also how the form
  // reads it.
  const isDirect = modo_flujo === 'one_tap'
  return html`<article class="card h-full gap-4 bg-base-100 p-4 lg:p-5">
    <header class="flex items-center gap-3">
      <span class="grid size-12 shrink-0 place-items-center rounded-box" style=${tinted(color)}>
        ${icon(icono, 'text-2xl')}
      </span>
      <div class="min-w-0 flex-1">
        <h2 class="line-clamp-2 text-lg leading-snug font-semibold wrap-break-word" title=${nombre}>${nombre}</h2>
        <p class="text-sm ${isDirect ? '' : 'font-medium text-primary'}">
          ${isDirect ? html`<span class="status status-warning" aria-hidden="true"></span> Modo Directo (1 Paso)` : 'Fluido Estándar (2 Pasos)'}
        </p>
      </div>
    </header>
    <div>
      <h3 class="mb-2 text-sm opacity-75">Categorías (${assigned.length})</h3>
      <ul class="flex flex-wrap gap-1.5">
        ${(assigned.length ? assigned.map(category => category.nombre) : [withoutCategories(station)]).map(
          name => html`<li class="badge h-auto min-h-6 bg-base-200 wrap-break-word">${name}</li>`,
        )}
      </ul>
    </div>
    <footer class="mt-auto flex gap-2">
      <button class="btn flex-1" aria-label="Editar: ${nombre}" @click=${() => openStationModal(id)}>${icon('edit')} Editar</button>
      ${iconButton('delete', `Eliminar: ${nombre}`, () => deleteStation(id), 'bg-base-200')}
    </footer>
  </article>`
}

/** A station whose categories have been deleted is no general one: it keeps the dishes that name it. */
const withoutCategories = ({ categorias_asignadas }: Station) =>
  categorias_asignadas.length ? 'Ninguna: solo los platos que la tienen asignada' : 'Todas / General'

/**
 * A setting that was never stored shows as off, because only a true counts. The switch is closed
 * until the restaurant's row is here, since a change is built from the settings in that row.
 */
const behaviour = () => html`
  <section class="card mt-4 gap-2 bg-base-100 p-4 lg:p-6">
    <h2 class="text-lg font-semibold">Comportamiento del KDS</h2>
    <label class="flex min-h-11 items-center gap-4">
      <span class="min-w-0 flex-1">
        <span class="font-medium">Ocultar platos “Para más tarde”</span>
        <span class="block text-sm opacity-75">
          Si está activo, los platos en espera (postres, segundos pendientes) no aparecerán en el KDS hasta que el camarero
          los marche. Una pantalla que lo haya cambiado en sus propios ajustes se queda como está.
        </span>
      </span>
      ${storedSwitch(restaurant.row?.config_kds.ocultar_espera === true, {
        closed: !restaurant.row,
        turn: hideWaiting,
      })}
    </label>
  </section>`

/**
 * config_kds is written as a whole. The settings it already holds are therefore spread in first
 * and ocultar_espera is laid over them; without the spread this switch would wipe its neighbours.
 * The change is a function of the row, so it starts from the row that changeRestaurant hands it
 * and not from a copy taken when the switch was drawn.
 */
const hideWaiting = (ocultar_espera: boolean) =>
  once('hide-waiting', () =>
    changeRestaurant(({ config_kds }) => ({ config_kds: { ...config_kds, ocultar_espera } })),
  )
