/** The guest's part of the form: the fields, known guests under them, and what they booked before. */
import { html, nothing } from 'lit-html'
import { tablesOf } from '../../../../domain/bookings.ts'
import { redraw } from '../../../shared/draw.ts'
import { isEmail } from '../../../shared/is-email.ts'
import type { Text } from '../../../shared/kit/fields.ts'
import { longText, text } from '../../../shared/kit/index.ts'
import type { Booking } from '../data.ts'
import { placesOf } from '../places.ts'
import { lookOf } from '../states.ts'
import type { Entry } from './entry.ts'
import { chooseGuest, isVip, type Searched, search, searchGuests } from './known-guests.ts'

/**
 * Draws what the form knows of the guest: name and phone with the customers found for them, the
 * marks, the seldom needed fields, the notes and the earlier bookings. Typing goes to
 * searchGuests, which fills the shared search, and searched draws its list from there. A tap on a
 * customer goes to chooseGuest, which fills the form and starts reading the past. That lands in
 * entry.past, from which both marks and past are drawn.
 */
const fields: Record<Searched, Text> = {
  nombre_cliente: {
    label: 'Nombre',
    placeholder: 'Nombre cliente...',
    required: 'Falta el nombre',
    capitals: 'words',
  },
  telefono_cliente: {
    label: 'Teléfono Móvil',
    placeholder: 'Teléfono...',
    required: 'Falta el teléfono móvil',
    type: 'tel',
  },
}

export const guestFields = (entry: Entry) => html`
  <div class="grid gap-3 sm:grid-cols-2">
    ${searched(entry, 'nombre_cliente')} ${searched(entry, 'telefono_cliente')}
  </div>
  ${marks(entry)}`

/**
 * A guest without a customer can have missed bookings too, since the past is also read by phone
 * alone. They are counted over everything that was read, up to 50 bookings, while the list shows
 * 15 at most, so the number can be higher than what is seen below.
 */
function marks({ guest, past: { missed } }: Entry) {
  if (!guest?.isVip && !missed) return nothing
  const mark = (words: string, look: string) =>
    html`<span class="badge badge-soft font-semibold ${look}">${words}</span>`
  return html`<p class="-mt-1 flex gap-2">
    ${guest?.isVip ? mark('⭐ VIP CLIENT', 'badge-secondary') : nothing}
    ${missed ? mark(`${missed} NO-SHOWS`, 'badge-error') : nothing}
  </p>`
}

/**
 * leaveSearch looks for data-search around whatever was touched and keeps the list if it names the
 * field that was searched. The list therefore has to stay inside this element: outside it, the
 * pointerdown on a suggestion would clear the list before the click arrives. The input event
 * bubbles up from the field, so one listener here is enough.
 */
const searched = (entry: Entry, name: Searched) => html`
  <div
    class="relative"
    data-search=${name}
    @input=${({ target }: Event) => searchGuests(name, (target as HTMLInputElement).value)}
  >
    ${text(entry.form, name, { ...fields[name], atOnce: name === 'nombre_cliente' && !entry.booking })}
    ${
      search.field === name && search.found.length
        ? html`<ul
            class="absolute top-full z-10 mt-1 grid w-full grid-cols-1 gap-1 rounded-box border border-base-content/30 bg-base-100 p-1 shadow-2xl sm:w-[calc(200%+0.75rem)] ${name === 'telefono_cliente' ? 'right-0' : 'left-0'}"
            aria-label="Clientes conocidos"
          >${search.found.map(customer => html`<li>${suggestion(entry, customer)}</li>`)}</ul>`
        : nothing
    }
  </div>`

/**
 * Choosing replaces name and phone even where the customer has none; what is missing there is said
 * in words here, so that the button is never blank.
 */
const suggestion = (entry: Entry, customer: (typeof search.found)[number]) => html`
  <button
    class="btn btn-ghost h-auto min-h-14 w-full flex-nowrap justify-between gap-3 py-1.5 text-left font-normal"
    type="button"
    @click=${() => chooseGuest(entry, customer)}
  >
    <span class="min-w-0">
      <b class="block truncate text-base">${customer.nombre || 'Sin nombre'}</b>
      <small class="block truncate opacity-75">${[customer.telefono, customer.email].filter(Boolean).join(' · ') || 'Sin datos'}</small>
    </span>
    ${isVip(customer) ? html`<span class="badge badge-secondary badge-soft">VIP</span>` : nothing}
  </button>`

// ---------------------------------------------------------------- what is seldom needed

export const moreFields = (entry: Entry) => html`
  <button
    class="btn btn-ghost -my-2 justify-self-start px-2"
    type="button"
    aria-expanded=${entry.showsMore}
    @click=${() => {
      entry.showsMore = !entry.showsMore
      redraw()
    }}
  >${entry.showsMore ? '- Ocultar Email y Dirección' : '+ Añadir Email y Dirección'}</button>
  ${
    entry.showsMore
      ? html`<div class="grid gap-3 sm:grid-cols-2">
          ${text(entry.form, 'email_cliente', {
            label: 'Email',
            type: 'email',
            capitals: 'none',
            check: typed => (isEmail(typed) ? undefined : 'Este email no es correcto'),
          })}
          ${text(entry.form, 'direccion', { label: 'Dirección', placeholder: 'Calle, Número, Piso...' })}
        </div>`
      : nothing
  }`

export const notes = ({ form }: Entry) =>
  longText(form, 'notas', { label: 'Notas Internas', placeholder: 'Alergias, preferencias...' })

// ---------------------------------------------------------------- what was before

export function past({ past: { state, rows } }: Entry) {
  // Nobody has been looked up yet, as in a new booking before a known guest is chosen. That
  // differs from a past that was read and is empty, which is said to be a first visit.
  if (state === 'none') return nothing
  return html`<section class="grid gap-2" aria-live="polite">
    <h3 class="font-semibold">Historial del Cliente</h3>
    ${
      state === 'loading'
        ? 'Cargando historial...'
        : state === 'failed'
          ? 'Error al cargar historial'
          : rows.length
            ? html`<ul class="grid gap-1 text-sm">${rows.map(pastBooking)}</ul>`
            : 'Primeriza/o (Sin historial previo)'
    }
  </section>`
}

/**
 * In UTC because pastBooking reads the day as midnight UTC. In the zone of a device west of it,
 * the 1st would come out as the last day of the month before.
 */
const shortDay = new Intl.DateTimeFormat('es-ES', { day: '2-digit', month: 'short', timeZone: 'UTC' })

/**
 * The places keep their span even without tables: it takes up the free width and so holds the
 * state at the right edge.
 */
function pastBooking(booking: Booking) {
  const [words, look] = lookOf(booking.estado)
  return html`<li class="flex items-center gap-3 rounded-field bg-base-200 px-3 py-2">
    <span class="money">${shortDay.format(new Date(`${booking.fecha}T00:00Z`))} · ${booking.hora.slice(0, 5)}</span>
    <span>${booking.pax} pax</span>
    <span class="min-w-0 flex-1 truncate">${tablesOf(booking).length ? placesOf(booking) : nothing}</span>
    <span class="badge badge-soft badge-sm ${look}">${words}</span>
  </li>`
}
