/** The dishes of the category shown: pictures in two columns, or many small tiles in the compact layout. */
import { html, noChange, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { currency, formatPrice } from '../../shared/currency.ts'
import { isProduct, unitsByProduct } from '../../shared/dining-room/cart-lines.ts'
import { narrow, picture, priceOf } from '../../shared/dining-room/product-look.ts'
import type { Category, Product, SetMenu } from '../../shared/dining-room/records.ts'
import { categoryOf, menuTree, restaurant } from '../../shared/dining-room/restaurant.ts'
import { offeredMenus } from '../../shared/dining-room/set-menus/menus.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { less } from '../../shared/kit/index.ts'
import { handleMenuClick } from '../set-menus/builder.ts'
import { page, setMenusCategory } from '../state.ts'
import { addToCart } from './cart.ts'
import { clearWaiterSubcategory, openSubcategory, setWaiterSubcategory } from './menu-tree.ts'
import { openEspecialSheet } from './special-dish.ts'

export function productGrid(compact: boolean) {
  // An open sub-category wins over its parent, and a change of either starts the drawing afresh.
  // This must come before dishes is called, which goes by the counters in drawn.
  const category = page.subcategoryId ?? page.categoryId
  if (category !== drawn.category) beginCategory(category)
  return html`
  <main
    id="product-grid"
    class="grid flex-1 auto-rows-min overflow-y-auto overscroll-contain contain-strict
      ${compact ? 'grid-cols-3 gap-1.5 p-1.5 sideways:grid-cols-6' : 'grid-cols-2 gap-2 p-2 pt-0.5 short:gap-1.5 short:pt-0 sideways:grid-cols-4'}"
    @scroll=${lookAhead}
  >
    ${page.categoryId === setMenusCategory ? setMenus(compact) : dishes(compact)}
  </main>`
}

/**
 * A long category answers the tap at once: some dishes come with every frame, from the top down, and no more than the waiter
 * is about to see. They take the tiles of the category before, which stand for their old dishes until then: to make tiles, or
 * to take them away, costs more than all the rest.
 */
const drawn = { category: null as string | null, dishes: 0, wanted: 0, tiles: 0, old: 0, isNew: false }

function beginCategory(category: string | null) {
  // No more than 24 tiles are carried over: after 60 drawn dishes, tiles and old both become 24.
  // Those tiles keep their old contents until soFar reaches them.
  const [tiles, old] = [drawn.tiles, drawn.dishes].map(count => Math.min(count, atFirst))
  // isNew is worked out before the assignment overwrites drawn.category, so it looks at the
  // category before. It stays false for the first category of all, which has no predecessor whose
  // tiles could stand in.
  Object.assign(drawn, { category, dishes: 0, wanted: atFirst, tiles, old, isNew: drawn.category !== null })
}

/** The contents of each tile: a dish, for now what it shows already, or nothing any more. */
function soFar(products: Product[], atOnce: number): (Product | typeof noChange | null)[] {
  // Going from 8 dishes to 10 with atOnce 3, the first call draws none and keeps 8 old tiles; the
  // next ones draw 3, 6, 9 and 10. Going from 12 to 2, the second call draws both, and then old
  // falls from 12 to 6 and to 2, emptying the tiles left over.
  const wanted = Math.min(drawn.wanted, products.length)
  // in the first frame after another category all around them changes
  if (drawn.isNew) drawn.isNew = false
  else if (drawn.dishes < wanted) drawn.dishes = Math.min(drawn.dishes + atOnce, wanted)
  else drawn.old -= 2 * atOnce
  drawn.tiles = Math.max(drawn.tiles, drawn.dishes)
  // Once all is drawn, each later call still lowers old, and this lifts it back to the number of
  // dishes, so it settles there.
  drawn.old = Math.max(drawn.old, drawn.dishes)
  // Asks for another drawing while dishes are due or old contents remain. When both are done it
  // stops, or the view would redraw without end.
  if (drawn.dishes < wanted || drawn.old > drawn.dishes) redraw()
  // Tiles beyond the dishes stay in the list, as noChange while they show old contents and as null
  // once they are emptied and hidden, so the next category can take them over.
  const others = Array.from({ length: drawn.tiles - drawn.dishes }, (_, place) =>
    drawn.dishes + place < drawn.old ? noChange : null,
  )
  return [...products.slice(0, drawn.dishes), ...others]
}

/** Of a long category: what is on two screens, whatever the screen. */
const atFirst = 24

/** Draws as far as the waiter has scrolled, and a screen beyond. */
function lookAhead({ currentTarget }: Event) {
  const { scrollTop, clientHeight, scrollHeight } = currentTarget as Element
  const count = menuTree().offered.get(page.subcategoryId ?? page.categoryId ?? '')?.length ?? 0
  // The share of the content down to one screen below the visible part, in dishes. With 60 dishes,
  // scrollTop 600, clientHeight 800 and scrollHeight 4000 it is 60 times 2200 / 4000, so 33. It
  // works because placeFor gives the undrawn dishes an estimated height, so that scrollHeight
  // stands for the whole category.
  const wanted = Math.ceil((count * (scrollTop + 2 * clientHeight)) / scrollHeight)
  // Within a category wanted only grows, so scrolling back up takes no dishes away, and no redraw
  // is asked for once it covers the whole list.
  if (wanted <= drawn.wanted || drawn.wanted >= count) return
  drawn.wanted = wanted
  redraw()
}

/** Holds the place of the dishes that are still to be drawn. */
const placeFor = (dishes: number, compact: boolean) =>
  dishes > 0
    ? html`<div class="col-span-full" style="height:${compact ? Math.ceil(dishes / 3) * 4.5 : Math.ceil(dishes / 2) * 6}rem"></div>`
    : nothing

function dishes(compact: boolean) {
  const { children, offered } = menuTree()
  const subcategory = openSubcategory()
  // Without an open sub-category, or when its id no longer belongs to the category shown, the
  // dishes of the category itself appear.
  const shown = subcategory?.id ?? page.categoryId ?? ''
  const units = unitsByProduct(page.cart.lines, page.course)
  const tile = compact ? smallTile : card
  const products = offered.get(shown) ?? []
  const icono = categoryOf(shown)?.icono || 'restaurant'
  // soFar must run before placeFor, which reads the drawn.dishes that it has just advanced. guard
  // skips a tile while its listed values are identical, so a product altered in place without
  // becoming a new object would keep its old look, and anything else a tile comes to depend on
  // belongs in that list.
  return html`
    ${subcategory ? backTile(subcategory) : children.get(shown)?.map(child => subcategoryTile(child, compact))}
    ${soFar(products, compact ? 12 : 3).map(product => {
      if (product === noChange) return noChange
      const count = (product && units.get(product.id)) ?? 0
      return guard([product, count, icono, tile, restaurant.modifiers, currency().code], () =>
        tile(product, count, icono),
      )
    })}
    ${placeFor(products.length - drawn.dishes, compact)}
    ${compact ? specialDishTile('Plato especial') : specialDishTile('Añadir plato especial')}
    ${compact ? nothing : html`<p class="col-span-full py-3 text-center text-xs opacity-70">Fin de sección</p>`}`
}

// ---------------------------------------------------------------- products

/** Off the screen a tile costs neither layout nor painting. */
const lazily = '[content-visibility:auto]'

/** The theme's card looks for what is in it whenever that changes. */
const stack = 'relative flex flex-col rounded-box'

/**
 * A null product hides the card but leaves its contents standing through noChange, which spares
 * building them again when a dish takes the tile.
 */
const card = (product: Product | null, units: number, icono: string) => html`
  <article
    class="${stack} bg-base-100 ${lazily} [contain-intrinsic-height:auto_5.5rem] ${units ? 'outline-2 outline-primary' : ''}"
    ?hidden=${!product}
  >
    ${product ? dish(product, units, icono) : noChange}
  </article>`

/**
 * The whole button adds one; the minus and the badge follow it as siblings, because a button may
 * not hold another button.
 */
const dish = (product: Product, units: number, icono: string) => html`
  <button
    class="${stack} flex-1 p-2 pb-1.5 text-left active:bg-base-200 short:pt-1.5 short:pb-1"
    aria-label="Añadir ${product.nombre || 'Sin nombre'}"
    data-every-tap
    @click=${() => addToCart(product.id, 1)}
  >
    <span class="flex min-h-10 items-center gap-2">
      ${picture(product, icono, 'size-10 shrink-0 rounded-field @max-[21rem]:hidden')}
      <span class="line-clamp-2 min-w-0 text-sm leading-tight font-medium break-words ${units ? '@max-[21rem]:pr-5' : ''}">${product.nombre || 'Sin nombre'}</span>
    </span>
    <span class="mt-auto flex items-center justify-end gap-1.5">
      <span class="money ${units ? 'text-sm' : ''}">${priceOf(product)}</span>
      <span class="btn btn-circle btn-primary size-8 text-xl ${units ? '' : 'btn-soft'}">+</span>
    </span>
  </button>
  ${units ? html`${fewer(product, units)} ${badge(units)}` : nothing}`

/** Lies in the corner of the card: whoever taps its middle twice wants two. */
const fewer = (product: Product, units: number) => html`
  <span class="pointer-events-none absolute bottom-1.5 left-1.5 short:bottom-1 flex items-center">
    ${less({
      words: `Quitar ${product.nombre}`,
      take: () => addToCart(product.id, -1),
      look: 'pointer-events-auto relative size-8 after:absolute after:-inset-x-1.5 after:-top-2 after:-bottom-1.5',
    })}
    <b class="money min-w-5 text-center text-sm @max-[21rem]:hidden">${units}</b>
  </span>`

const badge = (units: number) => html`
  <span class="badge badge-primary money pointer-events-none absolute top-1 left-7 px-1.5 @max-[21rem]:right-1 @max-[21rem]:left-auto" aria-hidden="true">${units}</span>`

/**
 * content-visibility clips what sticks out of its box, so a tile with units, whose badge hangs
 * over the corner, goes without it. A hidden tile may have a null product, hence the check on
 * click.
 */
const smallTile = (product: Product | null, units: number) => html`
  <button
    class="${narrow} relative grid min-h-16 place-items-center rounded-box bg-base-100 text-center active:bg-base-300
      ${units ? 'outline-2 outline-primary' : `${lazily} [contain-intrinsic-height:auto_4rem]`}"
    ?hidden=${!product}
    data-every-tap
    @click=${() => product && addToCart(product.id, 1)}
  >
    <span class="line-clamp-4 w-full">${product ? product.nombre || 'Sin nombre' : noChange}</span>
    ${units ? html`<span class="badge badge-primary money absolute -top-2 -right-1">${units}</span>` : nothing}
  </button>`

// ---------------------------------------------------------------- the other tiles

const tile =
  'flex min-h-16 flex-col justify-center gap-1 rounded-box border-2 bg-base-100 p-2 text-left break-words hyphens-auto active:bg-base-200'

const backTile = (subcategory: Category) => html`
  <button class="${tile} col-span-full border-base-300" @click=${clearWaiterSubcategory}>
    <span class="flex items-center gap-1 text-sm font-semibold uppercase">
      ${icon('arrow_back')} Volver a ${categoryOf(page.categoryId)?.nombre}
    </span>
    <small class="uppercase opacity-70">EN: ${subcategory.nombre}</small>
  </button>`

function subcategoryTile({ id, nombre }: Category, compact: boolean) {
  const count = menuTree().offered.get(id)?.length ?? 0
  // isProduct comes first, as product is read only from lines that pass it. Lines of all courses
  // count here, while the numbers on the dishes are asked for the course at hand.
  const chosen = page.cart.lines.some(line => isProduct(line) && line.product.categoria_id === id)
  return html`<button
    class="${tile} ${chosen ? 'border-primary' : 'border-base-300'}"
    @click=${() => setWaiterSubcategory(id)}
  >
    <span class="${compact ? 'text-xs' : 'text-sm'} leading-tight font-semibold">
      ${icon('folder', 'align-middle opacity-70')} ${nombre}
    </span>
    <small class="opacity-70">${count} ${count === 1 ? 'ítem' : 'ítems'}</small>
  </button>`
}

const specialDishTile = (words: string) => html`
  <button
    class="grid min-h-16 place-content-center place-items-center gap-1 rounded-box border-2 border-dashed
      border-base-300 p-2 text-center text-sm font-medium"
    @click=${openEspecialSheet}
  >
    ${icon('star', 'text-warning')} ${words}
  </button>`

function setMenus(compact: boolean) {
  // The menu cards replace the dish template, and lit-html drops its tiles with it. With 0 here
  // the next category starts without any to take over; otherwise soFar would still count the tiles
  // that are gone, and hidden empty ones would be built for them.
  drawn.tiles = 0
  const offered = offeredMenus()
  return offered.length
    ? offered.map(menu => setMenuCard(menu, compact))
    : html`<p class="col-span-full py-16 text-center opacity-70">No hay menús dinámicos activos.</p>`
}

/**
 * wide is the compact flag: in that grid of narrow columns a menu takes the whole row.
 */
const setMenuCard = ({ id, nombre, precio_base, menu_pases }: SetMenu, wide: boolean) => html`
  <button
    class="card gap-2 bg-base-100 p-4 text-left active:bg-base-200 ${wide ? 'col-span-full' : ''}"
    @click=${() => handleMenuClick(id)}
  >
    <span class="flex items-center gap-2 text-secondary">
      ${icon('menu_book')} <small class="font-semibold">${menu_pases.length} PASES</small>
    </span>
    <span class="flex-1 leading-snug font-semibold">${nombre}</span>
    <span class="flex items-baseline gap-2">
      <small class="opacity-70">Desde</small> <span class="money text-lg">${formatPrice(precio_base)}</span>
    </span>
  </button>`
