/** The restaurant's settings. Every tab has a file of its own, with its form and its save. */
import { html } from 'lit-html'
import { tabs } from '../../shared/kit/index.ts'
import { whenRead } from '../../shared/kit/one-row.ts'
import { heading } from '../heading.ts'
import { loadRestaurant, restaurant } from '../restaurant.ts'
import type { View } from '../view.ts'
import { accessTab, loadEncargados } from './access.ts'
import { accountTab, loadCuentaTab } from './account.ts'
import { alertsTab } from './alerts.ts'
import { fiscalTab } from './fiscal.ts'
import { hoursTab } from './hours.ts'
import { paymentsTab } from './payments.ts'
import { profileTab } from './profile.ts'
import { serviceTab } from './service.ts'

/**
 * Holds the tabs of the settings in one table, from which the tab bar, the loading and the drawing
 * are all served. Opening the view loads the restaurant along with what the tab itself needs, and
 * turning to another tab loads only the latter. Panels that need the row are drawn through
 * `whenRead`, which hands it to them. The order of the entries is that of the tabs.
 */
const panels: Record<string, { label: string; draw: () => unknown; open?: () => unknown }> = {
  '': { label: '📋 Ficha', draw: () => whenRead(restaurant, profileTab) },
  horarios: { label: '🕐 Horarios', draw: () => whenRead(restaurant, hoursTab) },
  servicio: { label: '🍽 Servicio', draw: () => whenRead(restaurant, serviceTab) },
  pagos: { label: '💳 Pagos', draw: paymentsTab },
  fiscal: { label: '🧾 Fiscal', draw: () => whenRead(restaurant, fiscalTab) },
  alertas: { label: '🔔 Alertas', draw: () => whenRead(restaurant, alertsTab) },
  accesos: { label: '🔑 Accesos', draw: accessTab, open: loadEncargados },
  cuenta: { label: '👤 Mi Cuenta', draw: accountTab, open: loadCuentaTab },
}
/**
 * A tab that is not in the table shows the first panel.
 */
const panelOf = (tab: string) => panels[tab] ?? panels['']

export const settings: View = {
  // Both loads run side by side. A panel without `open` adds undefined, which `Promise.all`
  // accepts.
  open: tab => Promise.all([loadRestaurant(), panelOf(tab).open?.()]),
  turnTo: tab => panelOf(tab).open?.(),
  draw: tab => [
    heading('Configuración', 'Gestiona todos los parámetros de tu restaurante.'),
    html`<div class="mb-5">
      ${tabs('settings', Object.fromEntries(Object.entries(panels).map(([key, { label }]) => [key, label])), tab)}
    </div>`,
    panelOf(tab).draw(),
  ],
}
