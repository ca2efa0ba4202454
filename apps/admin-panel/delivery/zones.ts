/** The zones, each a ring around the restaurant with its fee and its least order. */
import { html, nothing } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { deleteRow, newList } from '../../shared/kit/index.ts'
import { tableView } from '../../shared/kit/table.ts'
import { page } from '../state.ts'
import { openZone } from './zone-form.ts'

/**
 * Loads the delivery zones of the current restaurant and draws them as a table with buttons to
 * add, edit and delete. The list in zones is the shared state: the table draws from it, dcEditZone
 * looks rows up in it, and deleteRow is given it along with the id. Adding and editing both go
 * through openZone, whose result decides whether the list is loaded again.
 */
type Zone = Rows['zonas_reparto']

/**
 * Sorted by lower and then upper distance, as in 0–3, 0–5, 3–8; the id settles ties, so two zones
 * with equal distances keep their places from one load to the next.
 */
export const zones = newList<Zone>({
  read: () =>
    backendClient
      .from('zonas_reparto')
      .select()
      .eq('local_id', page.adminLocalId)
      .order('km_min')
      .order('km_max')
      .order('id'),
})

/**
 * Without an id this adds a zone.
 */
export async function dcEditZone(id?: string) {
  const zone = zones.rows?.find(one => one.id === id)
  // An id that is not in the loaded rows ends here; going on would open an empty form and make a
  // new zone in place of an edit.
  if (id && !zone) return
  if (await openZone(zone)) zones.load()
}

export const dcDeleteZone = (id: string) => deleteRow('zonas_reparto', id, '¿Eliminar esta zona?', zones)

/**
 * The button for a new zone wraps dcEditZone in an arrow function because the click event would
 * otherwise arrive as the id. A free-delivery limit of null or 0 draws no "Gratis" line.
 */
export const zoneList = () => html`
  <div class="mt-8 mb-4 flex flex-wrap items-center gap-3">
    <p class="min-w-0 flex-1 basis-60 opacity-75">Define zonas por distancia con coste de envío y pedido mínimo</p>
    <button class="btn btn-primary" @click=${() => dcEditZone()}>${icon('add')} Añadir Zona</button>
  </div>
  ${tableView(zones, {
    columns: {
      Zona: {
        width: 'minmax(0,2fr)',
        draw: ({ nombre }) => html`<span class="line-clamp-2 font-semibold" title=${nombre}>${nombre}</span>`,
      },
      'Distancia (km)': { draw: ({ km_min, km_max }) => `${km_min} — ${km_max} km` },
      'Coste Envío': {
        draw: ({ coste_envio, envio_gratis_desde: free }) => [
          formatPrice(coste_envio),
          free && free > 0
            ? html`<span class="block text-sm text-success">🎁 Gratis ≥ ${formatPrice(free)}</span>`
            : nothing,
        ],
      },
      'Pedido Mín.': { draw: ({ pedido_minimo }) => formatPrice(pedido_minimo) },
      'Tiempo Est.': { draw: ({ tiempo_estimado_min }) => `${tiempo_estimado_min} min` },
      Estado: { draw: state },
      '': {
        width: '6rem',
        kind: 'buttons',
        phone: 'beside',
        draw: ({ id, nombre }) => [
          iconButton('edit', `Editar: ${nombre}`, () => dcEditZone(id)),
          iconButton('delete', `Eliminar: ${nombre}`, () => dcDeleteZone(id)),
        ],
      },
    },
    loading: 'Cargando zonas...',
    empty: 'No hay zonas configuradas',
    sign: 'distance',
  })}`

/**
 * Stands below zoneList although the columns refer to it: zoneList reads this constant when it is
 * called, which has to be after the module has loaded.
 */
const state = ({
  activo,
}: Zone) => html`<span class="badge ${activo ? 'badge-soft badge-success' : 'badge-ghost'}"
  >${activo ? 'Activa' : 'Inactiva'}</span
>`
