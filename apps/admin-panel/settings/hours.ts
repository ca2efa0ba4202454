/** When the restaurant is open. */
import { html } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import { changedWeek, weekValues } from '../../../domain/week-hours.ts'
import { publish } from '../../shared/handlers.ts'
import { newForm } from '../../shared/kit/index.ts'
import { restaurant, showStored } from '../restaurant.ts'
import { weekEditor } from '../week-editor.ts'
import { saveTab, tabForm } from './tab-form.ts'

const form = newForm('opening', weekValues('horarios', null))
const storedIn = ({ horarios }: Rows['locales']) => weekValues('horarios', horarios)

const saveHorarios = () =>
  saveTab(
    form,
    storedIn,
    ({ horarios }, typed) => ({ horarios: changedWeek('horarios', horarios, typed) }),
    'Horarios guardados ✓',
  )

publish({ saveHorarios })

export function hoursTab() {
  showStored(form, storedIn(restaurant.row as Rows['locales']))
  return tabForm(
    { form, save: saveHorarios, button: 'Guardar Horarios' },
    html`
      <div>
        <h2 class="text-lg font-semibold">Horarios del Restaurante</h2>
        <p class="opacity-75">Define horarios de apertura y cierre por dia.</p>
        <p class="text-sm opacity-75">Las reservas, los pedidos para llevar y el reparto tienen sus propios horarios en «Servicio».</p>
      </div>
      ${weekEditor(form, 'horarios', { second: 'Turno 2', keeps: 'second' })}`,
  )
}
