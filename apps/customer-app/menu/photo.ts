/** The photo of a dish; in its place the restaurant's logo. Its box is there before it, so that nothing moves when it comes. */
import { html } from 'lit-html'
import { photo } from '../../shared/kit/photo.ts'
import logo from '../../shared/logo.svg'
import { type Product, page } from '../state.ts'

export const dishPhoto = ({ imagen_url }: Pick<Product, 'imagen_url'>, look: string) => html`
  <span class="relative block shrink-0 overflow-hidden ${imagen_url ? 'bg-base-200' : 'bg-primary/8'} ${look}">
    ${
      imagen_url
        ? photo(imagen_url)
        : html`<img
            class="absolute inset-0 m-auto h-1/2 w-1/2 object-contain opacity-50"
            src=${page.restaurant?.logo_url || logo}
            alt=""
            loading="lazy"
          >`
    }
  </span>`
