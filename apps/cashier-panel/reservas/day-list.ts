/** The bookings of the day by the hour, and those that came to nothing. */
import { html } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { byHour, guestsIn, serviceAt } from '../../../domain/booking-day.ts'
import { bookingCard } from './card.ts'
import { type Booking, shownDay } from './data.ts'
import { historyList } from './history.ts'
import { grid, isSearched, nothingHere, skeletons, unread } from './list-parts.ts'
import { page } from './state.ts'

/**
 * Draws the scrolling part of the page: the history on its own tab, otherwise the bookings of the
 * shown day. Those that pass isShown are grouped by byHour, and each group gets a heading with its
 * bookings and guests counted above the cards. Until there is something to group, dayList leaves
 * early with skeletons, a failure or a sentence.
 */
export const bookingsList = () => html`<section
  class="min-h-0 flex-1 overflow-y-auto px-4 pb-6"
  aria-label=${page.tab === 'historial' ? 'Historial' : 'Reservas del día'}
>${page.tab === 'historial' ? historyList() : dayList()}</section>`

/**
 * Waiting guests stay out of this list whatever the filters say. The service is worked out from
 * the hour, so a booking goes when its service is switched off.
 */
const isShown = (booking: Booking) =>
  booking.estado !== 'espera' &&
  (page.showsSeated || booking.estado !== 'sentada') &&
  page.services[serviceAt(booking.hora)] &&
  isSearched(booking)

function dayList() {
  if (page.start === 'loading') return skeletons
  if (page.start === 'none') return nothingHere('No hay ningún restaurante.')
  const day = shownDay()
  // Without a failure the day is still on its way, so the skeletons stay.
  if (!day.isRead) return day.failure ? unread(day.failure, day.refresh) : skeletons
  const shown = day.all().filter(isShown)
  if (!shown.length) return nothingHere('No se encontraron reservas con estos filtros.')
  return byHour(shown).map(
    ({ hours, bookings }) => html`<section class="pt-4">
      <h2 class="mb-2 flex items-baseline gap-3">
        <span class="money text-lg">${hours}</span>
        <span class="text-sm font-normal opacity-75">
          ${bookings.length} ${bookings.length === 1 ? 'reserva' : 'reservas'} · ${guestsIn(bookings)} pax
        </span>
      </h2>
      <ul class=${grid}>${repeat(
        bookings,
        ({ id }) => id,
        booking => html`<li class="min-w-0">${bookingCard(booking)}</li>`,
      )}</ul>
    </section>`,
  )
}
