/** Alerts that the boss wants to hear of, and where. */
import { html } from 'lit-html'
import { publish } from '../../shared/handlers.ts'
import { newForm, text, toggle } from '../../shared/kit/index.ts'
import { pageForm, savePageForm } from '../../shared/kit/page-form.ts'
import { changeRestaurant, type Restaurant } from '../restaurant.ts'

/**
 * Draws the alerts tab and stores what is set there in the row's `config_alertas`. `blank` names
 * the form's fields and their empty values, and `storedIn` lays the stored object over it, both
 * for showing the page and for saving it.
 */
const blank = { whatsapp: '', email: '', cierre_wa: false, delivery_wa: false, stock_email: false }
const form = newForm('alerts', blank)

/**
 * Spreading a missing `config_alertas` adds nothing, so such a row reads as `blank`, and a key
 * that the stored object lacks takes its value from there.
 */
const storedIn = ({ config_alertas }: Restaurant) => ({ ...blank, ...config_alertas })

/**
 * Merges inside the callback, from the row handed to it: a key that `typed` lacks keeps its stored
 * value instead of being lost with the old object.
 */
const saveConfigAlertas = () =>
  savePageForm(
    form,
    typed => changeRestaurant(row => ({ config_alertas: { ...storedIn(row), ...typed } })),
    'Alertas guardadas ✓',
  )

publish({ saveConfigAlertas })

export const alertsTab = (row: Restaurant) =>
  pageForm(form, {
    stored: storedIn(row),
    save: saveConfigAlertas,
    button: 'Guardar Alertas',
    fields: () => html`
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
  })
