/** A month to choose the day from. Days with bookings have a dot, and a bigger one while some wait for an answer. */
import { html, nothing } from 'lit-html'
import { dayInWords, daysOfMonth, monthInWords } from '../../../domain/calendar.ts'
import { iconButton } from '../../shared/icon.ts'
import { showDay, turnMonth } from './data.ts'
import { now, page } from './state.ts'

/** `chosen` hears of a day that has been chosen. */
export const calendar = (chosen: () => void = () => {}) => html`
  <section aria-label="Calendario">
    <header class="flex items-center" data-every-tap>
      <h2 class="flex-1 pl-2 text-lg font-bold" aria-live="polite">${page.month ? monthInWords(page.month) : 'Cargando...'}</h2>
      ${iconButton('chevron_left', 'Mes anterior', () => turnMonth(-1))}
      ${iconButton('chevron_right', 'Mes siguiente', () => turnMonth(1))}
    </header>
    <div class="grid grid-cols-7 text-center text-sm">
      ${['Lu', 'Ma', 'Mi', 'Ju', 'Vi', 'Sa', 'Do'].map(day => html`<span class="py-1 text-xs opacity-70">${day}</span>`)}
      ${page.month ? days(chosen) : nothing}
    </div>
  </section>`

/** Guests wait there for an answer. */
const waitingMark = html`<span class="absolute top-0.5 right-0.5 size-3 rounded-full bg-warning ring-2 ring-base-100"></span>`

/**
 * Needs page.month to be set, which calendar checks before calling. The dimmed entries of `before`
 * cannot be pressed; they fill the first cells of the seven-column grid, so that the first button
 * lands under its weekday. A press runs showDay before `chosen`, so the callback finds page.day
 * already changed.
 */
function days(chosen: () => void) {
  // The days are date strings that end in two digits: "2025-03-07" is cut to "07", and Number
  // makes it 7.
  const { before, days } = daysOfMonth(page.month)
  // Taken from the page's own now(), like the dates in data.ts, and read once for all the cells.
  const today = now().date
  return [
    before.map(
      day =>
        html`<span class="grid h-11 place-content-center text-xs opacity-60">${Number(day.slice(-2))}</span>`,
    ),
    days.map(day => {
      // Compares text, so page.day must be written exactly as daysOfMonth writes its days.
      const isShown = day === page.day
      // Goes before busyDays below, so a day has one mark at most. readBusyDays puts only pending
      // bookings from today on into waitingDays; a past day with a pending one gets the small dot.
      const isWaiting = page.waitingDays.has(day)
      // The shown day is filled with the primary colour. Today's primary text is therefore used
      // only while another day is shown, or it would vanish into that background.
      const look = isShown ? 'bg-primary font-bold text-primary-content' : 'hover:bg-base-300'
      return html`<button
        class="relative h-11 rounded-field ${look} ${day === today && !isShown ? 'font-bold text-primary' : ''}"
        aria-label="${dayInWords(day)}${isWaiting ? ', con reservas por confirmar' : ''}"
        aria-current=${isShown ? 'date' : nothing}
        @click=${() => {
          showDay(day)
          chosen()
        }}
      >
        ${Number(day.slice(-2))}
        ${isWaiting ? waitingMark : page.busyDays.has(day) ? html`<span class="absolute inset-x-0 bottom-1 mx-auto size-1.5 rounded-full bg-current opacity-60"></span>` : nothing}
      </button>`
    }),
  ]
}
