/** The dialog in which the restaurant's categories are kept, and the layout in which handsets show them. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { redraw } from '../../../shared/draw.ts'
import { listView, once, openDialog } from '../../../shared/kit/index.ts'
import { sortable } from '../../../shared/kit/sortable.ts'
import { type Category, categories } from '../../catalogue.ts'
import { _autoTranslateCarta } from '../../languages/translate.ts'
import { changeRestaurant, loadRestaurant, restaurant } from '../../restaurant.ts'
import { newRoot } from './new-root.ts'
import { categoryRow } from './row.ts'
import { _updateCatParent, childrenOf, sortSiblings } from './tree.ts'

/**
 * Opens the dialog for the categories and, once it is closed, starts the translation of the menu.
 * Both loads are started without waiting, so the dialog stands at once and fills as the answers
 * come. Dragging runs through the module's `dragged`: the handlers in `onto` write it and ask for
 * a redraw, while `tree` and `aboveTree` read it to mark the place of the drop. A drop on a root,
 * or on the zone above the tree, ends in `_updateCatParent`.
 */
export async function openCategories() {
  categories.load()
  loadRestaurant()
  await openDialog(close => ({
    title: 'Categorías',
    size: 'large',
    close,
    // whoever has none yet has one thing to do here
    body: categories.rows?.length === 0 ? tree() : html`${aboveTree()} ${tree()} ${layoutChoice()}`,
    actions: newRoot(),
  }))
  // a new name has lost its translations
  _autoTranslateCarta()
}

// ---------------------------------------------------------------- nesting by drag

/** The category that is dragged, and what it would go into: a root, or none for "". */
let dragged: { category?: Category; into?: string } = {}

/**
 * Shared by the list of roots and the lists of children, so that a category can leave its own list
 * for another root.
 */
const onto = {
  over(id: string, into?: string) {
    // The empty string is a real target, the zone that makes a root, so the test is against
    // `undefined` and not for truth. A root carries its own id as a target and must not light up
    // under itself.
    const isTaken = into !== undefined && into !== id
    dragged = { category: categories.rows?.find(one => one.id === id), into: isTaken ? into : undefined }
    redraw()
  },
  // The marks are cleared before the move is sent, so the zone does not linger while that is
  // stored. Dropping a root on itself changes nothing.
  dropped(id: string, into: string) {
    dragged = {}
    redraw()
    if (into !== id) _updateCatParent(id, into)
  },
}

/** Where a sub-category becomes a root. What stands there otherwise has the same height: nothing moves under the hand. */
function aboveTree() {
  // Only a category that has a parent can become a root, so dragging a root leaves the hint in
  // place. The zone sticks to the top to stay within reach when the tree is scrolled. The hint
  // turns invisible but keeps its space, as both share one grid cell.
  const isShown = Boolean(dragged.category?.parent_id)
  return html`<div class="mb-3 grid *:[grid-area:1/1] ${isShown ? 'sticky top-0 z-10' : ''}">
    <p class="text-sm opacity-75 ${isShown ? 'invisible' : ''}">
      El botón de carpeta a la derecha de una raíz crea una subcategoría dentro de ella: «Tintos» dentro de «Vinos».
      Arrastrar una categoría sobre una raíz también la mete dentro.
    </p>
    ${
      isShown
        ? html`<p
            class="grid place-items-center rounded-field border-2 border-dashed border-primary px-3 text-center font-medium
              ${dragged.into === '' ? 'bg-primary text-primary-content' : 'bg-base-100'}"
            data-onto=""
          >Soltar aquí para convertir en categoría raíz</p>`
        : nothing
    }
  </div>`
}

// ---------------------------------------------------------------- the tree

const tree = () =>
  listView(categories, {
    // Sub-categories are left out here because `children` draws them below their root; otherwise
    // they would appear twice.
    filter: ({ parent_id }) => !parent_id,
    // Only the root gets the mark of a drop, as only roots are targets: the tree has two levels.
    draw: root => [categoryRow(root, dragged.into === root.id), children(root)],
    held: sortable({ moved: sortSiblings, onto }),
    look: 'grid gap-2 select-none',
    skeleton: 'h-14',
    failed: 'Error al cargar categorías.',
    empty: 'Sin categorías aún. Crea la primera abajo.',
    sign: 'category',
  })

/**
 * Each root has such a list, even an empty one, whose margin then falls away. Keying by id keeps
 * every element with its category when the order changes.
 */
const children = (root: Category) => html`<ul
  class="ml-6 grid gap-2 not-empty:mt-2 sm:ml-10"
  ${sortable({ moved: sortSiblings, onto })}
>${repeat(
  childrenOf(root),
  ({ id }) => id,
  child => html`<li class="min-w-0" data-id=${child.id}>${categoryRow(child)}</li>`,
)}</ul>`

// ---------------------------------------------------------------- the handsets' layout

const layouts = { visual: 'Con Fotos', compacto: 'POS Compacto' }

/**
 * Both buttons share the key `'layout'`, so they count as one action for `once`.
 */
const _updateModoComandero = (modo_comandero: string) =>
  once('layout', () => changeRestaurant(() => ({ modo_comandero })))

/**
 * The keys of `layouts` are the very values stored in `modo_comandero`, so renaming one would
 * leave no button pressed for restaurants that have it. Until the restaurant is read neither is
 * pressed and both are disabled.
 */
const layoutChoice = () => html`
  <section class="mt-6 mb-2 flex flex-wrap items-center justify-between gap-x-6 gap-y-2" aria-label="Modo Comandero">
    <h3 class="font-medium">Modo Comandero (Camarero)</h3>
    <div class="join">
      ${Object.entries(layouts).map(([layout, words]) => {
        const isChosen = restaurant.row?.modo_comandero === layout
        return html`<button
          class="btn join-item ${isChosen ? 'btn-primary' : ''}"
          type="button"
          aria-pressed=${isChosen}
          ?disabled=${!restaurant.row}
          @click=${() => _updateModoComandero(layout)}
        >${words}</button>`
      })}
    </div>
  </section>`
