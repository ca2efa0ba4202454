/** When they come, and how many: the next days at hand, and the times of the chosen one. */
import { html, nothing } from 'lit-html'
import type { Service } from '../../../../domain/booking-day.ts'
import { isClosedWeekday } from '../../../../domain/bookings.ts'
import { daysAfter } from '../../../../domain/calendar.ts'
import { redraw } from '../../../shared/draw.ts'
import { icon } from '../../../shared/icon.ts'
import { note, tie } from '../../../shared/kit/fields.ts'
import { change, text } from '../../../shared/kit/index.ts'
import { now, page } from '../state.ts'
import { type Entry, setDate, slotsOf } from './entry.ts'

/**
 * Draws how many come, on which day and at what time. Choosing a day goes through setDate, which
 * also settles the service and the hour anew, while an hour goes straight into the form. The slots
 * are asked of slotsOf at each drawing, so they follow the day in the form. entry.service only
 * decides which half of them is shown; what gets stored is the hour. The number of guests runs
 * from 1 to 9999, so 0 and 012 are refused.
 */
export const whenFields = (entry: Entry) => html`
  <div class="grid grid-cols-[5rem_1fr] gap-3">
    ${text(entry.form, 'pax', {
      label: 'Pax',
      placeholder: '0',
      keyboard: 'numeric',
      required: 'Falta',
      check: typed => (/^[1-9]\d{0,3}$/.test(typed.trim()) ? undefined : 'Número'),
    })}
    ${dateChoice(entry)}
  </div>
  ${timeChoice(entry)}`

const chosen = 'btn-primary'

// ---------------------------------------------------------------- the day

const weekday = new Intl.DateTimeFormat('es-ES', { weekday: 'short', timeZone: 'UTC' })
const shortDay = new Intl.DateTimeFormat('es-ES', { day: 'numeric', month: 'short', timeZone: 'UTC' })

/** "lun, 4 ene"; a phone has room for "4 ene". */
function farDay(fecha: string) {
  // Midnight in UTC, read with formats that are in UTC as well, gives the same day whatever the
  // zone of the device. Changing only one of the two could shift it by a day.
  const day = new Date(`${fecha}T00:00Z`)
  return html`<span><span class="max-sm:hidden">${weekday.format(day)},</span> ${shortDay.format(day)}</span>`
}

function dateChoice(entry: Entry) {
  const { fecha } = entry.form.values
  const today = now().date
  // The place in the list is the number of days from today: 0 for Hoy, 1 for Mañana, 2 for Pasado.
  // Another word in between would move those after it.
  const quick = ['Hoy', 'Mañana', 'Pasado'].map((words, days) => ({ words, day: daysAfter(today, days) }))
  // Days gone by count as far too, so an old booking shows its date on the calendar button and
  // none of the three is marked.
  const isFar = quick.every(({ day }) => day !== fecha)
  return html`<section class="grid min-w-0 content-start gap-1.5" aria-label="Fecha">
    <span class="text-sm font-medium" aria-hidden="true">Fecha</span>
    <div class="flex gap-1.5">
      ${quick.map(({ words, day }) => {
        const isClosed = isClosedWeekday(page.hours, day)
        return html`<button
          class="btn min-w-0 flex-1 px-1 ${day === fecha ? chosen : ''} ${isClosed ? 'line-through' : ''}"
          type="button"
          aria-pressed=${day === fecha}
          ?disabled=${isClosed}
          @click=${() => setDate(entry, day)}
        >${words}</button>`
      })}
      <label class="btn relative shrink-0 px-2 whitespace-nowrap max-lg:min-w-11 has-focus-visible:outline-2 ${isFar ? chosen : ''}">
        ${icon('calendar_month', isFar ? 'max-sm:hidden' : '')} ${isFar ? farDay(fecha) : nothing}
        <input
          class="absolute inset-0 size-full cursor-pointer opacity-0"
          type="date"
          aria-label="Otra fecha"
          .value=${fecha}
          @click=${({ target }: Event) => (target as HTMLInputElement).showPicker?.()}
          @change=${({ target }: Event) => setDate(entry, (target as HTMLInputElement).value)}
        />
      </label>
    </div>
  </section>`
}

// ---------------------------------------------------------------- the time

const services: Record<Service, string> = { almuerzo: 'Almuerzo', cena: 'Cena' }

function timeChoice(entry: Entry) {
  const { form } = entry
  // The hour is chosen with buttons and has no input of its own, so the section carries the id and
  // the message of the field. Its tabindex lets a script focus it without making it a stop for the
  // tab key.
  const { id, wrong } = tie(form, 'hora', { label: 'Hora', required: 'Falta la hora' })
  const slots = slotsOf(entry)
  // A service without slots gets no button. The order comes from the keys of services, so lunch
  // stands before dinner.
  const offered = (Object.keys(services) as Service[]).filter(service => slots[service].length)
  // Seen only when neither service has slots: a weekday on which the house is closed is told apart
  // from a day that merely has no times.
  const none = isClosedWeekday(page.hours, form.values.fecha)
    ? 'Cerrado este día'
    : 'Sin horarios disponibles'
  return html`<section class="grid min-w-0 gap-1.5" id=${id} tabindex="-1" aria-label="Hora" aria-invalid=${Boolean(wrong)}>
    <header class="flex items-center gap-1.5">
      <span class="mr-auto text-sm font-medium">Hora</span>
      ${offered.map(
        service => html`<button
          class="btn px-6 ${service === entry.service ? 'bg-base-300' : 'btn-ghost'}"
          type="button"
          aria-pressed=${service === entry.service}
          @click=${() => showService(entry, service)}
        >${services[service]}</button>`,
      )}
    </header>
    ${
      offered.length
        ? html`<div class="grid grid-cols-[repeat(auto-fill,minmax(3.5rem,1fr))] gap-1.5">${slots[
            entry.service
          ].map(
            hora => html`<button
              class="btn money px-0 text-base ${hora === form.values.hora ? chosen : ''}"
              type="button"
              aria-pressed=${hora === form.values.hora}
              @click=${() => change(form, 'hora', hora)}
            >${hora}</button>`,
          )}</div>`
        : html`<p class="rounded-box bg-base-200 p-4 text-center">${none}</p>`
    } ${note(id, wrong)}
  </section>`
}

/**
 * Keeps the chosen hour among those that are shown. With 14:00 chosen, going to a dinner that
 * starts at 20:30 sets 20:30, and going back sets the first time of lunch, not 14:00 again.
 */
function showService(entry: Entry, service: Service) {
  const times = slotsOf(entry)[service]
  entry.service = service
  // An hour that is in both lists stays, and then nothing in the form changes; the redraw below is
  // what shows the other service.
  if (!times.includes(entry.form.values.hora)) change(entry.form, 'hora', times[0] ?? '')
  redraw()
}
