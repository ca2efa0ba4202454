/** A dish in the menu: what it looks like, what it is, what it costs. */
import { html, nothing } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { patiently } from '../../shared/toast.ts'
import { addToSharedCart } from '../cart/add.ts'
import { bringSheets } from '../later.ts'
import { type Product, page } from '../state.ts'
import { groupsOf, isWeighed, priceOf } from './offer.ts'
import { dishPhoto } from './photo.ts'

/**
 * Waits for the sheets if they have not arrived yet; once they are loaded, `import()` gives back
 * the same module. The id is enough, since `showProductDetails` finds the dish in `page.products`
 * itself.
 */
const showDetails = async ({ id }: Product) => (await patiently(bringSheets())).showProductDetails(id)

/** Cards are equally high: the way to a category far below is known before its dishes have been drawn. */
export const dishCard = (product: Product, isFound: boolean, addedBy: string | undefined) => html`
  <li ?hidden=${!isFound} class="relative flex h-[8.75rem] gap-3 overflow-hidden rounded-box bg-base-100 p-2.5 [content-visibility:auto]">
    <div class="flex min-w-0 flex-1 flex-col pl-1">
      <button
        class="line-clamp-2 text-start text-[1.0625rem] leading-snug font-semibold wrap-anywhere after:absolute after:inset-0"
        dir="auto"
        @click=${() => showDetails(product)}
      >${product.nombre}</button>
      <p class="mt-0.5 text-sm leading-snug opacity-75 wrap-anywhere ${addedBy || isWeighed(product) ? 'line-clamp-1' : 'line-clamp-2'}" dir="auto">
        ${product.descripcion}
      </p>
      ${addedBy ? html`<p class="truncate text-sm font-medium text-success">✓ Añadido por ${addedBy}</p>` : nothing}
      <p class="mt-auto text-lg leading-tight font-bold">
        ${priceOf(product)}
        ${isWeighed(product) && product.activo ? html`<small class="block text-sm font-medium">Pídelo al camarero</small>` : nothing}
      </p>
    </div>
    ${dishPhoto(product, `rounded-field ${product.imagen_url ? 'h-full w-[min(7.5rem,36%)]' : 'h-14 w-14'}`)}
    ${product.activo ? (isWeighed(product) ? nothing : addButton(product)) : soldOut}
  </li>`

/**
 * Takes the corner of the add button. `dishCard` tests `activo` first, so a weighed dish that has
 * sold out gets this badge too, and no hint about the waiter.
 */
const soldOut = html`<span class="badge absolute right-2.5 bottom-2.5 font-semibold">Agotado</span>`

/** Keeps the place of a dish. */
export const dishToCome = html`<li class="h-[8.75rem]"></li>`

/** Where there is something to choose, the sheet opens first. */
const addButton = (product: Product) => html`
  <button
    class="btn btn-circle btn-primary absolute right-1.5 bottom-1.5 size-12 border-3 border-base-100"
    aria-label="Añadir ${product.nombre}"
    @click=${() =>
      groupsOf(product).length
        ? showDetails(product)
        : addToSharedCart({ producto_id: product.id, opciones: [], nota: '', cantidad: 1 })}
  >${icon('add', 'text-2xl')}</button>`

/**
 * There is no add button here: a tap opens the sheet, and its foot tells whether the dish can be
 * ordered.
 */
export const featuredCard = (product: Product) => html`
  <li class="w-56 shrink-0 snap-start">
    <button class="flex h-full w-full flex-col overflow-hidden rounded-box bg-base-100 text-start" @click=${() => showDetails(product)}>
      ${dishPhoto(product, product.imagen_url ? 'aspect-[3/2] w-full' : 'h-20 w-full')}
      <span class="line-clamp-2 px-3 py-2.5 leading-snug font-semibold wrap-anywhere" dir="auto">${product.nombre}</span>
    </button>
  </li>`

/** The others at the table who have the dish in the cart, by its id. */
export function addedByOthers() {
  // Made once per drawing by `dishes`, so that a card needs no search through the cart, just a
  // lookup by its product id.
  const names = new Map<string, string>()
  for (const { comensal_id, item_data } of page.now.carrito) {
    const id = item_data.producto_id
    // Becomes `false` for the diner's own lines and `undefined` when nobody at the table has that
    // id. The next line skips both, together with lines that have no product id.
    const diner = comensal_id !== page.now.yo && page.now.comensales.find(one => one.id === comensal_id)
    if (!id || !diner) continue
    // The names of a dish are kept as one text, so they are split before another is added. The
    // `Set` stops a diner with two lines of the same dish from being named twice: Ana, then Luis,
    // then Ana again gives "Ana, Luis".
    const before = names.get(id)?.split(', ') ?? []
    names.set(id, [...new Set([...before, diner.nombre])].join(', '))
  }
  // A dish that nobody else has added is missing from the map, so `get` gives `undefined` and its
  // card leaves the line out.
  return names
}
