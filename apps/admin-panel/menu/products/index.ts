/** The restaurant's products: found, put in order, changed one by one or many at once. */
import { html } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { redraw } from '../../../shared/draw.ts'
import { publish } from '../../../shared/handlers.ts'
import { icon } from '../../../shared/icon.ts'
import { isBusy, listView, searchField } from '../../../shared/kit/index.ts'
import { sortable } from '../../../shared/kit/sortable.ts'
import { _loadMenuData, categories, products, stations } from '../../catalogue.ts'
import { heading } from '../../heading.ts'
import { openCategories } from '../categories/index.ts'
import { _openScanMenuModal } from '../scan/index.ts'
import { bulkBar } from './bulk.ts'
import { productCard } from './card.ts'
import { filterChips } from './chips.ts'
import { editProduct, newProduct } from './form.ts'
import { beginCards, inTurn } from './in-turn.ts'
import { inOwnOrder, isSelected, isShown, shown } from './shown.ts'
import { deleteProduct, moveProducts, toggleProductActive } from './steps.ts'

publish({ _loadMenuData, editProduct, deleteProduct, toggleProductActive })
// these follow the state by themselves
publish({ _renderCategoryFilters: redraw, _populateCategorySelect: redraw, updateBulkBar: redraw })

/**
 * A card passes two gates. inTurn decides whether it is drawn now or a place is held for it; guard
 * then builds it anew only if the product, its selection, the kind of order, the stations or its
 * busy state changed. Other state that productCard comes to depend on must join that list, or the
 * card keeps its old look.
 */
export function productsTab() {
  // This has to run before the list calls inTurn: it remembers the cards of the last drawing and
  // renews the allowance of four new ones. Ten new cards thus take three drawings, with 4, 8 and
  // then 10 of them on the screen.
  beginCards()
  // Categories that are not loaded yet count as present, since undefined is not 0. Only a loaded,
  // empty list brings up the button for the first category.
  const hasCategories = categories.rows?.length !== 0
  return html`
    <div class="mt-5">
      ${heading(
        'Gestión de Productos',
        'Administra los productos y categorías de tu carta maestra.',
        html`<div class="flex flex-wrap gap-2 max-sm:w-full max-sm:*:flex-auto">
          <button class="btn bg-base-100" @click=${openCategories}>${icon('category')} Categorías</button>
          <button class="btn bg-base-100" @click=${_openScanMenuModal}>${icon('document_scanner')} Carga IA</button>
          <button class="btn btn-primary" @click=${newProduct}>${icon('add')} Nuevo Producto</button>
        </div>`,
      )}
    </div>
    <div class="mb-4 grid gap-3">
      <div class="flex">${searchField(products, 'Buscar producto...')}</div>
      ${filterChips()}
    </div>
    ${listView(products, {
      draw: product =>
        inTurn(
          product.id,
          () =>
            guard([product, isSelected(product), inOwnOrder(), stations.rows, isBusy(product.id)], () =>
              productCard(product),
            ),
          toCome,
        ),
      filter: isShown(),
      look: 'grid gap-3 sm:grid-cols-2 2xl:grid-cols-4 xl:grid-cols-3',
      held: sortable({ moved: moveProducts, closed: !inOwnOrder() || products.search.trim() !== '' }),
      loading: 'Cargando productos...',
      skeleton: 'h-43',
      failed: 'No se ha podido cargar la carta.',
      empty: products.search
        ? 'Ningún producto lleva eso en su nombre ni en su descripción.'
        : shown.filter === 'all'
          ? 'La carta todavía está vacía.'
          : 'Aquí todavía no hay productos.',
      sign: 'restaurant_menu',
      next: products.search
        ? ''
        : hasCategories
          ? html`<button class="btn" @click=${newProduct}>Añadir producto</button>`
          : html`<button class="btn" @click=${openCategories}>Crear la primera categoría</button>`,
    })}
    ${bulkBar()}`
}

/**
 * It has the height of the loading skeleton, h-43, so the list keeps roughly its length while
 * cards take their places.
 */
const toCome = html`<div class="card h-43 bg-base-100"></div>`
