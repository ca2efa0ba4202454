/** When the restaurant is open. */
import { html } from 'lit-html'
import { momentOf } from '../../../domain/wall-clock.ts'
import { changedWeek, weekValues } from '../../../domain/week-hours.ts'
import { serviceTime } from '../../shared/clock.ts'
import { publish } from '../../shared/handlers.ts'
import { choice, newForm } from '../../shared/kit/index.ts'
import { pageForm, savePageForm } from '../../shared/kit/page-form.ts'
import type { Restaurant } from '../restaurant.ts'
import { weekEditor } from '../week-editor.ts'
import { changeHours } from './promised.ts'
import { timeZones } from './time-zones.ts'

/**
 * Edits the weekly opening hours and the time zone in one form. `storedIn` turns the week into
 * form values and adds the zone; on saving the two are parted again, and `changedWeek` works the
 * typed hours into the week of the row. The result goes through `changeHours`, which may ask for
 * agreement before anything is stored.
 */
const storedIn = ({ horarios, zona_horaria }: Pick<Restaurant, 'horarios' | 'zona_horaria'>) => ({
  ...weekValues('horarios', horarios),
  zona_horaria,
})
/**
 * Made before a row is at hand; `hoursTab` passes the stored values later.
 */
const form = newForm('opening', storedIn({ horarios: {}, zona_horaria: '' }))

/**
 * `changeHours` runs the inner function for a preview before it passes it on to be stored, so it
 * must have no side effects. A zone that was not typed is undefined and leaves the row's own.
 */
const saveHorarios = () =>
  savePageForm(
    form,
    ({ zona_horaria, ...typed }) =>
      changeHours(row => ({
        horarios: changedWeek('horarios', row.horarios, typed),
        zona_horaria: zona_horaria ?? row.zona_horaria,
      })),
    'Horarios guardados ✓',
  )

publish({ saveHorarios })

export const hoursTab = (row: Restaurant) =>
  pageForm(form, {
    stored: storedIn(row),
    save: saveHorarios,
    button: 'Guardar Horarios',
    // An empty zone is passed as undefined, which leaves the choice of zone to `momentOf`.
    fields: () => html`
      <div>
        <h2 class="text-lg font-semibold">Horarios del Restaurante</h2>
        <p class="opacity-75">Define horarios de apertura y cierre por dia.</p>
        <p class="text-sm opacity-75">Las reservas, los pedidos para llevar y el reparto pueden tener los suyos en «Servicio».</p>
      </div>
      <div class="max-w-md">
        ${choice(form, 'zona_horaria', {
          label: 'Zona horaria',
          options: timeZones,
          hint: `Allí son las ${momentOf(new Date(serviceTime()), form.values.zona_horaria || undefined).time}. Con ella empiezan también los días de tus ventas.`,
        })}
      </div>
      ${weekEditor(form, 'horarios', { second: 'Turno 2', keeps: 'second' })}`,
  })
