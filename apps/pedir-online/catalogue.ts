/** The menu: a bar of categories, and what each of them has. */
import { html, nothing } from 'lit-html'
import { isForSale } from '../../domain/web-orders.ts'
import { formatPrice } from '../shared/currency.ts'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { photo } from '../shared/kit/photo.ts'
import { addToCart } from './cart.ts'
import { type Category, type Product, page } from './state.ts'

export const catalogue = () => {
  // Dishes that are not for sale are dropped at each draw, not from page.products. A category
  // whose dishes are all dropped keeps its button in the bar and shows the line about having none.
  const offered = page.products.filter(
    product => product.categoria_id === page.selectedCat && isForSale(product),
  )
  return html`
    ${page.categories.length ? bar() : nothing}
    <section id="products" class="grid scroll-mt-16 content-start gap-3 p-4 sm:grid-cols-2">
      ${
        offered.length
          ? offered.map(card)
          : html`<p class="col-span-full py-16 text-center opacity-75">Sin productos en esta categoria</p>`
      }
    </section>`
}

/**
 * The bar sticks to the top while the dishes scroll beneath it. Its height is about 62 px at the
 * usual text size: 44 for a button, 16 of padding and 2 of border. The scroll margin of 64 on the
 * products section leaves room for it, so a taller bar needs a larger margin there.
 */
const bar = () => html`
  <nav
    class="sticky top-0 z-10 flex gap-2 overflow-x-auto border-y border-base-300 bg-base-100 px-4 py-2 [scrollbar-width:none]"
    aria-label="Categorías"
  >
    ${page.categories.map(categoryButton)}
  </nav>`

/**
 * The button is taken from currentTarget during the click, as the browser clears that property
 * once the event is over and select still needs the element in a later frame.
 */
const categoryButton = (category: Category) => {
  const isSelected = category.id === page.selectedCat
  return html`<button
    class="btn h-11 max-w-56 shrink-0 rounded-full px-4 font-medium ${isSelected ? 'btn-primary' : ''}"
    aria-pressed=${isSelected}
    @click=${({ currentTarget }: Event) => select(category.id, currentTarget as HTMLElement)}
  ><span class="truncate">${category.nombre}</span></button>`
}

/**
 * Scrolling waits for the next frame, so that it is measured on the dishes of the new category,
 * whose list may be much shorter. The tapped button moves to the middle of the bar, which brings
 * its neighbours into view; vertically, nearest moves the page no further than needed.
 */
function select(id: string, button: HTMLElement) {
  page.selectedCat = id
  redraw()
  requestAnimationFrame(() => {
    button.scrollIntoView({ block: 'nearest', inline: 'center' })
    document.getElementById('products')?.scrollIntoView({ block: 'nearest' })
  })
}

/** A tap anywhere on it takes one. */
const card = ({ id, nombre, descripcion, precio_base, imagen_url, opciones }: Product) => {
  // Counts the bought line alone, as a tap adds to that one and not to a prize of the same dish.
  // It is undefined when the dish is not in the cart, and a line is removed rather than kept at 0,
  // so the badge shows either a plus or at least 1.
  const units = page.cart.find(line => line.id === id && !line._canje)?.qty
  return html`<button
    class="relative flex min-h-24 cursor-pointer items-stretch gap-3 rounded-box bg-base-100 p-3 text-left shadow-sm active:bg-base-300 ${units ? 'ring-2 ring-primary' : ''}"
    aria-label="Añadir ${[nombre, ...opciones, formatPrice(precio_base)].join(', ')}"
    data-every-tap
    @click=${() => addToCart(id)}
  >
    <span class="flex min-w-0 grow flex-col">
      <b class="line-clamp-3 leading-tight font-semibold wrap-anywhere">${nombre}</b>
      <span class="mt-0.5 line-clamp-2 text-sm leading-snug wrap-anywhere opacity-75">${descripcion}</span>
      <span class="mt-auto pt-1 text-sm wrap-anywhere">
        <b class="text-base font-semibold tabular-nums">${formatPrice(precio_base)}</b> ${opciones.join(', ')}
      </span>
    </span>
    <span class="relative grid size-20 shrink-0 place-items-center self-center rounded-field bg-base-200">
      ${icon('restaurant', 'text-3xl opacity-30')} ${imagen_url ? photo(imagen_url) : nothing}
      <span class="absolute -right-1.5 -bottom-1.5 grid size-9 place-items-center rounded-full bg-primary text-xl text-primary-content shadow">
        ${units ? html`<b class="text-base tabular-nums">${units}</b>` : '+'}
      </span>
    </span>
  </button>`
}
