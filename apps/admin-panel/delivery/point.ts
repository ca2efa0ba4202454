/** The point from which the restaurant delivers, and a trial of its zones with any address. */
import { html, nothing } from 'lit-html'
import { distanceKm, findZoneForDistance, type Place, pointOf } from '../../../domain/delivery.ts'
import { addressField, areTrialStreets, hasKey } from '../../shared/addresses/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { busyLabel, newForm, once, submits } from '../../shared/kit/index.ts'
import { showStored, storeTyped } from '../../shared/kit/page-form.ts'
import { showToast } from '../../shared/toast.ts'
import { changeRestaurant, type Restaurant, restaurant } from '../restaurant.ts'
import { zones } from './zones.ts'

/** The restaurant's own address, with the place that was picked for it and is not stored yet. */
const own = { form: newForm('dc-rest', { address: '' }), pending: null as Place | null, missing: false }
/**
 * The address tried here is kept apart from the restaurant's own and goes nowhere but into
 * result().
 */
const trial = { form: newForm('dc-test', { address: '' }), place: null as Place | null }

/**
 * Typed words alone cannot be saved, as distances need coordinates: without a picked place this
 * shows the error and stops. The drawing comes before the check, so it also takes away an older
 * error when there is a place.
 */
export async function dcSaveRestaurantAddress() {
  const { pending } = own
  own.missing = !pending
  redraw()
  if (!pending) return
  // The key "address" is the one that the label of the button watches, so the button shows
  // "Guardando…" during this work.
  await once('address', async () => {
    const { lat, lng, formatted } = pending
    // Coordinates and wording go into one change, so the address shown cannot come apart from the
    // point that is measured from.
    const isStored = await storeTyped(own.form, () =>
      changeRestaurant(() => ({
        delivery_lat: lat,
        delivery_lng: lng,
        delivery_direccion_formato: formatted,
      })),
    )
    // On failure the picked place stays pending, so saving can be tried again without searching
    // for the address once more.
    if (!isStored) return
    own.pending = null
    showToast('✓ Dirección del restaurante guardada', 'success', 2000)
  })
}

/**
 * Goes by the coordinates, through pointOf, and not by the stored wording: an address without a
 * point still counts as not set.
 */
const isSet = () => Boolean(restaurant.row && pointOf(restaurant.row))

const lost =
  'No se pudo cargar el buscador de direcciones. Recarga la página; si sigue igual, avisa a soporte.'
/**
 * Used twice: as the placeholder of the restaurant's address field and as a lasting hint below it,
 * since a placeholder vanishes once somebody types.
 */
const noMap = 'Falta la clave del servicio de mapas en los ajustes del servicio (MAPS_BROWSER_KEY).'

/**
 * The stored address is handed to the form first, as the address field in the template below reads
 * from it. Picking a place changes nothing but own; the row changes when the form is submitted.
 */
export function pointSection({ delivery_direccion_formato }: Restaurant) {
  showStored(own.form, { address: delivery_direccion_formato ?? '' })
  return html`
  <div class="grid gap-4 lg:grid-cols-2">
    <section class="card content-start gap-3 bg-base-100 p-5">
      <div class="flex flex-wrap items-center gap-x-4">
        <h2 class="flex-1 text-lg font-semibold">Dirección del restaurante</h2>
        <span class="badge ${isSet() ? 'badge-soft badge-success' : 'badge-ghost'}">
          ${isSet() ? '✓ Configurada' : 'Sin configurar'}
        </span>
      </div>
      <p class="text-sm opacity-75">
        Punto de origen desde el que se calculan las distancias a las direcciones de los clientes.
      </p>
      <form
        class="grid grid-cols-[minmax(0,1fr)_auto] items-start gap-2"
        novalidate
        @submit=${submits(dcSaveRestaurantAddress)}
      >
        ${addressField(own.form, 'address', {
          label: 'Dirección del restaurante',
          alone: true,
          atOnce: false,
          placeholder: hasKey() ? 'Empieza a escribir la dirección del restaurante…' : noMap,
          lost,
          place: own.pending,
          picked(place) {
            Object.assign(own, { pending: place, missing: false })
            redraw()
          },
        })}
        <button class="btn btn-primary">${busyLabel('address', 'Guardar', 'Guardando…')}</button>
      </form>
      ${ownHint()}
    </section>
    <section class="card content-start gap-3 bg-base-100 p-5">
      <h2 class="text-lg font-semibold">🧪 Probar dirección</h2>
      <p class="text-sm opacity-75">
        Busca la dirección de un cliente y mira qué zona le toca y cuánto le cuesta.
        ${areTrialStreets() ? 'Aquí hay calles de prueba, como «Calle Ancha» o «Bajo de Guía».' : nothing}
      </p>
      ${addressField(trial.form, 'address', {
        label: 'Probar dirección',
        alone: true,
        atOnce: false,
        placeholder: 'Calle del cliente para verificar zona…',
        lost,
        place: trial.place,
        picked: dcTestAddress,
      })}
      <p role="status">${result()}</p>
    </section>
  </div>`
}

