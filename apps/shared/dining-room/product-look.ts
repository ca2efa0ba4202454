/** How a product looks wherever it is offered. */
import { html } from 'lit-html'
import { priceWith } from '../../../domain/guest-lines.ts'
import { firstOptions } from '../../../domain/options.ts'
import { currency, formatPrice } from '../currency.ts'
import { icon } from '../icon.ts'
import type { Product } from './records.ts'
import { optionsOf } from './restaurant.ts'

/** Dishes sold by weight have a price for a unit of it, those of several sizes that of the first. */
export const priceOf = (product: Product) =>
  product.precio_tipo === 'peso'
    ? html`${formatPrice(product.precio_por_kg)}<small class="block leading-none">/${product.unidad_peso || 'kg'}</small>`
    : formatPrice(priceWith(firstOptions(optionsOf(product)), product, currency().decimals))

/** Behind the picture stands the sign of its category, for as long as there is no picture. */
export const picture = ({ imagen_url }: Pick<Product, 'imagen_url'>, icono: string, box: string) => html`
  <span class="${box} relative grid place-items-center overflow-hidden bg-base-300/50">
    ${icon(icono, 'text-2xl opacity-30')}
    <span class="absolute inset-0 bg-cover bg-center" style=${imagen_url ? `background-image:url(${JSON.stringify(imagen_url)})` : ''}></span>
  </span>`

/** Names in capitals that have little room. */
export const narrow =
  'px-0.5 py-2 text-xs leading-tight tracking-tighter font-semibold break-words hyphens-auto uppercase'
