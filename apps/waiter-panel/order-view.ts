/** The order-taking view of one table: its header, courses, categories and products. */
import { html } from 'lit-html'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { cartBar } from './cart.ts'
import { fetchData } from './data.ts'
import { editComanderoPax } from './diners.ts'
import { showFloor } from './floor.ts'
import { liberarMesaCamarero } from './free-table.ts'
import { openChangeTableCamarero } from './move-table.ts'
import { page, selectedTable } from './state.ts'
import { tableLabel } from './tiles.ts'

/**
 * Opens a table by writing its id, an empty cart, course 1 and the screen into the shared page in
 * one go, so no drawing sees the new table with the old cart. It draws at once from what is
 * loaded, and fetchData follows without being awaited. orderScreen reads the table anew from that
 * state at each drawing, and its header leads back to the map or on to moving and freeing the
 * table.
 */
export function openComanderoView(tableId: string, _diners = 1) {
  Object.assign(page, { tableId, cart: [], course: 1, screen: 'order' })
  redraw()
  fetchData()
}

/**
 * summaryOpen lives in the shared page and would outlast the change of screen, so it is reset
 * before the map is shown.
 */
export function closeComanderoView() {
  page.summaryOpen = false
  showFloor()
}

export function orderScreen() {
  // May be undefined: the header then shows "?" and one diner. A pax of 0 or null is shown as 1
  // too.
  const table = selectedTable()
  return html`<div class="mx-auto flex h-dvh max-w-2xl flex-col">
    <header class="flex items-center gap-1 bg-base-100 px-2 py-2">
      <button class="btn btn-ghost btn-square" aria-label="Volver" @click=${closeComanderoView}>${icon('arrow_back')}</button>
      <div class="flex-1 leading-tight">
        <h1 class="text-lg font-bold">Mesa ${table ? tableLabel(table) : '?'}</h1>
        <button class="text-xs opacity-70" title="Tocar para editar comensales" @click=${editComanderoPax}>
          Pax: ${table?.pax || 1}
        </button>
      </div>
      <button class="btn btn-ghost btn-square" aria-label="Cambiar de mesa" @click=${openChangeTableCamarero}>${icon('swap_horiz')}</button>
      <button class="btn btn-ghost btn-square" aria-label="Liberar mesa" @click=${liberarMesaCamarero}>${icon('logout')}</button>
    </header>
    <main class="flex-1 overflow-y-auto"></main>
    ${cartBar()}
  </div>`
}
