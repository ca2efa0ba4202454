/** The order-taking view of one table: its header, the courses, the categories, the products, and the cart below. */
import { html, nothing } from 'lit-html'
import { tableLabel } from '../../../domain/tables.ts'
import { dinersAt } from '../../shared/dining-room/diners.ts'
import { narrow } from '../../shared/dining-room/product-look.ts'
import type { Category } from '../../shared/dining-room/records.ts'
import { categoryOf, menuTree, restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { filled } from '../../shared/paint.ts'
import { onTurn } from '../../shared/swipe.ts'
import { reenviarComandaCamarero } from '../checkout/printing.ts'
import { editComanderoPax } from '../floor/diners.ts'
import { liberarMesaCamarero } from '../floor/free-table.ts'
import { openChangeTableCamarero } from '../floor/move-table.ts'
import { page, setMenusCategory } from '../state.ts'
import { selectedTable } from '../table-at-hand.ts'
import { waiterToast } from '../toast.ts'
import { cartBar } from './cart-bar.ts'
import { switchCategory } from './menu-tree.ts'
import { closeComanderoView } from './open.ts'
import { productGrid } from './product-grid.ts'
import { openProductSearch } from './search.ts'

// ---------------------------------------------------------------- courses and categories

export function switchCourse(course: number) {
  // Courses count from 1. This changes where the next picks go, since cart.ts reads page.course as
  // it adds a product; lines already in the cart keep their course.
  page.course = course
  redraw()
}

/** A swipe over the products turns to the neighbouring category, as the row above them shows it. */
const turnCategory = onTurn(by => {
  // The same order as the tabs and the column draw: set menus first, then the root categories.
  // Another order here would make a swipe land on a category that is not the neighbour on screen.
  const ids = [setMenusCategory, ...menuTree().roots.map(({ id }) => id)]
  // With the row [menus, A, B], a step of 1 from A gives B, while from B it reads beyond the end,
  // finds undefined and stops, so the row does not wrap round.
  const next = ids[ids.indexOf(page.categoryId ?? '') + by]
  if (!next) return
  switchCategory(next)
  waiterToast(next === setMenusCategory ? 'Menús' : (categoryOf(next)?.nombre ?? ''), 1200)
})

// ---------------------------------------------------------------- the screen

export function orderScreen() {
  // The compact layout trades the row of categories for a column beside the products, and the five
  // course tabs for three circles. Just one of the two category lists is drawn, which keeps their
  // category- ids unique in the page.
  const compact = restaurant.layout === 'compacto'
  return html`<div class="mx-auto flex h-full max-w-2xl flex-col">
    <div class="bg-base-100 sideways:grid sideways:grid-cols-2 sideways:items-center">${header()} ${courseRow(compact)}</div>
    ${compact ? nothing : categoryTabs()}
    <div class="flex min-h-0 flex-1" @touchstart=${turnCategory.start} @touchend=${turnCategory.end}>
      ${compact ? categoryColumn() : nothing} ${productGrid(compact)}
    </div>
    ${cartBar()}
  </div>`
}

function header() {
  // Looked up anew with each drawing, and it may be missing: the heading then shows a question
  // mark, and the diners fall back to 1, as they also do for a count of 0.
  const table = selectedTable()
  const name = table ? tableLabel(table) : '?'
  return html`<header class="flex items-center px-1 py-2 short:py-1 sideways:py-0">
    ${iconButton('arrow_back', 'Volver', closeComanderoView)}
    <div class="relative grid min-h-11 min-w-0 flex-1 content-center pb-[1.25rem] pl-1">
      <h1 class="line-clamp-2 leading-tight font-bold ${name.length > 12 ? 'text-sm' : 'text-lg'}">Mesa ${name}</h1>
      <button
        class="absolute inset-0 flex items-end gap-1 pb-1 pl-1 text-xs"
        title="Tocar para editar comensales"
        @click=${editComanderoPax}
      >
        <span class="opacity-70">Pax: ${(table && dinersAt(table)) || 1}</span>
        ${table?.descuento_aplicado ? html`<span class="badge badge-secondary badge-xs">DESCUENTO</span>` : nothing}
      </button>
    </div>
    ${iconButton('print', 'Reenviar comanda a cocina', reenviarComandaCamarero)}
    ${iconButton('swap_horiz', 'Cambiar de mesa', openChangeTableCamarero)}
    ${iconButton('logout', 'Liberar mesa', liberarMesaCamarero)}
    ${iconButton('search', 'Buscar producto', openProductSearch)}
  </header>`
}

/**
 * The place in this list plus one is the course number written to page.course, so Bebidas is 4 and
 * Postres 5. Putting a name in between would shift the courses after it.
 */
const courses = ['1º Plato', '2º Plato', '3º Plato', 'Bebidas', 'Postres']

const courseRow = (compact: boolean) => html`
  <div class="px-3 pb-3 short:pb-1.5 sideways:p-1" role="tablist" aria-label="Pases">
    ${compact ? courseCircles() : courseTabs()}
  </div>`

const courseTabs = () => html`<div class="tabs tabs-box flex-nowrap bg-base-200 p-1 short:p-0">
  ${courses.map(
    (words, place) => html`<button
      class="tab flex-1 px-1 text-[.8rem] whitespace-nowrap @max-[21rem]:text-[.65rem] ${page.course === place + 1 ? 'tab-active font-semibold' : 'text-base-content/70'}"
      role="tab"
      aria-selected=${page.course === place + 1}
      @click=${() => switchCourse(place + 1)}
    >
      ${words}
    </button>`,
  )}
</div>`

const courseCircles = () => html`<div class="flex justify-center gap-3">
  ${[1, 2, 3].map(
    course => html`<button
      class="btn btn-circle ${page.course === course ? 'btn-primary' : ''}"
      role="tab"
      aria-selected=${page.course === course}
      @click=${() => switchCourse(course)}
    >
      ${course}º
    </button>`,
  )}
</div>`

const folder = (category: Category) =>
  menuTree().children.has(category.id) ? icon('folder', 'opacity-70') : nothing

/** In two rows most menus are in reach without a swipe. */
function categoryTabs() {
  const { roots } = menuTree()
  // The one added to the roots is the set-menu tab. 11 roots make 12 tabs and 6 a row; 5 roots
  // would make 3 a row, so the minimum of 4 applies and the second row stays part empty.
  const perRow = Math.max(4, Math.ceil((roots.length + 1) / 2))
  return html`<nav
    class="grid shrink-0 grid-cols-[repeat(var(--per-row),minmax(max-content,1fr))] gap-1 overflow-x-auto p-2 [scrollbar-width:none] short:py-1.5 sideways:flex sideways:py-1"
    style="--per-row:${perRow}"
    aria-label="Categorías"
  >
    ${categoryTab(setMenusCategory, icon('menu_book'), 'MENÚS')}
    ${roots.map(category =>
      categoryTab(
        category.id,
        html`${icon(category.icono || 'restaurant')} ${folder(category)}`,
        category.nombre,
      ),
    )}
  </nav>`
}

/**
 * showSubcategory in menu-tree.ts finds the button by its category- id to scroll it into view
 * after a switch, so tabs and column buttons must both build that id the same way.
 */
const categoryTab = (id: string, signs: unknown, words: string) => html`
  <button
    id="category-${id}"
    class="btn h-11 shrink-0 flex-col gap-0.5 px-1.5 text-[.8rem]/none font-medium ${page.categoryId === id ? 'btn-primary' : 'bg-base-100'}"
    aria-current=${page.categoryId === id}
    @click=${() => switchCategory(id)}
  >
    <span class="flex">${signs}</span> ${words}
  </button>`

const categoryColumn = () => html`
  <nav class="flex w-20 shrink-0 flex-col gap-1 overflow-y-auto bg-base-100 p-1" aria-label="Categorías">
    ${columnButton(setMenusCategory, 'MENÚ')}
    ${menuTree().roots.map(category =>
      columnButton(category.id, html`${category.nombre} ${folder(category)}`, category.color),
    )}
  </nav>`

/** A category keeps its own colour; the one shown has a ring around it. */
function columnButton(id: string, words: unknown, color?: string | null) {
  const shown = page.categoryId === id
  // A category's own colour wins even while it is shown; without one, the shown button gets a
  // fixed colour and the others the plain class below. Among coloured buttons it is therefore the
  // ring that tells which one is shown.
  const ground = color || (shown ? '#137fec' : null)
  return html`<button
    id="category-${id}"
    class="${narrow} min-h-12 rounded-field
      ${ground ? '' : 'bg-base-200'} ${shown ? 'outline-2 outline-offset-1 outline-base-content' : ''}"
    style=${ground ? filled(ground) : ''}
    aria-current=${shown}
    @click=${() => switchCategory(id)}
  >
    ${words}
  </button>`
}
