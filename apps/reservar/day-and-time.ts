/** Second step: a calendar, and the times of the chosen day. */
import { html, nothing } from 'lit-html'
import { closureOn, guestBlocksOn, guestSlotsOn, isWithinReach } from '../../domain/bookings.ts'
import { dayInWords, daysOfMonth, monthInWords, monthsAfter } from '../../domain/calendar.ts'
import { redraw } from '../shared/draw.ts'
import { now, page, type Restaurant } from './state.ts'
import { refusalOn, stepView } from './step.ts'
import { goStep } from './steps.ts'

/**
 * The refusal is shown here too because send.ts brings the guest back to this step when the time
 * is gone. The times appear once a day is chosen, and the way on opens once a time is.
 */
export const dayAndTime = (restaurant: Restaurant) =>
  stepView(2, {
    title: 'Fecha y hora',
    subtitle: 'Selecciona cuando quieres venir',
    content: html`
      ${refusalOn(2)}
      ${calendar(restaurant)} ${page.selectedDate ? times(restaurant, page.selectedDate) : nothing}`,
    next: 'Siguiente →',
    isReady: page.selectedTime !== null,
    go: () => goStep(3),
  })

function calendar(restaurant: Restaurant) {
  // before stands for the cells ahead of the first day; an empty span for each puts day 1 under
  // its weekday in a week that starts on Monday.
  const { before, days } = daysOfMonth(page.month)
  // The arrows have no limit of their own: any month can be shown, and days out of reach are
  // disabled one by one in dayButton().
  const arrow = (delta: number, sign: string, label: string) =>
    html`<button type="button" class="btn btn-ghost size-11 text-xl" aria-label=${label} @click=${() => changeMonth(delta)}>${sign}</button>`
  return html`<section aria-label="Día">
    <div class="flex items-center justify-between" data-every-tap>
      ${arrow(-1, '←', 'Mes anterior')}
      <h3 class="font-semibold" aria-live="polite">${monthInWords(page.month)}</h3>
      ${arrow(1, '→', 'Mes siguiente')}
    </div>
    <div class="grid grid-cols-7 text-center">
      ${['L', 'M', 'X', 'J', 'V', 'S', 'D'].map(day => html`<span class="py-1 text-sm opacity-75" aria-hidden="true">${day}</span>`)}
      ${before.map(() => html`<span></span>`)}
      ${days.map(day => dayButton(restaurant, day))}
    </div>
  </section>`
}

/**
 * fecha has the form 2027-01-05. slice(8) takes "05" and Number makes it 5, so the button shows no
 * leading zero.
 */
function dayButton(restaurant: Restaurant, fecha: string) {
  const today = now().date
  // Closures are looked up just for days within reach. A day out of reach is disabled without a
  // line through it, while a closed day also gets the line and its reason as title and in the
  // label.
  const closure = isWithinReach(fecha, today) ? closureOn(restaurant, fecha) : undefined
  const isChosen = fecha === page.selectedDate
  // The chosen day comes first: if it is also today, it gets the filled look and not the ring.
  const look = isChosen
    ? 'bg-primary text-primary-content font-semibold'
    : fecha === today
      ? 'font-semibold ring-1 ring-inset ring-current'
      : 'enabled:hover:bg-base-200'
  return html`<button
    type="button"
    class="mx-auto grid h-11 w-full max-w-11 cursor-pointer place-content-center rounded-full disabled:cursor-default disabled:opacity-35 ${look} ${closure ? 'line-through' : ''}"
    ?disabled=${!isWithinReach(fecha, today) || Boolean(closure)}
    title=${closure ?? nothing}
    aria-label="${dayInWords(fecha)}${closure ? `: ${closure}` : ''}"
    aria-pressed=${isChosen}
    @click=${() => selectDate(fecha)}
  >${Number(fecha.slice(8))}</button>`
}

/**
 * Of several blocks on that day, the first one that has a motivo gives the reason; blocks without
 * one add no text. An empty list of times is told in words.
 */
function times(restaurant: Restaurant, fecha: string) {
  const reason = guestBlocksOn(restaurant, fecha).find(({ motivo }) => motivo)?.motivo
  // now() is passed in so that the times are judged by the restaurant's clock and not by the
  // guest's device.
  const offered = guestSlotsOn(restaurant, fecha, now())
  return html`<section id="times" class="grid scroll-mb-20 gap-2" aria-labelledby="hour">
    <h3 id="hour" class="font-semibold">Hora</h3>
    ${reason ? html`<p class="text-sm wrap-anywhere">⚠️ Algunas franjas no están disponibles: ${reason}</p>` : nothing}
    ${
      offered.length
        ? html`<div class="grid grid-cols-4 gap-2">
            ${offered.map(
              time => html`<button
                type="button"
                class="btn h-11 px-0 text-base font-medium ${time === page.selectedTime ? 'btn-primary' : ''}"
                aria-pressed=${time === page.selectedTime}
                @click=${() => selectTime(time)}
              >${time}</button>`,
            )}
          </div>`
        : html`<p class="py-2 opacity-75">Sin horarios disponibles</p>`
    }
  </section>`
}

/**
 * The chosen day is kept: its times stay below the calendar even while another month is shown.
 */
export function changeMonth(delta: number) {
  page.month = monthsAfter(page.month, delta)
  redraw()
}

/**
 * The time is dropped because it was picked from another day's list. That closes the button and
 * brings furthestStep() back to 2 until a new time is chosen.
 */
function selectDate(fecha: string) {
  page.selectedDate = fecha
  page.selectedTime = null
  // The times section may not exist before this draw, hence the wait for the next frame before
  // scrolling to it.
  redraw()
  // on a phone the times lie below the calendar
  requestAnimationFrame(() =>
    document.getElementById('times')?.scrollIntoView({ block: 'nearest', behavior: 'smooth' }),
  )
}

export function selectTime(time: string) {
  page.selectedTime = time
  // The refusal was about an attempt with the earlier choice.
  page.refusal = ''
  // The count belonged to the earlier time. Left in place, it would be shown as if it were for the
  // new one, since checkAvailability() puts 'asking' only where there is null.
  page.tables = null
  redraw()
}
