/** The customer: who calls, where the order goes, and when. */
import { html, nothing } from 'lit-html'
import { shortOfFree, shortOfMinimum } from '../../../domain/delivery.ts'
import { addressField } from '../../shared/addresses/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { text } from '../../shared/kit/index.ts'
import { filled } from '../../shared/paint.ts'
import type { Customer } from '../find-customers.ts'
import { mostrarNotificacion } from '../notice.ts'
import { ofOrder } from '../quick-add/turns.ts'
import { requiredOf } from './checks.ts'
import { _clearClubMember, _selectTakeawayClient, clearSearch, search, searchCustomers } from './customers.ts'
import { type Channel, delivery } from './delivery.ts'
import type { Entry } from './entry.ts'
import { figuresOf, hasAddress, isAsked, isTooFar, kmTo } from './figures.ts'
import { hourFields } from './hour.ts'

/**
 * What is shown follows from the entry: its channel, its type and whether a known customer is
 * chosen. The focus handler sits on the whole section because focusin bubbles, so one handler
 * hears of each field inside.
 */
export const customerColumn = (entry: Entry) => html`
  <section
    class="${ofOrder()} grid shrink-0 grid-cols-[minmax(0,1fr)] content-start gap-3 border-base-300 bg-base-100 p-3
      md:overflow-y-auto md:max-lg:col-start-2 md:max-lg:row-start-2 md:max-lg:max-h-[38dvh] md:max-lg:w-80 md:max-lg:border-b md:max-lg:border-l
      lg:w-66 lg:border-r xl:w-[min(20rem,24vw)] xl:p-4"
    aria-label="Cliente"
    @focusin=${leaveSearch}
  >
    ${channels(entry)}
    ${isAsked(entry, 'codigo') ? code(entry) : nothing}
    ${isAsked(entry, 'telefono') ? searched(entry, 'telefono') : nothing}
    ${isAsked(entry, 'nombre') ? searched(entry, 'nombre') : nothing}
    ${entry.client ? known(entry) : nothing}
    ${hasAddress(entry) ? address(entry) : nothing}
    ${hourFields(entry.form)}
    ${entry.type === 'Domicilio' ? text(entry.form, 'notas_reparto', { label: 'Notas para el repartidor' }) : nothing}
    ${isAsked(entry, 'email') ? searched(entry, 'email') : nothing}
  </section>`

// ---------------------------------------------------------------- channel

function channels(entry: Entry) {
  // A channel that has been switched off stays in the list for an order that already has it;
  // otherwise its choice could be neither seen nor taken back.
  const offered = delivery.channels.filter(({ id, activo }) => activo || id === entry.channel)
  if (!offered.length) return nothing
  return html`<div class="flex flex-wrap gap-2" role="group" aria-label="Canal">
    ${offered.map(channel => {
      const isChosen = channel.id === entry.channel
      return html`<button
        class="btn h-11 border-2 px-3"
        style="border-color:${channel.color};${isChosen ? filled(channel.color) : ''}"
        aria-pressed=${isChosen}
        @click=${() => _selectDeliveryChannel(entry, channel)}
      >${channel.nombre}${channel.comision_pct ? ` (${channel.comision_pct}%)` : ''}</button>`
    })}
  </div>`
}

/** A second tap takes it back. */
function _selectDeliveryChannel(entry: Entry, { id }: Channel) {
  // null stands for an order without a channel.
  entry.channel = entry.channel === id ? null : id
  // Which fields are required depends on the channel, so faults marked under the former one may no
  // longer hold.
  entry.form.wrong = {}
  redraw()
}

/**
 * The mark for a required field comes from requiredOf, the same list that faultOf goes through, so
 * the form and the check before sending agree.
 */
const code = (entry: Entry) =>
  text(entry.form, 'codigo', {
    label: 'Código / Referencia del pedido',
    required: requiredOf(entry).codigo,
    capitals: 'characters',
    atOnce: true,
  })

// ---------------------------------------------------------------- customer

const fields = {
  telefono: { label: 'Teléfono', type: 'tel', placeholder: 'Tres cifras bastan' },
  nombre: { label: 'Nombre del cliente', type: 'text', placeholder: '' },
  email: { label: 'Email (opcional)', type: 'email', placeholder: '' },
} as const

/** Known customers are offered under the field, over what stands below. */
const searched = (entry: Entry, name: keyof typeof fields) => html`
  <div
    class="relative"
    data-search=${name}
    @input=${({ target }: Event) => searchCustomers(name, (target as HTMLInputElement).value)}
  >
    ${text(entry.form, name, { ...fields[name], required: requiredOf(entry)[name], atOnce: name === 'telefono' })}
    ${search.field === name && search.found.length ? results(entry) : nothing}
  </div>`

/** Typing in another field closes the list of found customers. */
function leaveSearch({ target }: Event) {
  // The found customers are drawn inside the same data-search element as their field. Moving the
  // focus from the field to one of them therefore gives the same name and keeps the list open;
  // elsewhere the name is another one or undefined.
  const at = (target as Element).closest<HTMLElement>('[data-search]')?.dataset.search
  if (search.found.length && at !== search.field) clearSearch()
}

/**
 * Placed absolutely under its field, so the fields below do not jump while the cashier is typing.
 */
