/** The small picture of a dish beside its line; the restaurant's logo where there is none. */
import { html } from 'lit-html'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { photo } from '../../shared/kit/index.ts'
import logo from '../../shared/logo.svg'
import { page } from '../state.ts'

export function dishPicture({ producto_id }: OrderLine) {
  const picture = page.products.find(({ id }) => id === producto_id)?.imagen_url
  return html`<span class="relative block size-12 shrink-0 overflow-hidden rounded-field bg-base-200">
    ${photo(picture || page.restaurant?.logo_url || logo)}
  </span>`
}
