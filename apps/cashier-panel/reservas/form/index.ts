/** The form in which the cashier writes a booking down, or changes one. */
import { html, nothing } from 'lit-html'
import { changedBooking, type Written } from '../../../../domain/booking-changes.ts'
import { seatsAt } from '../../../../domain/booking-day.ts'
import { isOff } from '../../../../domain/bookings.ts'
import { dayInWords } from '../../../../domain/calendar.ts'
import { restaurant } from '../../../shared/dining-room/restaurant.ts'
import { agreesTo, openForm, saveRow } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { type Booking, bookingsOn, takeBooking } from '../data.ts'
import { mailConfirmation } from '../mail.ts'
import { page } from '../state.ts'
import { type Entry, openEntry } from './entry.ts'
import { chosenTables, floorMap, tablesLeft } from './floor-map.ts'
import { guestFields, moreFields, notes, past } from './guest.ts'
import { clearSearch, keepGuest, leaveSearch, readPast } from './known-guests.ts'
import { whenFields } from './when.ts'

/**
 * Opens the form for a new or an existing booking and sees it through to the toast and the mail.
 * The form draws itself through fields and stores through save, which asks about missing seats,
 * then keeps the guest and only then writes the booking, since that carries the customer's id.
 * page.formDay, set along with the date, is emptied once the form has closed, stored or not. Only
 * a new booking with an email is confirmed by mail, after its toast, so that the cashier does not
 * wait for it.
 */
export async function openReservaForm(booking?: Booking) {
  const entry = openEntry(booking)
  clearSearch()
  if (booking) readPast(entry)
  const stored = await openForm(entry.form, {
    title: booking ? 'Editar Reserva' : 'Nueva Reserva',
    size: 'screen',
    button: booking ? 'Guardar Cambios' : 'Confirmar Reserva',
    fields: () => fields(entry),
    save: () => save(entry),
  })
  page.formDay = ''
  if (!stored) return
  const { fecha, hora } = entry.form.values
  if (booking && isOffNow(booking)) showToast('Reserva actualizada, pero sigue cancelada', 'warning')
  else
    showToast(
      `${booking ? 'Reserva actualizada' : 'Reserva confirmada con éxito'}: ${dayInWords(fecha)}, a las ${hora}`,
    )
  if (booking || !entry.form.values.email_cliente.trim()) return
  const email = await mailConfirmation(entry.form.id, 'GuardarReserva')
  if (email) showToast(`📧 Email de confirmación enviado a ${email}`)
}

/**
 * Both events bubble up to the grid, so one pair of listeners notices when the cashier moves from
 * the searched field to any other part, the map included.
 */
const fields = (entry: Entry) => html`
  ${entry.booking ? news(entry.booking) : nothing}
  <div class="grid gap-6 lg:grid-cols-[minmax(0,27rem)_minmax(0,1fr)]" @focusin=${leaveSearch} @pointerdown=${leaveSearch}>
    <div class="grid min-w-0 content-start gap-3">
      ${guestFields(entry)} ${whenFields(entry)} ${notes(entry)} ${moreFields(entry)} ${past(entry)}
    </div>
    ${floorMap(entry)}
  </div>`

/** The guest may cancel while the cashier writes. */
function isOffNow({ id, fecha }: Booking) {
  // Looks on the day for which the booking was opened, not on the one now chosen in the form. One
  // that is not found there does not count as cancelled.
  const now = bookingsOn(fecha).get(id)
  return Boolean(now && isOff(now))
}

const news = (booking: Booking) =>
  isOffNow(booking)
    ? html`<p class="rounded-field bg-warning/20 px-4 py-3" role="alert">Esta reserva se ha cancelado mientras tanto.</p>`
    : nothing

// ---------------------------------------------------------------- storing it

async function save(entry: Entry) {
  const { form, booking } = entry
  const seats = seatsAt(chosenTables(entry))
  const pax = Number(form.values.pax)
  const question = `¡ATENCIÓN! Vas a sentar a ${pax} personas en una capacidad total de ${seats}. ¿Estás seguro de continuar?`
  // Without seats there is nothing to exceed, so a booking with no table passes unasked. With 4
  // seats, 5 guests raise the question and 4 do not. A no leaves before anything has been written.
  if (seats && pax > seats && !(await agreesTo(question, '⚠️', 'Continuar'))) return null

  const guest = await keepGuest(entry)
  // Only a new customer who could not be stored ends up here; a known one who could not be updated
  // is logged, and the booking goes on.
  if (guest.error) return guest
  const mine = writtenIn({ ...form.values, mesas_ids: tablesLeft(form.values.mesas_ids) }, guest.id)
  if (booking) return update(booking, writtenIn(form.first, booking.cliente_id), mine)
  const answer = await saveRow('reservas', undefined, {
    id: form.id,
    local_id: restaurant.id,
    estado: 'confirmada',
    ...mine,
    mesa_id: mine.mesas_ids[0] ?? null,
  })
  if (!answer.error) await bookingsOn(mine.fecha).refresh()
  return answer
}

/**
 * In a change, the first and the present values both pass through here, so a stray space or an
 * empty note makes no difference between them.
 */
function writtenIn(values: Entry['form']['values'], cliente_id: string | null): Written {
  const { nombre_cliente, telefono_cliente, email_cliente, fecha, hora, pax, notas, mesas_ids } = values
  return {
    cliente_id,
    fecha,
    hora,
    mesas_ids,
    pax: Number(pax),
    nombre_cliente: nombre_cliente.trim(),
    telefono_cliente: telefono_cliente.trim(),
    email_cliente: email_cliente.trim() || null,
    notas: notas.trim() || null,
  }
}

/**
 * The row belongs to the day on which it was opened, even if the form moves it to another. It is
 * read again after the change has been awaited, since before that it would still be the old one.
 */
async function update({ id, fecha }: Booking, before: Written, mine: Written) {
  const day = bookingsOn(fecha)
  const answer = await day.change(id, stored => changedBooking(before, mine, stored))
  const now = day.get(id)
  if (now) takeBooking(now)
  return answer
}
