/** The menu to pick from: the categories, and the products or set menus of one of them. A tap fills the cart at hand. */
import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { keyed } from 'lit-html/directives/keyed.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { currency, formatPrice } from '../../shared/currency.ts'
import { isProduct, unitsByProduct } from '../../shared/dining-room/cart-lines.ts'
import { priceOf } from '../../shared/dining-room/product-look.ts'
import type { Category, Product, SetMenu } from '../../shared/dining-room/records.ts'
import { menuTree, restaurant } from '../../shared/dining-room/restaurant.ts'
import { offeredMenus } from '../../shared/dining-room/set-menus/menus.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { quickAddMenu } from '../set-menus/builder.ts'
import { cart, menusInCart } from './cart.ts'
import { quickAddProduct } from './lines.ts'
import { ofMenu } from './turns.ts'

/** The category on the screen; null for the first one, and for none of its sub-categories. */
const shown = { category: null as string | null, subcategory: null as string | null }

/**
 * Both are set together because a sub-category belongs to one category. With null, `catalogue`
 * picks the category to begin with.
 */
export function selectQuickCategory(id: string | null) {
  Object.assign(shown, { category: id, subcategory: null })
  redraw()
}

/**
 * Leaves the category as it is, even null: the one that `catalogue` falls back to then stays on
 * the screen.
 */
export function setQuickAddSubcategory(id: string | null) {
  shown.subcategory = id
  redraw()
}

/**
 * Takes no parameter, so that as a click handler it doesn't pass the event on as an id.
 */
export const clearQuickAddSubcategory = () => setQuickAddSubcategory(null)

// ---------------------------------------------------------------- the columns

const setMenusCategory = { id: 'MENUS_CAT', nombre: 'MENÚS', color: '#f97316' }

/** `look` is the width of the categories beside the dishes. */
export function catalogue(look = 'lg:w-52') {
  const { menus } = restaurant
  // The entry for set menus is there as soon as the restaurant has one, even if none is offered at
  // this hour; otherwise the late ones could not be reached.
  const categories = [...(menus.length ? [setMenusCategory] : []), ...menuTree().roots]
  const usual = offeredMenus().length ? setMenusCategory : menuTree().roots[0]
  // A chosen category that has gone from the menu falls back like null does. The last resort
  // matters when there are set menus but none is offered now and no other category exists. With no
  // categories at all the result is undefined, and the hint about the empty menu is drawn.
  const category = categories.find(({ id }) => id === shown.category) ?? usual ?? categories[0]
  // in two rows most menus are in reach without a swipe
  const perRow = Math.max(4, Math.ceil(categories.length / 2))
  // Nine categories give five in a row, and three still give four columns. The key joins category
  // and sub-category, so switching either builds a new grid that starts at the top; without it the
  // old scroll position would carry over to other dishes.
  return html`
    <nav
      class="${look} ${ofMenu()} shrink-0 gap-2 p-3 max-lg:col-span-full max-lg:grid max-lg:grid-cols-[repeat(var(--per-row),minmax(max-content,1fr))]
        max-lg:overflow-x-auto max-lg:[scrollbar-width:none] max-md:gap-1 max-md:p-2 lg:flex lg:flex-col lg:overflow-y-auto"
      style="--per-row:${perRow}"
      aria-label="Categorías"
    >
      ${categories.map(one => categoryButton(one, one === category))}
    </nav>
    <main class="${ofMenu()} flex min-h-0 min-w-0 flex-1 flex-col md:max-lg:row-span-2">${category ? keyed(category.id + shown.subcategory, grid(category, menus)) : emptyMenu}</main>`
}

const emptyMenu = html`<p class="m-auto p-8 text-center opacity-70">
  La carta todavía está vacía. Créala en el panel de administración.
</p>`

/**
 * `isShown` comes from the category that was settled on, not from the stored id, so the button is
 * also marked when nothing has been tapped yet. The folder tells that there are sub-categories.
 */
const categoryButton = (
  { id, nombre, color }: Pick<Category, 'id' | 'nombre' | 'color'>,
  isShown: boolean,
) => html`
  <button
    class="flex min-h-14 shrink-0 items-center gap-2 rounded-field py-2 pr-2 pl-2 xl:gap-3 xl:pr-3 text-left leading-tight font-medium
      max-lg:max-w-40 max-md:min-h-11 max-md:py-1 max-md:text-sm/tight
      ${isShown ? 'bg-primary text-primary-content' : 'bg-base-100 active:bg-base-300'}"
    aria-current=${isShown}
    @click=${() => selectQuickCategory(id)}
  >
    <span class="w-1.5 shrink-0 self-stretch rounded-full" style="background:${color || 'var(--color-base-300)'}"></span>
    <span class="min-w-0 flex-1 break-words">${nombre}</span>
    ${menuTree().children.has(id) ? icon('folder', 'opacity-70') : nothing}
  </button>`

/**
 * Half the width less 0.375rem, twice, plus the gap of 0.75rem makes exactly the full width: two
 * tiles fit side by side even where 9rem each would not. Strict containment keeps the tiles from
 * giving the grid its size, so that has to come from the flex column around it.
 */
const grid = (category: Pick<Category, 'id' | 'nombre'>, menus: SetMenu[]) => html`
  <div
    id="quick-add-products"
    class="grid flex-1 auto-rows-min grid-cols-[repeat(auto-fill,minmax(min(9rem,50%-0.375rem),1fr))] gap-3 overflow-y-auto overscroll-contain py-3 pr-3 pl-1 contain-strict max-lg:pl-3 max-md:pt-1"
  >
    ${category.id === setMenusCategory.id ? setMenus(menus) : dishes(category)}
  </div>`

