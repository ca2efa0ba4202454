/** The filters over the products. The categories among them are dragged into the order in which every app lists them. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { sortable } from '../../../shared/kit/sortable.ts'
import { categories, products } from '../../catalogue.ts'
import { filterNow, showOnly, withoutCategory } from './shown.ts'
import { moveCategories } from './steps.ts'

/**
 * The count is undefined before the products are loaded and may be 0 after; both leave the
 * brackets out. `repeat` with the id as key moves the element of a category along with it when the
 * order changes, instead of writing new words into the old places.
 */
export function filterChips() {
  const onlyInMenus = products.rows?.filter(({ solo_menus }) => solo_menus).length
  return html`<div
    class="-mx-4 flex gap-2 overflow-x-auto px-4 py-0.5 [scrollbar-width:none] lg:mx-0 lg:flex-wrap lg:px-0"
    role="group"
    aria-label="Filtrar por categoría"
  >
    ${chip('all', 'Todos')} ${chip('solo_menus', `🍽 Carta de menús${onlyInMenus ? ` (${onlyInMenus})` : ''}`)}
    ${withoutCategory() ? chip('sin_categoria', `⚠️ Sin categoría (${withoutCategory()})`) : nothing}
    <ul class="flex gap-2 lg:contents" ${sortable({ moved: moveCategories })}>${repeat(
      categories.rows ?? [],
      ({ id }) => id,
      ({ id, nombre }) => html`<li class="shrink-0" data-id=${id}>${chip(id, nombre, true)}</li>`,
    )}</ul>
  </div>`
}

/**
 * `filter` is either one of the fixed words or the id of a category, and is compared with
 * `filterNow` as it is. `isMoved` is true for categories only, so the fixed chips get neither the
 * grip nor the hint about dragging.
 */
const chip = (filter: string, words: string, isMoved = false) => html`<button
  class="btn max-w-64 shrink-0 rounded-full font-medium
    ${filter === filterNow() ? 'btn-neutral' : 'border-base-300 bg-base-100'}"
  aria-pressed=${filter === filterNow()}
  ?data-grip=${isMoved}
  title=${isMoved ? `${words} · Arrastrar para reordenar` : words}
  @click=${() => showOnly(filter)}
><span class="truncate">${words}</span></button>`
