/** The zones, each a ring around the restaurant with its fee and its least order. */
import { html, nothing } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { deleteRow, listView, newList } from '../../shared/kit/index.ts'
import { page } from '../state.ts'
import { openZone } from './zone-form.ts'

type Zone = Rows['zonas_reparto']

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

export async function dcEditZone(id?: string) {
  const zone = zones.rows?.find(one => one.id === id)
  if (id && !zone) return
  if (await openZone(zone)) zones.load()
}

export const dcDeleteZone = (id: string) => deleteRow('zonas_reparto', id, '¿Eliminar esta zona?', zones)

const columns = 'lg:grid lg:grid-cols-[minmax(0,2fr)_1.3fr_1.3fr_1fr_1fr_1fr_6rem] lg:items-center lg:gap-4'

export const zoneList = () => html`
  <div class="mt-8 mb-4 flex flex-wrap items-center gap-3">
    <p class="min-w-0 flex-1 basis-60 opacity-75">Define zonas por distancia con coste de envío y pedido mínimo</p>
    <button class="btn btn-primary" @click=${() => dcEditZone()}>${icon('add')} Añadir Zona</button>
  </div>
  <div class="${columns} mb-2 px-4 text-sm font-medium opacity-75 max-lg:hidden" aria-hidden="true">
    ${['Zona', 'Distancia (km)', 'Coste Envío', 'Pedido Mín.', 'Tiempo Est.', 'Estado', ''].map(
      words => html`<span>${words}</span>`,
    )}
  </div>
  ${listView(zones, {
    draw: row,
    look: 'grid gap-2',
    loading: 'Cargando zonas...',
    skeleton: 'h-16',
    empty: 'No hay zonas configuradas',
    sign: 'distance',
  })}`

const row = (zone: Zone) => html`
  <article class="card relative gap-3 bg-base-100 p-4 lg:py-2 ${columns}">
    <h2 class="truncate text-lg font-semibold max-lg:pr-28 lg:text-base" title=${zone.nombre}>${zone.nombre}</h2>
    <dl class="grid grid-cols-2 gap-3 lg:contents">
      ${cell('Distancia (km)', `${zone.km_min} — ${zone.km_max} km`)}
      ${cell(
        'Coste Envío',
        html`${formatPrice(zone.coste_envio)}
        ${
          zone.envio_gratis_desde && zone.envio_gratis_desde > 0
            ? html`<span class="block text-sm text-success">🎁 Gratis ≥ ${formatPrice(zone.envio_gratis_desde)}</span>`
            : nothing
        }`,
      )}
      ${cell('Pedido Mín.', formatPrice(zone.pedido_minimo))} ${cell('Tiempo Est.', `${zone.tiempo_estimado_min} min`)}
      ${cell('Estado', state(zone))}
    </dl>
    <div class="flex items-center gap-1 max-lg:absolute max-lg:top-2 max-lg:right-2">
      ${iconButton('edit', `Editar: ${zone.nombre}`, () => dcEditZone(zone.id))}
      ${iconButton('delete', `Eliminar: ${zone.nombre}`, () => dcDeleteZone(zone.id))}
    </div>
  </article>`

const cell = (words: string, value: unknown) => html`<div>
  <dt class="text-sm opacity-75 lg:sr-only">${words}</dt>
  <dd class="tabular-nums">${value}</dd>
</div>`

const state = ({
  activo,
}: Zone) => html`<span class="badge ${activo ? 'badge-soft badge-success' : 'badge-ghost'}"
  >${activo ? 'Activa' : 'Inactiva'}</span
>`
