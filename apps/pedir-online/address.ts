/** Where the order goes: asked before the menu, as it decides whether the restaurant delivers there, and for how much. */
import { html, nothing } from 'lit-html'
import { type Place, withHouse } from '../../domain/delivery.ts'
import { linkOf } from '../../domain/web-buttons.ts'
import { isSwitchedOn } from '../../domain/web-orders.ts'
import { addressField, areStreetsLost, areTrialStreets } from '../shared/addresses/index.ts'
import { formatPrice } from '../shared/currency.ts'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { check, submits } from '../shared/kit/form.ts'
import { saveCart, takeToPickUp } from './cart.ts'
import { houseNumber, lacksHouse } from './house-number.ts'
import { form, isDelivery, page, restaurant, whereTo } from './state.ts'

/** Restaurants that are not on the map ask for it at the checkout, with the postcode. */
export const needsAddress = () =>
  isDelivery() &&
  page.delivery.from !== null &&
  !(page.delivery.isConfirmed && whereTo().zona && !lacksHouse(page.delivery.picked))

/**
 * The form grows with the answer: the house number and a working button come once whereTo gives a
 * zone for the picked place. The submit handler asks for the zone again, so confirmAddress does
 * not run without one. The link to pick-up passes through takeToPickUp, which copies the cart
 * before the page is left.
 */
export const addressGate = () => html`
  <form
    class="mx-auto grid max-w-md gap-4 px-4 py-6"
    novalidate
    @submit=${submits(() => whereTo().zona && confirmAddress())}
  >
    <div class="text-center">
      <p class="text-5xl" aria-hidden="true">📍</p>
      <h2 class="mt-2 text-2xl font-bold">¿A dónde lo enviamos?</h2>
      <p class="mt-1 opacity-75">Necesitamos tu dirección para confirmar que llegamos y calcular el coste de envío.</p>
    </div>
    ${addressField(form, 'direccion', {
      label: 'Dirección de entrega',
      alone: true,
      atOnce: false,
      placeholder: 'Empieza a escribir tu calle…',
      hint: areTrialStreets() ? 'Aquí hay calles de prueba, como «Calle Ancha» o «Bajo de Guía».' : undefined,
      place: page.delivery.picked,
      picked: pickAddress,
      // said where the answer would stand
      lost: '',
    })}
    <div role="status">${answer()}</div>
    ${whereTo().zona ? houseNumber(form, page.delivery.picked) : nothing}
    <button class="btn btn-primary h-12 text-base" ?disabled=${!whereTo().zona}>Continuar</button>
    ${
      isSwitchedOn(restaurant(), 'llevar')
        ? html`<a class="btn btn-ghost h-11" href=${linkOf('llevar', '', page.localId)} @click=${takeToPickUp}
            >Pedir para llevar en su lugar</a
          >`
        : nothing
    }
  </form>`

/** Any other address is seen with its cost before the menu opens again. */
function pickAddress(place: Place | null) {
  // Taking back the confirmation makes needsAddress true again for a restaurant on the map, so the
  // guest sees the new cost before going on.
  Object.assign(page.delivery, { picked: place, isConfirmed: false })
  // The number belonged to the address before, and must not be joined to the new one. With null,
  // the text in the address field is left as it stands; chosenAddress empties it first when the
  // guest wants another.
  form.values.numero = ''
  if (place) form.values.direccion = place.formatted
  saveCart()
  redraw()
}

/**
 * Stops without a picked place, or when the place lacks its house number and the field for it
 * fails its check. A place that has its number skips that check, as the guest need not type
 * anything.
 */
function confirmAddress() {
  const { picked } = page.delivery
  if (!picked || (lacksHouse(picked) && !check(form, 'numero'))) return
  const formatted = withHouse(picked.formatted, form.values.numero)
  // The same text goes into the picked place and into the form, because saveCart stores both and
  // they should agree after a reload. The confirmation itself is not among what saveCart stores.
  Object.assign(page.delivery, { picked: { ...picked, formatted }, isConfirmed: true })
  form.values.direccion = formatted
  saveCart()
  redraw()
  // The gate may have been scrolled down to its button; the view that follows should begin at its
  // top.
  scrollTo(0, 0)
}

/**
 * Has three outcomes: nothing picked yet, a place out of reach, and a place within a zone with its
 * terms. It stands in a status region, so screen readers announce the change.
 */
function answer() {
  if (!page.delivery.picked)
    return areStreetsLost()
      ? html`<p class="text-error">No se pudo cargar el buscador de direcciones. Recarga la página.</p>`
      : nothing
  const { km, zona } = whereTo()
  // A distance that is missing or 0 becomes an empty string, and then the brackets or the dot
  // around it drop out too. A distance of 1.5 reads 1.50 km.
  const distance = km ? `${km.toFixed(2)} km` : ''
  // The hint about pick-up hangs on the same switch as the link in addressGate, so it does not
  // send the guest to a link that is not there.
  if (!zona)
    return html`<p class="rounded-field bg-error/10 p-3">
      <b class="font-semibold">✗ Lo sentimos, no llegamos a esa dirección${distance && ` (${distance})`}.</b>
      ${isSwitchedOn(restaurant(), 'llevar') ? html`<br>Prueba "Pedir para llevar" más abajo.` : nothing}
    </p>`
  return html`<p class="rounded-field bg-success/10 p-3">
    <b class="font-semibold wrap-anywhere">✓ Repartimos a tu zona ${zona.nombre}</b><br>
    ${distance && `${distance} · `}Envío ${formatPrice(zona.coste_envio)} · ETA ~${zona.tiempo_estimado_min} min · Mín ${formatPrice(zona.pedido_minimo)}
  </p>`
}

/** Over the menu. */
export function chosenAddress() {
  const { zona } = whereTo()
  // Without a zone there is no cost to show, so the strip is left out, as it is before an address
  // has been picked.
  if (!zona) return nothing
  return html`<section class="flex items-center gap-2 border-t border-base-300 bg-base-100 py-1 pr-2 pl-4 text-sm">
    ${icon('location_on', 'text-xl text-primary')}
    <p class="min-w-0 grow leading-tight">
      <span class="block truncate">${page.delivery.picked?.formatted}</span>
      <span class="block truncate opacity-75">${zona.nombre} · ${formatPrice(zona.coste_envio)}</span>
    </p>
    <button
      class="btn btn-ghost h-11 px-3 text-primary"
      @click=${() => {
        form.values.direccion = ''
        pickAddress(null)
      }}
    >Cambiar</button>
  </section>`
}
