/** The menu: products, set menus, price zones, options and allergens. Every tab has a folder of its own. */
import { html } from 'lit-html'
import { tabs } from '../../shared/kit/index.ts'
import { _loadMenuData } from '../catalogue.ts'
import type { View } from '../view.ts'
import { allergensTab } from './allergens/index.ts'
import { modifiersTab } from './modifiers/index.ts'
import { productsTab } from './products/index.ts'
import { setMenusTab } from './set-menus/index.ts'
import { loadDynamicMenus } from './set-menus/menus.ts'
import { initZonas, zonesTab } from './zones/index.ts'

/**
 * The keys are the tab names that `open`, `turnTo` and `draw` receive, and their order here is the
 * order of the tabs on the page. `open` is for tabs that read more than the catalogue.
 */
const panels: Record<string, { label: string; draw: () => unknown; open?: () => unknown }> = {
  '': { label: '📋 Carta Maestra', draw: productsTab },
  menus: { label: '🍽️ Menús Especiales', draw: setMenusTab, open: loadDynamicMenus },
  zonas: { label: '🌿 Zonas y Precios', draw: zonesTab, open: initZonas },
  modificadores: { label: '⚙️ Modificadores', draw: modifiersTab },
  alergenos: { label: '⚠️ Alérgenos', draw: allergensTab },
}
/**
 * An unknown tab name falls back on the first panel, so callers need no check of their own.
 */
const panelOf = (tab: string) => panels[tab] ?? panels['']

export const menu: View = {
  // Both readings run side by side. A panel without `open` gives undefined, which `Promise.all`
  // takes as done.
  open: tab => Promise.all([_loadMenuData(), panelOf(tab).open?.()]),
  // Turning to another tab does not read the catalogue again.
  turnTo: tab => panelOf(tab).open?.(),
  draw: tab => html`
    <div class="mb-5">
      ${tabs('menu', Object.fromEntries(Object.entries(panels).map(([key, { label }]) => [key, label])), tab)}
    </div>
    ${panelOf(tab).draw()}`,
}
