/** Last step: everything once more, then the booking goes out; and what the guest reads after it. */
import { html, nothing } from 'lit-html'
import { partyOf } from '../../domain/bookings.ts'
import { dayInWords } from '../../domain/calendar.ts'
import { detail } from './card.ts'
import { submitReserva } from './send.ts'
import { page } from './state.ts'
import { refusalOn, stepView } from './step.ts'

/**
 * The rows are built just on step 4, from whatever page.guest holds at that draw. While the
 * booking is being sent isReady is false, which disables the button and also stops a submit by the
 * Enter key, as stepView() checks it before calling go.
 */
export const summary = () =>
  stepView(4, {
    title: 'Confirmar reserva',
    subtitle: 'Revisa los datos antes de confirmar',
    content: html`
      <dl>${page.currentStep === 4 ? rows().map(([label, value]) => (value ? detail(label, value) : nothing)) : nothing}</dl>
      ${refusalOn(4)}`,
    next: page.isSending ? 'Enviando...' : '✓ Confirmar Reserva',
    isReady: !page.isSending,
    go: submitReserva,
  })

/**
 * Pairs of label and value in the order of reading. An empty value is the sign for summary() to
 * leave the row out, so optional fields need no check here.
 */
function rows(): [string, string][] {
  const { name, phone, email, pax, zone, allergies, notes } = page.guest
  // The empty string stands in for a missing day and passes through the && below, so no date is
  // put into words. For 2027-01-05 the year 2027 is added after the words.
  const fecha = page.selectedDate ?? ''
  return [
    ['Nombre', name],
    ['Teléfono', phone],
    ['Email', email],
    ['Fecha', fecha && `${dayInWords(fecha)} de ${fecha.slice(0, 4)}`],
    ['Hora', page.selectedTime ?? ''],
    ['Comensales', partyOf(pax)],
    ['Zona', zone],
    ['Alergias', allergies],
    ['Notas', notes],
  ]
}

/**
 * Takes day, time, party and name from page and not from the backend's answer, so these must not
 * be cleared once the booking is stored.
 */
export const result = () => html`
  <section class="grid gap-4 p-4 text-center sm:p-6" role="status">
    <p class="text-5xl" aria-hidden="true">📋</p>
    <h2 class="text-xl font-semibold">Reserva pendiente de confirmacion</h2>
    <p>Hemos recibido tu solicitud de reserva.</p>
    <div class="rounded-box border border-warning bg-warning/10 p-4 text-left text-sm">
      <h3 class="mb-1 font-semibold">⚠️ Importante</h3>
      <p>
        Tu reserva <b>no está confirmada</b> hasta que el restaurante la valide. Recibirás la confirmación por
        <b>email</b> en cuanto lo hagan. Si no hay disponibilidad, nos pondremos en contacto contigo para ofrecerte
        alternativas.
      </p>
    </div>
    <dl class="text-left">
      ${detail('📅 Fecha', page.selectedDate && dayInWords(page.selectedDate))} ${detail('🕐 Hora', page.selectedTime)}
      ${detail('👥 Comensales', partyOf(page.guest.pax))} ${detail('👤 A nombre de', page.guest.name.trim())}
    </dl>
  </section>`
