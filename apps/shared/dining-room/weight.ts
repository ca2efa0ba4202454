/** The weight of a product that is sold by it. */
import { html } from 'lit-html'
import { weighedPrice } from '../../../domain/orders/prices.ts'
import { currency, formatPrice } from '../currency.ts'
import { newForm, openForm, text } from '../kit/index.ts'
import type { Product } from './records.ts'

/** Returns the grams and what they cost, and nothing when the person leaves it. */
export async function askWeight(product: Product) {
  const form = newForm('weight', { grams: '' })
  // "1,25" would be a gram or a kilo and a quarter: nobody guesses which
  const grams = () => (/^\s*\d+\s*$/.test(form.values.grams) ? Number(form.values.grams) : 0)
  const price = () => weighedPrice(product, grams(), currency().decimals)
  const isConfirmed = await openForm(form, {
    title: product.nombre,
    size: 'small',
    button: 'Confirmar',
    fields: () => html`
      <p class="opacity-70">${formatPrice(product.precio_por_kg)} / ${product.unidad_peso || 'kg'}</p>
      ${text(form, 'grams', {
        label: 'Peso en gramos',
        placeholder: '250',
        keyboard: 'numeric',
        atOnce: true,
        required: 'Escribe el peso.',
        check: () => (grams() > 0 ? undefined : 'Escribe los gramos, solo con cifras: 1250 es 1,25 kg.'),
      })}
      <p class="flex items-baseline justify-between">
        Precio <output class="money text-3xl">${formatPrice(price())}</output>
      </p>`,
  })
  return isConfirmed && { grams: grams(), price: price() }
}
