/** The small picture beside a line: of a set menu its first dish that has one. The restaurant's logo where there is none. */
import { html } from 'lit-html'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { photo } from '../../shared/kit/index.ts'
import logo from '../../shared/logo.svg'
import { page } from '../state.ts'

export function dishPicture(line: OrderLine) {
  const pictures = [line, ...(line.subItems ?? [])].map(
    ({ producto_id }) => page.products.find(({ id }) => id === producto_id)?.imagen_url,
  )
  const picture = pictures.find(Boolean)
  return html`<span class="relative block size-12 shrink-0 overflow-hidden rounded-field bg-base-200">
    ${photo(picture || page.restaurant?.logo_url || logo)}
  </span>`
}