const results = (entry: Entry) => html`
  <ul class="absolute inset-x-0 top-full z-10 mt-1 grid gap-1 rounded-box border border-base-300 bg-base-100 p-1 shadow-lg" aria-label="Clientes conocidos">
    ${search.found.map(customer => html`<li>${result(entry, customer)}</li>`)}
  </ul>`

/**
 * The second line tells apart customers with the same name: telephone and address for a delivery,
 * telephone and email otherwise. Missing values are filtered out, so no lone dot is left between
 * them.
 */
const result = (entry: Entry, customer: Customer) => html`
  <button
    class="btn btn-ghost h-auto min-h-14 w-full flex-col items-start gap-0 py-1.5 text-left font-normal"
    @click=${() => _selectTakeawayClient(entry, customer)}
  >
    <b class="max-w-full truncate text-base">${customer.nombre || 'Sin nombre'}</b>
    <small class="max-w-full truncate opacity-75">
      ${[customer.telefono, entry.type === 'Domicilio' ? customer.direccion : customer.email].filter(Boolean).join(' · ')}
    </small>
  </button>`

/**
 * The cross is for a caller who turns out to be somebody else, and hands the entry to
 * _clearClubMember.
 */
const known = (entry: Entry) => html`
  <p class="flex items-center gap-2 rounded-field bg-success/10 pl-3 text-sm">
    ${icon('person_check', 'text-success')}
    <span class="min-w-0 flex-1 truncate">Cliente conocido: ${entry.client?.nombre}</span>
    ${iconButton('close', 'Es otra persona', () => _clearClubMember(entry), 'size-11')}
  </p>`

// ---------------------------------------------------------------- address

const address = (entry: Entry) => html`
  ${addressField(entry.form, 'calle', {
    label: 'Calle y número',
    required: requiredOf(entry).calle,
    place: entry.place,
    picked: place => {
      entry.place = place
      if (place && !delivery.point)
        mostrarNotificacion(
          '⚠️ Configura primero la dirección del restaurante (Admin → Llevar y Reparto → Zonas)',
          'warning',
        )
      redraw()
    },
  })}
  ${text(entry.form, 'piso', { label: 'Piso / Puerta' })}
  ${kmTo(entry) === null && delivery.zones.length ? zones(entry) : nothing} ${terms(entry)}`

/** By hand, as long as nobody knows how far it is. */
const zones = (entry: Entry) => html`
  <select
    class="select h-12 w-full text-base"
    aria-label="Zona de envío"
    @change=${({ target }: Event) => {
      entry.zone = (target as HTMLSelectElement).value || null
      redraw()
    }}
  >
    <option value="">Seleccionar zona de envío...</option>
    ${delivery.zones.map(
      ({
        id,
        nombre,
        km_min,
        km_max,
        coste_envio,
      }) => html`<option value=${id} .selected=${id === entry.zone}>
        ${nombre} (${km_min}-${km_max}km) — ${formatPrice(coste_envio)}
      </option>`,
    )}
  </select>`

/**
 * Goes from the strongest statement to the weakest: too far, a fee without a zone, no zone, and
 * last the terms of the zone. Each case returns, so the later ones can count on the earlier ones
 * not applying.
 */
function terms(entry: Entry) {
  // null as long as the distance is unknown, which is also when the zone can be chosen by hand.
  // The kilometres are then left out of the text.
  const km = kmTo(entry)
  if (isTooFar(entry))
    return html`<p class="rounded-field bg-error/15 p-3 text-sm" role="alert">
      <b>Fuera de zona — ${km?.toFixed(2)} km.</b> Sugerir "Para Llevar"
    </p>`
  const { zone, fee, isFree, products } = figuresOf(entry)
  // A fee can apply without any zone, and is then the only thing to tell.
  if (!zone && fee)
    return html`<p class="rounded-field bg-base-200 p-3 text-sm">${formatPrice(fee)} envío</p>`
  // Reached only when there is no fee either. The hint waits until a street has been typed, and is
  // left out where no zones are set up, since there would be none to choose.
  if (!zone)
    return delivery.zones.length && entry.form.values.calle
      ? html`<p class="rounded-field bg-warning/20 p-3 text-sm">Sin zona no se cobra el envío.</p>`
      : nothing
  const short = shortOfMinimum(zone, products)
  // Set to 0 once delivery is free, so that nobody is asked to add more for what they already
  // have.
  const more = isFree ? 0 : shortOfFree(zone, products)
  // What is missing for the minimum goes before the hint about free delivery. With a minimum of 15
  // and free delivery from 30, products of 12 show only the missing 3; at 20 the minimum is met
  // and the hint asks for 10 more.
  return html`<div class="rounded-field bg-base-200 p-3 text-sm" aria-live="polite">
    <p>
      <b>${zone.nombre}</b> · ${isFree ? html`<b>ENVÍO GRATIS 🎁</b>` : `${formatPrice(fee)} envío`}${
        km === null ? '' : ` · ${km.toFixed(2)} km`
      } · ~${zone.tiempo_estimado_min} min
    </p>
    ${
      short
        ? html`<p class="font-medium text-error">Faltan ${formatPrice(short)} para el mínimo de ${formatPrice(zone.pedido_minimo)}</p>`
        : more
          ? html`<p>Mínimo OK · Añade <b>${formatPrice(more)}</b> más para envío gratis 🎁</p>`
          : nothing
    }
  </div>`
}
