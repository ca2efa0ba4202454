/** The restaurant's expenses, and their VAT. Every tab has a folder of its own. */
import { html, nothing } from 'lit-html'
import { tabs } from '../../shared/kit/index.ts'
import { heading } from '../heading.ts'
import { loadRestaurant } from '../restaurant.ts'
import type { View } from '../view.ts'
import { alertBanner, alertCount, gdRefreshAlerts } from './alerts.ts'
import { bookTab } from './book/index.ts'
import { catalogueTab } from './catalogue/index.ts'
import { loadGastosCategorias } from './categories.ts'
import { closingTab } from './closing/index.ts'
import { recurringTab } from './recurring/index.ts'
import { summaryTab } from './summary/index.ts'
import type { Tab } from './tab.ts'
import { uploadTab } from './upload/index.ts'

/**
 * Each key is the last part of a tab's address, as in `#gestor-digital/catalogo`, and the tabs are
 * offered in the order of these entries. Labels are functions because the catalogue's one carries
 * a count that must be read at each draw, not once at load.
 */
const panels: Record<string, { label: () => unknown; tab: Tab }> = {
  '': { label: () => '📊 Resumen', tab: summaryTab },
  subir: { label: () => '📥 Subir gasto', tab: uploadTab },
  libro: { label: () => '📚 Libro de gastos', tab: bookTab },
  catalogo: { label: catalogueLabel, tab: catalogueTab },
  recurrentes: { label: () => '🔁 Recurrentes', tab: recurringTab },
  cierre: { label: () => '📤 Cierre trimestre', tab: closingTab },
}
/**
 * An unknown key falls back to the summary, both when a tab is opened and when it is drawn.
 */
const tabOf = (key: string) => (panels[key] ?? panels['']).tab

export const gestorDigital: View = {
  async open(key) {
    // what day it is, and with it the quarter, is a matter of the restaurant's clock
    await Promise.all([loadRestaurant(), loadGastosCategorias()])
    await Promise.all([tabOf(key).open(), gdRefreshAlerts()])
  },
  // Runs only the tab's own load, so it counts on `open` having read the restaurant and the
  // categories before.
  turnTo: key => tabOf(key).open(),
  draw: key => html`
    ${heading('Mi Gestor Digital 📈', 'Control de impuestos, facturas, proveedores y catálogo de productos', alertBanner())}
    <div class="mb-5">
      ${tabs('gestor-digital', Object.fromEntries(Object.entries(panels).map(([key, { label }]) => [key, label()])), key)}
    </div>
    ${tabOf(key).draw()}`,
}

function catalogueLabel() {
  // The count is read anew at each draw; at 0 the label stands without a badge.
  const count = alertCount()
  return html`🏷️ Catálogo ${count ? html`<span class="badge badge-error badge-sm ml-1.5">${count}</span>` : nothing}`
}
