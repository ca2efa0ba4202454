/** The small picture beside a line: of a set menu its first dish that has one. The restaurant's logo where there is none. */
import { html } from 'lit-html'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { photo } from '../../shared/kit/photo.ts'
import logo from '../../shared/logo.svg'
import { page, productOf } from '../state.ts'

export function linePicture(line: OrderLine) {
  const picture = [line, ...(line.subItems ?? [])].map(one => productOf(one)?.imagen_url).find(Boolean)
  return html`<span class="relative block size-12 shrink-0 overflow-hidden rounded-field bg-base-200">
    ${photo(picture || page.restaurant?.logo_url || logo)}
  </span>`
}
