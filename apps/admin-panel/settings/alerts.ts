/** What the boss wants to hear of, and where. */
import { html } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import { publish } from '../../shared/handlers.ts'
import { newForm, text, toggle } from '../../shared/kit/index.ts'
import { restaurant, showStored } from '../restaurant.ts'
import { saveTab, tabForm } from './tab-form.ts'

const blank = { whatsapp: '', email: '', cierre_wa: false, delivery_wa: false, stock_email: false }
const form = newForm('alerts', blank)

const storedIn = ({ config_alertas }: Rows['locales']) => ({ ...blank, ...config_alertas })

const saveConfigAlertas = () =>
  saveTab(
    form,
    storedIn,
    (row, typed) => ({ config_alertas: { ...storedIn(row), ...typed } }),
    'Alertas guardadas ✓',
  )

publish({ saveConfigAlertas })

export function alertsTab() {
  showStored(form, storedIn(restaurant.row as Rows['locales']))
  return tabForm(
    { form, save: saveConfigAlertas, button: 'Guardar Alertas' },
    html`
      <div>
        <h2 class="text-lg font-semibold">Avisos para el jefe</h2>
        <p class="opacity-75">Por ahora solo se guardan: Zantivo todavía no envía estos avisos.</p>
      </div>
      <div class="grid gap-4 sm:grid-cols-2">
        ${text(form, 'whatsapp', { label: 'WhatsApp del Jefe', type: 'tel', most: 40, atOnce: false })}
        ${text(form, 'email', { label: 'Email de Notificaciones', type: 'email', capitals: 'none', most: 200 })}
      </div>
      ${toggle(form, 'cierre_wa', { label: 'Cierre de caja', hint: 'Un resumen por WhatsApp al cerrar la caja' })}
      ${toggle(form, 'delivery_wa', { label: 'Nuevo pedido delivery', hint: 'Por WhatsApp, cuando entra un pedido a domicilio' })}
      ${toggle(form, 'stock_email', { label: 'Alertas de stock bajo', hint: 'Por correo, cuando se agota un producto' })}`,
  )
}
