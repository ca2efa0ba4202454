/** The days on which the restaurant is closed: a list within the service's form, which is stored with it. */
import { html, nothing } from 'lit-html'
import { type ClosedDay, closedHours, formatDiaCerradoFecha } from '../../../domain/closed-days.ts'
import type { Services } from '../../../domain/restaurant-services.ts'
import { momentOf } from '../../../domain/wall-clock.ts'
import { serviceTime } from '../../shared/clock.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { change, type Form, newForm, openForm, text, toggle } from '../../shared/kit/index.ts'
import { restaurant } from '../restaurant.ts'

/**
 * Lists the closed days held in the service's form, and lets one be added in a small dialog or
 * taken away. Each day is a value of that form under `cerrado.` and its date; adding writes an
 * entry there, removing writes null, and the list is read from the same keys. Nothing here stores
 * anything: a change waits in the service's form until that is saved.
 */
const blank = { fecha: '', whole: true, desde: '14:00', hasta: '23:59', motivo: '' }

/**
 * The dialog has a form of its own, so a day that is given up leaves `services` untouched.
 */
export async function openDiaCerradoForm(services: Form<Services>) {
  // Today is the date in the restaurant's time zone, not the device's. The check below compares
  // dates as text, which works because the year comes first: '2026-03-09' < '2026-03-10'.
  const today = momentOf(new Date(serviceTime()), restaurant.row?.zona_horaria).date
  const form = newForm('closed', { ...blank, fecha: today })
  const isAdded = await openForm(form, {
    title: 'Añadir día cerrado 🚫',
    button: 'Añadir',
    quick: true,
    fields: () => html`
      ${text(form, 'fecha', {
        label: 'Fecha',
        type: 'date',
        required: 'Selecciona una fecha',
        check: day => (day < today ? 'Ese día ya ha pasado' : undefined),
      })}
      ${toggle(form, 'whole', { label: 'Cerrar todo el día' })}
      ${
        form.values.whole
          ? nothing
          : html`<div class="grid grid-cols-2 gap-4">
              ${text(form, 'desde', {
                label: 'Cerrado desde',
                type: 'time',
                check: () => wrongHours(form.values),
              })}
              ${text(form, 'hasta', {
                label: 'Hasta',
                type: 'time',
                check: () => (form.values.desde ? undefined : wrongHours(form.values)),
              })}
            </div>`
      }
      ${text(form, 'motivo', {
        label: 'Motivo (opcional, lo verá el cliente)',
        placeholder: 'Ej: Navidad, Vacaciones...',
        most: 120,
      })}
      <p class="text-sm opacity-75">Recuerda pulsar <b>Guardar Servicio</b> abajo.</p>`,
  })
  // The date is part of the key, so a second entry for the same day replaces the first.
  if (isAdded) change(services, `cerrado.${form.values.fecha}`, entryOf(form.values))
}

/**
 * An emptied time stands for the edge of the day: no start means from 00:00, no end means until
 * 23:59.
 */
const hoursIn = ({ desde, hasta }: typeof blank) => ({ desde: desde || '00:00', hasta: hasta || '23:59' })

/**
 * Compares times as text, which holds for two-digit hours: '09:30' < '14:00'. Equal times are
 * refused, and so is 22:00 to 02:00: a closure past midnight takes an entry on each date. `hasta`
 * asks this only while `desde` is empty, so the message does not stand under both.
 */
function wrongHours(values: typeof blank) {
  const { desde, hasta } = hoursIn(values)
  return desde < hasta ? undefined : 'La hora "desde" debe ser anterior a "hasta"'
}

/**
 * An entry has either `cerrado_completo` or the two hours, never both; hours typed before the
 * whole day was chosen are left out.
 */
const entryOf = (values: typeof blank): ClosedDay => ({
  fecha: values.fecha,
  motivo: values.motivo.trim(),
  ...(values.whole ? { cerrado_completo: true } : hoursIn(values)),
})

export function closedDays(services: Form<Services>) {
  // The form holds other fields too, hence the prefix; the test of `day` drops those removed,
  // whose key is still there with null.
  const days = Object.entries(services.values)
    .filter(([field, day]) => field.startsWith('cerrado.') && day)
    .map(([, day]) => day as ClosedDay)
    .toSorted((one, other) => one.fecha.localeCompare(other.fecha))
  return html`<section class="card gap-4 bg-base-100 p-5">
    <div class="flex flex-wrap items-center gap-3">
      <div class="min-w-0 flex-1 basis-60">
        <h2 class="text-lg font-semibold">Días cerrados / festivos</h2>
        <p class="opacity-75">Bloquean pedidos online y reservas. Cierre completo o por franja horaria.</p>
      </div>
      <button class="btn" type="button" @click=${() => openDiaCerradoForm(services)}>${icon('add')} Añadir día</button>
    </div>
    ${
      days.length
        ? html`<ul class="divide-y divide-base-300">${days.map(day => closedDay(services, day))}</ul>`
        : html`<p class="opacity-75">No hay días cerrados configurados.</p>`
    }
  </section>`
}

const closedDay = (services: Form<Services>, day: ClosedDay) => html`
  <li class="flex items-center gap-2 py-1">
    <span class="min-w-0 flex-1 wrap-anywhere">
      <b class="font-medium">${formatDiaCerradoFecha(day.fecha)}</b> • ${closedHours(day)}${day.motivo ? ` · ${day.motivo}` : nothing}
    </span>
    ${iconButton('delete', `Quitar ${formatDiaCerradoFecha(day.fecha)}`, () =>
      change(services, `cerrado.${day.fecha}`, null),
    )}
  </li>`
