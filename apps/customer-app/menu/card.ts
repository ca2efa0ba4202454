/** A dish in the menu: what it looks like, what it is, what it costs. */
import { html, nothing } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { addToSharedCart } from '../cart/add.ts'
import { type Product, page } from '../state.ts'
import { dishPhoto } from './photo.ts'
import { groupsOf, isWeighed, priceOf, showProductDetails } from './product.ts'

/** All are equally high: the way to a category far below is known before its dishes have been drawn. */
export const dishCard = (product: Product, addedBy: string | undefined) => html`
  <li class="relative flex h-[9.25rem] gap-3 overflow-hidden rounded-box bg-base-100 p-2.5 [content-visibility:auto]">
    ${dishPhoto(product, 'h-full w-[7.25rem] rounded-field')}
    <div class="flex min-w-0 flex-1 flex-col">
      <button
        class="line-clamp-2 text-start text-[1.0625rem] leading-snug font-semibold wrap-anywhere after:absolute after:inset-0"
        dir="auto"
        @click=${() => showProductDetails(product.id)}
      >${product.nombre}</button>
      <p class="mt-0.5 text-sm leading-snug opacity-75 wrap-anywhere ${addedBy ? 'line-clamp-1' : 'line-clamp-2'}" dir="auto">
        ${product.descripcion}
      </p>
      ${addedBy ? html`<p class="truncate text-sm font-medium text-success">✓ Añadido por ${addedBy}</p>` : nothing}
      <div class="mt-auto flex items-end justify-between gap-2">
        <span class="text-lg leading-none font-bold whitespace-nowrap ${isWeighed(product) ? '' : 'pb-2.5'}">
          ${priceOf(product)}
          ${isWeighed(product) ? html`<small class="mt-1 block text-sm font-normal">Pídelo al camarero</small>` : nothing}
        </span>
        ${isWeighed(product) ? nothing : addButton(product)}
      </div>
    </div>
  </li>`

/** Where there is something to choose, the sheet opens first. */
const addButton = (product: Product) => html`
  <button
    class="btn btn-circle btn-primary relative size-11"
    aria-label="Añadir ${product.nombre}"
    data-every-tap
    @click=${() =>
      groupsOf(product).length
        ? showProductDetails(product.id)
        : addToSharedCart({ producto_id: product.id, opciones: [], nota: '', cantidad: 1 })}
  >${icon('add', 'text-2xl')}</button>`

export const featuredCard = (product: Product) => html`
  <li class="w-56 shrink-0 snap-start">
    <button class="flex h-full w-full flex-col overflow-hidden rounded-box bg-base-100 text-start" @click=${() => showProductDetails(product.id)}>
      ${dishPhoto(product, 'aspect-[3/2] w-full')}
      <span class="line-clamp-2 px-3 py-2.5 leading-snug font-semibold wrap-anywhere" dir="auto">${product.nombre}</span>
    </button>
  </li>`

/** The others at the table who have the dish in the cart, by its id. */
export function addedByOthers() {
  const names = new Map<string, string>()
  for (const { comensal_id, item_data } of page.now.carrito) {
    const id = item_data.producto_id
    const diner = comensal_id !== page.now.yo && page.now.comensales.find(one => one.id === comensal_id)
    if (!id || !diner) continue
    const before = names.get(id)?.split(', ') ?? []
    names.set(id, [...new Set([...before, diner.nombre])].join(', '))
  }
  return names
}
