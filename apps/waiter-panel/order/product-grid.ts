/** The dishes of the category shown: pictures in two columns, or many small tiles in the compact layout. */

import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { keyed } from 'lit-html/directives/keyed.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { currency, formatPrice } from '../../shared/currency.ts'
import { isProduct, unitsByProduct } from '../../shared/dining-room/cart-lines.ts'
import { narrow, picture, priceOf } from '../../shared/dining-room/product-look.ts'
import type { Category, Product, SetMenu } from '../../shared/dining-room/records.ts'
import { categoryOf, menuTree } from '../../shared/dining-room/restaurant.ts'
import { offeredMenus } from '../../shared/dining-room/set-menus/menus.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { less } from '../../shared/kit/index.ts'
import { handleMenuClick } from '../set-menus/builder.ts'
import { page, setMenusCategory } from '../state.ts'
import { addToCart } from './cart.ts'
import { clearWaiterSubcategory, openSubcategory, setWaiterSubcategory } from './menu-tree.ts'
import { openEspecialSheet } from './special-dish.ts'

/** Every category has a grid of its own, which begins at its top. */
export function productGrid(compact: boolean) {
  const category = page.subcategoryId ?? page.categoryId
  if (category !== drawn.category) Object.assign(drawn, { category, products: 0 })
  return keyed(category, grid(compact))
}

const grid = (compact: boolean) => html`
  <main
    id="product-grid"
    class="grid flex-1 auto-rows-min overflow-y-auto overscroll-contain contain-strict
      ${compact ? 'grid-cols-3 gap-2 p-2 sideways:grid-cols-6' : 'grid-cols-2 gap-3 p-3 pt-1 sideways:grid-cols-4'}"
  >
    ${page.categoryId === setMenusCategory ? setMenus(compact) : dishes(compact)}
  </main>`

/** A long category answers the tap at once: some dishes come with every frame, from the top of the screen down. */
const drawn = { category: null as string | null, products: 0 }

function soFar(products: Product[], atOnce: number) {
  drawn.products += atOnce
  if (drawn.products < products.length) redraw()
  return products.slice(0, drawn.products)
}

function dishes(compact: boolean) {
  const { children, offered } = menuTree()
  const subcategory = openSubcategory()
  const shown = subcategory?.id ?? page.categoryId ?? ''
  const units = unitsByProduct(page.cart.lines, page.course)
  const tile = compact ? smallTile : card
  const icono = categoryOf(shown)?.icono || 'restaurant'
  return html`
    ${subcategory ? backTile(subcategory) : children.get(shown)?.map(child => subcategoryTile(child, compact))}
    ${repeat(
      soFar(offered.get(shown) ?? [], compact ? 18 : 4),
      product => product.id,
      product => {
        const count = units.get(product.id) ?? 0
        return guard([product, count, icono, tile, currency().code], () => tile(product, count, icono))
      },
    )}
    ${compact ? specialDishTile('Plato especial') : specialDishTile('Añadir plato especial')}
    ${compact ? nothing : html`<p class="col-span-full py-3 text-center text-xs opacity-70">Fin de sección</p>`}`
}

// ---------------------------------------------------------------- products

/** Off the screen a tile costs neither layout nor painting. */
const lazily = '[content-visibility:auto]'

const card = (product: Product, units: number, icono: string) => html`
  <article class="card relative bg-base-100 ${lazily} [contain-intrinsic-height:auto_10.5rem] sideways:[contain-intrinsic-height:auto_5.5rem] ${units ? 'outline-2 outline-primary' : ''}">
    <button
      class="card flex-1 overflow-hidden text-left active:bg-base-200"
      aria-label="Añadir ${product.nombre || 'Sin nombre'}"
      data-every-tap
      @click=${() => addToCart(product.id, 1)}
    >
      ${picture(product, icono, 'h-20 w-full sideways:hidden')}
      <span class="flex w-full flex-1 flex-col justify-between gap-1 p-3">
        <span class="line-clamp-2 text-sm leading-snug font-medium">${product.nombre || 'Sin nombre'}</span>
        <span class="flex items-center justify-between">
          <span class="money ${units ? 'text-sm' : ''}">${priceOf(product)}</span>
          <span class="btn btn-circle btn-primary size-8 text-xl ${units ? '' : 'btn-soft'}">+</span>
        </span>
      </span>
    </button>
    ${units ? html`${fewer(product, units)} ${badge(units)}` : nothing}
  </article>`

/** Lies over the card, left of its plus sign. */
const fewer = (product: Product, units: number) => html`
  <span class="pointer-events-none absolute right-11 bottom-3 flex items-center">
    ${less({
      words: `Quitar ${product.nombre}`,
      take: () => addToCart(product.id, -1),
      look: 'pointer-events-auto relative size-8 after:absolute after:-inset-2',
    })}
    <b class="money min-w-6 text-center">${units}</b>
  </span>`

const badge = (units: number) => html`
  <span class="badge badge-primary money pointer-events-none absolute top-2 right-2" aria-hidden="true">${units}</span>`

const smallTile = (product: Product, units: number) => html`
  <button
    class="${narrow} relative grid min-h-16 place-items-center rounded-box bg-base-100 text-center active:bg-base-300
      ${units ? 'outline-2 outline-primary' : `${lazily} [contain-intrinsic-height:auto_4rem]`}"
    data-every-tap
    @click=${() => addToCart(product.id, 1)}
  >
    <span class="line-clamp-4 w-full">${product.nombre || 'Sin nombre'}</span>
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
  const offered = offeredMenus()
  return offered.length
    ? offered.map(menu => setMenuCard(menu, compact))
    : html`<p class="col-span-full py-16 text-center opacity-70">No hay menús dinámicos activos.</p>`
}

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
