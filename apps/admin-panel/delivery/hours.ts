/** How long the kitchen takes, and when there is delivery. */
import { html } from 'lit-html'
import { preparationTime } from '../../../domain/delivery.ts'
import { changedWeek, weekValues } from '../../../domain/week-hours.ts'
import { change, newForm } from '../../shared/kit/index.ts'
import { pageForm, savePageForm } from '../../shared/kit/page-form.ts'
import { changeRestaurant, type Restaurant } from '../restaurant.ts'
import { weekEditor } from '../week-editor.ts'

/**
 * Minutes and week lie side by side in one flat form, so a single button saves both. These are the
 * values until hoursTab hands over what is stored.
 */
const form = newForm('hours', { minutes: '15', ...weekValues('reparto', null) })

/**
 * Has to give the same keys as the form above: both go through weekValues with "reparto", here
 * with the stored week in place of null.
 */
const storedIn = ({ tiempo_preparacion_min, horario_reparto }: Restaurant): typeof form.values => ({
  minutes: String(tiempo_preparacion_min),
  ...weekValues('reparto', horario_reparto),
})

/**
 * The handler gets the changed values, so a missing key means "untouched". If just the minutes go
 * from 15 to 20, hours is {} and horario_reparto stays as the row has it, null included, while
 * "20" goes through preparationTime. If just a day changes, minutes is undefined and the stored
 * time is written back.
 */
export const dcSaveSchedule = () =>
  savePageForm(
    form,
    ({ minutes, ...hours }) =>
      changeRestaurant(row => ({
        // without hours of its own the delivery keeps those of the services: a new preparation time alone sets none
        horario_reparto: Object.keys(hours).length
          ? changedWeek('reparto', row.horario_reparto, hours)
          : row.horario_reparto,
        tiempo_preparacion_min: minutes === undefined ? row.tiempo_preparacion_min : preparationTime(minutes),
      })),
    '✅ Horario y tiempo de preparación guardados',
  )

/**
 * Called with a restaurant that has been read: index.ts wraps it in whenRead. The stored values
 * are worked out again at each drawing, so they follow the row.
 */
export const hoursTab = (row: Restaurant) =>
  pageForm(form, {
    stored: storedIn(row),
    save: dcSaveSchedule,
    button: 'Guardar Horario',
    look: 'grid gap-4',
    // The input is written out by hand because its label stands apart, in the heading, and finds
    // it by the id dc-prep-time. Its value is bound as a property: once somebody has typed,
    // changing the attribute would no longer change what the input shows. The note below the week
    // depends on the stored row, not on what is typed, and so changes when the hours have been
    // saved.
    fields: () => html`
    <section class="card gap-3 bg-base-100 p-5 sm:flex-row sm:items-center sm:gap-8">
      <div class="flex-1">
        <h2 class="text-lg font-semibold"><label for="dc-prep-time">Tiempo de preparación</label></h2>
        <p class="max-w-prose text-sm opacity-75">
          Minutos que necesita tu cocina para preparar un pedido. Si un cliente programa la recogida a las 14:00 y este
          valor es 15, el pedido aparece en cocina a las 13:45 y la hora más temprana que puede elegir es la apertura +
          15 min.
        </p>
      </div>
      <label class="input input-lg w-36 shrink-0">
        <input
          id="dc-prep-time"
          type="number"
          inputmode="numeric"
          min="0"
          max="120"
          step="5"
          .value=${form.values.minutes}
          @input=${({ target }: Event) => change(form, 'minutes', (target as HTMLInputElement).value)}
        />
        <span>min</span>
      </label>
    </section>
    <section class="card bg-base-100 p-5">
      <p class="mb-2 opacity-75">
        Configura el horario de reparto para cada día de la semana. ${
          row.horario_reparto
            ? 'Tu web ofrece estas horas también para recoger, salvo los días que «Servicio» tiene cerrados.'
            : 'Cuando lo guardes, tu web ofrecerá estas horas también para recoger; hasta entonces vale el horario de cada servicio.'
        }
      </p>
      ${weekEditor(form, 'reparto', { second: '+ Turno noche', keeps: 'closed' })}
    </section>`,
  })
