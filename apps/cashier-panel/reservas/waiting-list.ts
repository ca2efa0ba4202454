/** Guests without a booking who wait for a table. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { serviceTime } from '../../shared/clock.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { amount, newForm, openForm, saveRow, text } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { cancelWaitlist, checkInWaitlist, notifyWhatsApp } from './actions.ts'
import { type Booking, bookingsOn, shownDay } from './data.ts'
import { now, page } from './state.ts'

/**
 * Those of the day shown, which need not be today, and none while no day is set. Filtered afresh
 * at each call, so the counts and the list agree within a drawing.
 */
export const waiting = () => (page.day ? shownDay().all() : []).filter(({ estado }) => estado === 'espera')

export function toggleWaitlist() {
  page.showsWaiting = !page.showsWaiting
  // The list needs the panel at full width. While showsWaiting is on, the side panel also ignores
  // the mouse coming and going, so it would stay narrow if it were not unfolded here.
  if (page.showsWaiting) page.isFolded = false
  redraw()
}

/**
 * Opens the form, stores the guest as a booking in the state 'espera', then brings the list up to
 * date.
 */
async function addToWaitlist() {
  const form = newForm('waiting', { nombre_cliente: '', telefono_cliente: '', pax: 2 })
  const stored = await openForm(form, {
    title: 'Entrar en Espera',
    size: 'small',
    quick: true,
    button: 'Añadir a la cola',
    fields: () => html`
      ${text(form, 'nombre_cliente', { label: 'Nombre / Apellido', capitals: 'words', required: 'Falta el nombre', atOnce: true })}
      ${text(form, 'telefono_cliente', { label: 'Teléfono', type: 'tel', required: 'Falta el teléfono' })}
      ${amount(form, 'pax', { label: 'Pax' })}`,
    // The row is put together on saving, so the guest's time is the moment of saving and not the
    // one when the form was opened.
    save: () => {
      const { date, time } = now()
      // The seconds are added because now() is used for hour and minute: '21:05' and 7 seconds
      // give '21:05:07'. Both go by serviceTime(), so that a device clock read directly does not
      // mix in.
      const seconds = String(new Date(serviceTime()).getSeconds()).padStart(2, '0')
      // The id belongs to the form, so saving the same form again carries the same id. The values
      // typed are spread last and bring name, phone and party size.
      return saveRow('reservas', undefined, {
        id: form.id,
        local_id: restaurant.id,
        estado: 'espera',
        fecha: date,
        hora: `${time}:${seconds}`,
        ...form.values,
      })
    },
  })
  // Nothing was stored, so neither the panel nor the bookings are touched.
  if (!stored) return
  page.showsWaiting = true
  // The list shows the guests of page.day. With another day open, the new guest would not appear
  // in it, and this message says where they went.
  if (page.day !== now().date) showToast('Está en la lista de espera de hoy')
  // Refreshes today and not the day shown, because the row was written with today's date.
  await bookingsOn(now().date).refresh()
}

/**
 * Rows are keyed by id, so when someone leaves the queue the remaining elements stay with their
 * own guests.
 */
export const waitingList = () => html`
  <section class="grid gap-3" aria-label="Lista de espera">
    <header class="flex items-center gap-2">
      <div class="min-w-0 flex-1">
        <h2 class="text-lg leading-tight font-bold">Gestión de Espera</h2>
        <p class="text-sm opacity-75">Atención inmediata</p>
      </div>
      <span class="badge badge-accent money">${waiting().length}</span>
    </header>
    ${
      waiting().length
        ? html`<ul class="grid gap-2">${repeat(waiting(), ({ id }) => id, entry)}</ul>`
        : html`<p class="rounded-box bg-base-200 p-4 text-center text-sm">No hay nadie esperando hoy</p>`
    }
    <button class="btn btn-lg text-base" @click=${addToWaitlist}>${icon('person_add')} Añadir a Espera</button>
  </section>`

/**
 * The WhatsApp button is there only with a phone number, and a missing name is passed on as empty
 * text. The other two buttons need just the id.
 */
const entry = ({ id, nombre_cliente, telefono_cliente, pax, hora }: Booking) => html`
  <li class="rounded-box border border-base-300 bg-base-200 p-3">
    <b class="block leading-tight wrap-anywhere">${nombre_cliente}</b>
    <span class="text-sm">${pax} Personas • ${hora.slice(0, 5)}</span>
    <span class="block text-sm opacity-75">${telefono_cliente}</span>
    <div class="mt-1 flex justify-between">
      ${
        telefono_cliente
          ? iconButton(
              'chat',
              'Avisar WhatsApp',
              () => notifyWhatsApp(telefono_cliente, nombre_cliente ?? ''),
              'size-12 text-success',
            )
          : nothing
      }
      ${iconButton('event_seat', 'Sentar cliente', () => checkInWaitlist(id), 'size-12')}
      ${iconButton('delete', 'Quitar de la espera', () => cancelWaitlist(id), 'size-12')}
    </div>
  </li>`
