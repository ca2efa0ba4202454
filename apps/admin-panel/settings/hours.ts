/** When the restaurant is open. */
import { html } from 'lit-html'
import { changedWeek, weekValues } from '../../../domain/week-hours.ts'
import { publish } from '../../shared/handlers.ts'
import { newForm } from '../../shared/kit/index.ts'
import { pageForm, savePageForm } from '../../shared/kit/page-form.ts'
import { changeRestaurant, type Restaurant } from '../restaurant.ts'
import { weekEditor } from '../week-editor.ts'

const form = newForm('opening', weekValues('horarios', null))
const storedIn = ({ horarios }: Restaurant) => weekValues('horarios', horarios)

const saveHorarios = () =>
  savePageForm(
    form,
    typed => changeRestaurant(({ horarios }) => ({ horarios: changedWeek('horarios', horarios, typed) })),
    'Horarios guardados ✓',
  )

publish({ saveHorarios })

export const hoursTab = (row: Restaurant) =>
  pageForm(form, {
    stored: storedIn(row),
    save: saveHorarios,
    button: 'Guardar Horarios',
    fields: () => html`
      <div>
        <h2 class="text-lg font-semibold">Horarios del Restaurante</h2>
        <p class="opacity-75">Define horarios de apertura y cierre por dia.</p>
        <p class="text-sm opacity-75">Las reservas, los pedidos para llevar y el reparto tienen sus propios horarios en «Servicio».</p>
      </div>
      ${weekEditor(form, 'horarios', { second: 'Turno 2', keeps: 'second' })}`,
  })