/**
 * One line for three states, in this order: the error when nothing was picked, the coordinates
 * about to be saved, then those already stored. Picking a place clears missing, so the error gives
 * way to the new coordinates at once.
 */
function ownHint() {
  const { pending, missing } = own
  if (missing)
    return html`<p class="text-error" role="alert">Elige una dirección del desplegable de Google antes de guardar.</p>`
  const row = restaurant.row
  // With no pending place and no stored latitude there are no words, and the paragraph holds at
  // most the hint about the missing key.
  const words = pending
    ? `Listo para guardar: ${coordinates(pending.lat, pending.lng)}`
    : row?.delivery_lat && `Coordenadas: ${coordinates(row.delivery_lat, row.delivery_lng ?? 0)}`
  return html`<p class="text-sm ${pending ? 'font-medium text-primary' : 'opacity-75'}">
    ${words || nothing}
    ${hasKey() ? nothing : html`<span class="block">${noMap}</span>`}
  </p>`
}

/**
 * Five decimals are about one metre of latitude, enough to check a house: 36.778123 is shown as
 * 36.77812. Only the display is rounded; the place is saved with all its digits.
 */
const coordinates = (lat: number, lng: number) => `${lat.toFixed(5)}, ${lng.toFixed(5)}`

/**
 * Keeps the place and not the answer; result() works that out at each drawing.
 */
function dcTestAddress(place: Place | null) {
  trial.place = place
  redraw()
}

/** The delivery fee at the tried address: worked out anew, so that it follows a changed zone. */
function result() {
  const { place } = trial
  // Stays silent until a place is picked and the zones are read. A list that is read but empty
  // goes on, and ends in the words for no zones.
  if (!place || !zones.rows) return nothing
  const from = restaurant.row && pointOf(restaurant.row)
  if (!from) return html`<span class="text-warning">⚠ Configura primero la dirección del restaurante.</span>`
  // A zone that is turned off is left out of both the search and the farthest limit, so the trial
  // does not promise delivery there.
  const active = zones.rows.filter(({ activo }) => activo)
  // The distance goes into the search unrounded and is rounded only for the text. Near a limit the
  // two can seem to differ: 3.004 km is shown as 3.00 km but is compared as 3.004.
  const km = distanceKm(from, place)
  const zone = findZoneForDistance(km, active)
  if (zone)
    return html`<span class="font-medium text-success">
      ✓ Zona ${zone.nombre} · ${km.toFixed(2)} km · Coste ${formatPrice(zone.coste_envio)} · Mín.
      ${formatPrice(zone.pedido_minimo)} · ETA ${zone.tiempo_estimado_min} min
    </span>`
  // Limits of 3 and 5.5 km give "5.50". Without active zones Math.max() is -Infinity, which is why
  // the text below checks active.length before it uses this.
  const farthest = Math.max(...active.map(({ km_max }) => km_max)).toFixed(2)
  return html`<span class="font-medium text-error">
    ✗ Fuera de zona — ${km.toFixed(2)} km.
    ${active.length ? `La zona más lejana es ${farthest} km.` : 'No hay zonas configuradas.'}
  </span>`
}
