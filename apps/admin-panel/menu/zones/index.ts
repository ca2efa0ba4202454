/** Areas of the restaurant with a surcharge, such as the terrace. It is there for the staff to know: no bill adds it. */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import type { Rows } from '../../../../domain/rows.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { publish } from '../../../shared/handlers.ts'
import { icon, iconButton } from '../../../shared/icon.ts'
import { deleteRow, listView, newList, once } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { heading } from '../../heading.ts'
import { page } from '../../state.ts'
import { openZone } from './form.ts'

type Zone = Rows['zonas_precio']

const zones = newList<Zone>({
  // The restaurant is looked up at each load, so loading again after a change of restaurant brings
  // the zones of the new one.
  read: () => backendClient.from('zonas_precio').select().eq('local_id', page.adminLocalId).byName(),
})

export const initZonas = zones.load

/**
 * Without an id no row matches, zone stays undefined and openZone shows an empty form.
 */
async function _editZona(id?: string) {
  const zone = zones.rows?.find(one => one.id === id)
  // An id that is no longer in the list must stop here; otherwise the undefined zone would open
  // the form for a new one.
  if (id && !zone) return
  // A form closed without a try to save gives false, and the list is left as it is.
  if (await openZone(zone)) zones.load()
}

/** The switch shows what is stored, so a refused change turns it back. */
const _toggleZona = (id: string, activa: boolean) =>
  once(id, async () => {
    const { error } = await backendClient.from('zonas_precio').update({ activa }).eq('id', id)
    if (error) {
      showToast(`Error al guardar: ${error.message}`, 'error', 6000)
      // Reading anew also brings in what others have done to the zone in the meantime, which may
      // be the reason for the refusal.
      return zones.load()
    }
    // After a success only this zone is replaced by a changed copy, which spares a second read. If
    // the list has no rows by now it becomes null, not undefined.
    zones.rows = zones.rows?.map(one => (one.id === id ? { ...one, activa } : one)) ?? null
    // Needed here because this path does not go through zones.load.
    redraw()
  })

const _deleteZona = (id: string) => deleteRow('zonas_precio', id, 'Eliminar esta zona de precio?', zones)

publish({ initZonas, _editZona, _toggleZona, _deleteZona })

/**
 * The card used here is a const further down, so this may only be called once the whole module has
 * been evaluated.
 */
export const zonesTab = () => html`
  ${heading(
    'Zonas y Precios 🌿',
    'Define zonas (terraza, sala VIP, barra...) con recargo de precio por zona. Es una referencia para tu equipo: en los pedidos y en la cuenta se cobra el precio de la carta.',
    html`<button class="btn btn-primary" @click=${() => _editZona()}>${icon('add')} Nueva Zona</button>`,
  )}
  ${listView(zones, {
    draw: card,
    look: 'grid gap-4 sm:grid-cols-2 xl:grid-cols-3',
    skeleton: 'h-40',
    empty: 'Sin zonas definidas',
    sign: 'deck',
    next: html`<p class="opacity-75">Crea zonas como Terraza, VIP, Barra con su % de recargo.</p>`,
  })}`

/**
 * The switch needs live: a click has already turned the checkbox in the browser, while activa
 * still equals the value last drawn. Without live, lit-html would see no difference after a
 * refused change and leave the checkbox turned; live compares with the element itself. A surcharge
 * of 10 is drawn as a highlighted "+10%", one of 0 as a pale "+0%".
 */
const card = (zone: Zone) => html`
  <article class="card h-full gap-3 bg-base-100 p-4">
    <div class="flex items-start gap-2">
      <div class="min-w-0 flex-1">
        <h2 class="text-lg font-semibold wrap-anywhere">${zone.nombre}</h2>
        ${zone.descripcion ? html`<p class="wrap-anywhere opacity-75">${zone.descripcion}</p>` : nothing}
      </div>
      ${iconButton('edit', `Editar: ${zone.nombre}`, () => _editZona(zone.id))}
      ${iconButton('delete', `Eliminar: ${zone.nombre}`, () => _deleteZona(zone.id))}
    </div>
    <div class="mt-auto flex items-center justify-between gap-4">
      <p>
        <b class="money text-2xl ${zone.recargo_pct > 0 ? 'rounded-field bg-warning/20 px-2' : 'opacity-75'}">+${zone.recargo_pct}%</b>
        <span class="block text-sm opacity-75">recargo sobre precio base</span>
      </p>
      <label class="flex min-h-11 items-center gap-2">
        <input
          class="toggle toggle-primary"
          type="checkbox"
          role="switch"
          aria-label="Activa: ${zone.nombre}"
          .checked=${live(zone.activa)}
          @change=${({ target }: Event) => _toggleZona(zone.id, (target as HTMLInputElement).checked)}
        />
        ${zone.activa ? 'Activa' : 'Inactiva'}
      </label>
    </div>
  </article>`
