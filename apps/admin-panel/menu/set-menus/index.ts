/** The tab of the set menus. */
import { html } from 'lit-html'
import { redraw } from '../../../shared/draw.ts'
import { publish } from '../../../shared/handlers.ts'
import { icon } from '../../../shared/icon.ts'
import { listView, searchField } from '../../../shared/kit/index.ts'
import { sortable } from '../../../shared/kit/sortable.ts'
import { heading } from '../../heading.ts'
import { menuCard } from './card.ts'
import { editDynamicMenu } from './form.ts'
import {
  _saveDmOrder,
  deleteDynamicMenu,
  duplicateDynamicMenu,
  loadDynamicMenus,
  menus,
  toggleDmStatus,
} from './menus.ts'

publish({
  // Writes the same search that setMenusTab reads, so the text filters the list and closes the
  // dragging at once.
  filterDmList: (text: string) => {
    menus.search = text
    redraw()
  },
  editDynamicMenu,
  _saveDmOrder,
  toggleDmStatus,
  duplicateDynamicMenu,
  deleteDynamicMenu,
  loadDynamicMenus,
})

/**
 * While a search is on, cards cannot be dragged: _saveDmOrder sends just the ids it is given, and
 * a filtered list would leave out the menus that are not shown. The same condition is passed on to
 * each card.
 */
export function setMenusTab() {
  // Trimmed, so a search of mere spaces counts as none: dragging stays open and an empty list
  // shows the text for a restaurant without menus.
  const search = menus.search.trim()
  return html`
    <div class="pt-5">${heading(
      'Menus Especiales 🍜',
      'Configura menus del dia, especiales de festivos y reglas de negocio.',
      html`<button class="btn btn-primary" @click=${() => editDynamicMenu()}>${icon('add')} Nuevo Menu Especial</button>`,
    )}</div>
    <div class="mb-4 flex">${searchField(menus, 'Buscar menú por nombre...')}</div>
    ${listView(menus, {
      draw: menu => menuCard(menu, !search),
      held: sortable({ moved: _saveDmOrder, closed: Boolean(search) }),
      look: 'grid gap-4 md:grid-cols-2 xl:grid-cols-3',
      loading: 'Cargando menús...',
      skeleton: 'h-48',
      failed: 'No se han podido cargar los menús.',
      empty: search
        ? `No hay menús que coincidan con "${search}"`
        : 'No se han configurado menús dinámicos aún.',
      sign: search ? 'search_off' : 'restaurant_menu',
    })}`
}
