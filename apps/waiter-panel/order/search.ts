/** The product search over the order view. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { fold } from '../../../domain/fold.ts'
import { unitsByProduct } from '../../shared/dining-room/cart-lines.ts'
import { picture, priceOf } from '../../shared/dining-room/product-look.ts'
import type { Product } from '../../shared/dining-room/records.ts'
import { categoryOf, restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { iconButton } from '../../shared/icon.ts'
import { dialogBox, less, more, openLayer } from '../../shared/kit/index.ts'
import { page } from '../state.ts'
import { addToCart } from './cart.ts'

/**
 * The raw text of the search field, kept outside searchScreen so that it outlasts a redraw. The
 * input handler writes it on every keystroke, and found folds it only when it filters.
 */
let typed = ''
/**
 * Does nothing until openProductSearch replaces it with what openLayer returns, so
 * closeProductSearch may be called before any search was opened.
 */
let close = () => {}

/**
 * Empties the text before the layer opens, so a new search starts with the prompt and not with the
 * results of the last one.
 */
export function openProductSearch() {
  typed = ''
  close = openLayer(searchScreen)
}

/**
 * Looks up close at the moment of the call, because each opening assigns a new one.
 */
export const closeProductSearch = () => close()

/** The search stays open for the next product. */
export const _searchAddToCart = addToCart

function found() {
  // The typed text and the product names go through the same fold, otherwise the two could not be
  // compared alike.
  const text = fold(typed)
  // Only an explicit false in activo hides a product; a missing value leaves it in. The cut comes
  // after the filter, so 35 matches show the first 20 in the restaurant's own order.
  return restaurant.products
    .filter(product => product.activo !== false && fold(product.nombre ?? '').includes(text))
    .slice(0, 20)
}

const searchScreen = () =>
  dialogBox(
    {
      title: 'Buscar producto',
      close: closeProductSearch,
      look: 'm-0 h-dvh max-h-none w-screen max-w-none bg-base-200',
    },
    html`<div class="flex h-full flex-col">
      <header class="mx-auto flex w-full max-w-2xl items-center gap-1 bg-base-100 p-2">
        ${iconButton('arrow_back', 'Volver', closeProductSearch)}
        <input
          class="input input-lg flex-1"
          type="search"
          placeholder="Buscar producto..."
          aria-label="Buscar producto"
          autocomplete="off"
          autocorrect="off"
          spellcheck="false"
          autofocus
          @input=${({ target }: Event) => {
            typed = (target as HTMLInputElement).value
            redraw()
          }}
        >
      </header>
      <ul class="mx-auto grid w-full max-w-2xl flex-1 auto-rows-min gap-2 overflow-y-auto p-3">
        ${results(unitsByProduct(page.cart.lines, page.course))}
      </ul>
    </div>`,
  )

function results(units: Map<string, number>) {
  // An empty text is contained in every name, so without this check the untouched search would
  // list products nobody asked for.
  if (!typed) return message('Escribe para buscar un producto')
  const products = found()
  if (!products.length) return message('No se encontraron productos')
  // Keyed by product id, so that a row keeps its own elements when the next keystroke changes
  // which products are found.
  return repeat(
    products,
    product => product.id,
    product => result(product, units.get(product.id) ?? 0),
  )
}

const message = (words: string) => html`<li class="py-16 text-center opacity-70">${words}</li>`

/**
 * With 0 units the row has neither the outline nor the count and the button to take one off.
 * Taking one off is addToCart with -1, and a product without a known category falls back to a
 * general icon.
 */
function result(product: Product, units: number) {
  const category = categoryOf(product.categoria_id)
  const name = product.nombre || 'Sin nombre'
  return html`<li class="flex items-center gap-1 rounded-box bg-base-100 pr-2 ${units ? 'outline-2 outline-primary' : ''}">
    <button
      class="flex min-w-0 flex-1 items-center gap-3 p-2 text-left"
      data-every-tap
      @click=${() => _searchAddToCart(product.id, 1)}
    >
      ${picture(product, category?.icono || 'restaurant', 'size-14 shrink-0 rounded-field')}
      <span class="min-w-0 leading-tight">
        <b class="block font-medium">${name}</b>
        <small class="opacity-70">${category?.nombre}</small>
        <span class="money block text-sm">${priceOf(product)}</span>
      </span>
    </button>
    ${
      units
        ? html`${less({ words: `Quitar ${name}`, take: () => _searchAddToCart(product.id, -1) })}
            <b class="money min-w-6 text-center">${units}</b>`
        : nothing
    }
    ${more({ words: `Añadir ${name}`, take: () => _searchAddToCart(product.id, 1) })}
  </li>`
}