function dishes(category: Pick<Category, 'id' | 'nombre'>) {
  const { children, offered } = menuTree()
  const subcategories = children.get(category.id) ?? []
  // Looked up among this category's own children only; an id that isn't there counts as none open.
  const open = subcategories.find(({ id }) => id === shown.subcategory)
  const products = offered.get(open?.id ?? category.id) ?? []
  const units = unitsByProduct(cart.lines)
  // An open sub-category without products doesn't end here, as it still needs the tile that leads
  // back.
  if (!open && !subcategories.length && !products.length)
    return html`<p class="col-span-full py-16 text-center opacity-70">Sin productos en esta categoría</p>`
  // `guard` compares its list by identity and skips a tile for which nothing in it has changed: a
  // first unit of one dish redraws that tile alone. Whatever else a product tile comes to depend
  // on must join the list, and a product changed in place would not be noticed.
  return html`
    ${open ? backTile(category.nombre, open.nombre) : subcategories.map(subcategoryTile)}
    ${repeat(
      products,
      product => product.id,
      product => {
        const count = units.get(product.id) ?? 0
        return guard([product, count, restaurant.modifiers, currency().code], () =>
          productTile(product, count),
        )
      },
    )}
    <p class="col-span-full py-2 text-center text-xs opacity-70">Fin de sección</p>`
}

// ---------------------------------------------------------------- tiles

const tile = `relative flex min-h-24 flex-col justify-between gap-2 rounded-box border-2 bg-base-100 p-3 text-left leading-snug
  active:bg-base-300`
/** Off the screen a tile costs neither layout nor painting. */
const lazily = '[content-visibility:auto] [contain-intrinsic-height:auto_6rem]'

/**
 * The transparent border takes the same room as the coloured one, so a tile doesn't shift when it
 * is chosen.
 */
const edge = (isChosen: boolean) => (isChosen ? 'border-primary' : 'border-transparent')

const badge = (units: number) =>
  units ? html`<b class="badge badge-primary money" aria-label="${units} en el pedido">${units}</b>` : nothing

const productTile = (product: Product, units: number) => html`
  <button class="${tile} ${lazily} ${edge(units > 0)}" data-every-tap @click=${() => quickAddProduct(product.id)}>
    <span class="line-clamp-3 w-full text-sm font-medium break-words hyphens-auto">${product.nombre || 'Sin nombre'}</span>
    <span class="flex w-full items-center gap-1">
      <span class="money flex-1">${priceOf(product)}</span>
      ${
        product.modificadores_ids.length
          ? html`<span class="flex opacity-60" title="Con modificadores">${icon('tune')}</span>`
          : nothing
      }
      ${badge(units)}
    </span>
  </button>`

const backTile = (category: string, subcategory: string) => html`
  <button
    class="col-span-full flex min-h-14 items-center gap-3 rounded-box bg-base-100 px-4 py-2 text-left uppercase active:bg-base-300"
    @click=${clearQuickAddSubcategory}
  >
    ${icon('arrow_back')}
    <span class="min-w-0 flex-1 font-semibold">Volver a ${category}</span>
    <small class="min-w-0 opacity-70">EN: ${subcategory}</small>
  </button>`

function subcategoryTile({ id, nombre }: Category) {
  const count = menuTree().offered.get(id)?.length ?? 0
  // Only products picked singly mark the folder; the dishes inside a set menu don't.
  const isChosen = cart.lines.some(line => isProduct(line) && line.product.categoria_id === id)
  return html`<button class="${tile} ${edge(isChosen)}" @click=${() => setQuickAddSubcategory(id)}>
    <span class="flex w-full items-start gap-2 text-sm font-semibold">
      ${icon('folder', 'opacity-70')} <span class="min-w-0 flex-1 break-words">${nombre}</span>
    </span>
    <small class="opacity-70">${count} ${count === 1 ? 'ítem' : 'ítems'}</small>
  </button>`
}

/** Set menus of another hour come last: guests who sat down in time still get theirs at the till. */
function setMenus(menus: SetMenu[]) {
  const offered = offeredMenus()
  // Compares objects, not ids: `offeredMenus` has to hand out the very objects of the restaurant's
  // list, or a menu would appear twice. From A, B and C with only C offered come C, A, B, and all
  // three can be tapped.
  const others = menus.filter(menu => !offered.includes(menu))
  return [...offered, ...others].map(menu => {
    const { id, nombre, precio_base } = menu
    // Counts lines and not quantities, since one more menu becomes a line of its own: three of the
    // same make the badge 3.
    const units = menusInCart().filter(({ menu_id }) => menu_id === id).length
    return html`<button class="${tile} col-span-2 ${edge(units > 0)}" @click=${() => quickAddMenu(id)}>
      <span class="w-full font-semibold break-words">${nombre}</span>
      <span class="flex w-full items-center gap-2">
        <span class="money flex-1 text-lg">${formatPrice(precio_base)}</span>
        <small class="font-semibold ${others.includes(menu) ? 'opacity-70' : 'text-secondary'}">
          ${others.includes(menu) ? 'FUERA DE HORARIO' : 'MENÚ'}
        </small>
        ${badge(units)}
      </span>
    </button>`
  })
}
