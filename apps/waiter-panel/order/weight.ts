/** The weight of a product that is sold by it. */
import { html, nothing } from 'lit-html'
import { weighedPrice } from '../../../domain/orders/prices.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { modal } from '../../shared/modal.ts'
import type { Product } from '../records.ts'
import { page } from '../state.ts'

export interface Weighing {
  product: Product
  grams: number
  /** It was confirmed without a weight. */
  refused: boolean
}

/**
 * A weighing starts at 0 grams, which confirmWeight refuses, so a product cannot reach the cart
 * before a weight is typed.
 */
export function askWeight(product: Product) {
  page.weighing = { product, grams: 0, refused: false }
  page.dialog = 'weight'
  redraw()
}

function closeWeightDialog() {
  page.weighing = null
  page.dialog = null
  redraw()
}

/**
 * The dialog's preview and the cart line both take their price from here, so what the waiter sees
 * is what the line carries.
 */
const priceOf = ({ product, grams }: Weighing) => weighedPrice(product, grams, currency().decimals)

/** Every weighing is a line of its own. */
function confirmWeight(event: Event) {
  // Without this the browser would submit the form itself and leave the page.
  event.preventDefault()
  const { weighing, course } = page
  if (!weighing) return
  if (weighing.grams > 0) {
    // The weight is not the quantity: 250 grams go in as quantity 1 with _pesoGramos 250, and the
    // price for that weight is fixed on the line. No equal line is looked for, so weighing the
    // same product twice gives two lines.
    page.cart.lines.push({
      product: weighing.product,
      quantity: 1,
      course,
      modifiers: [],
      _pesoGramos: weighing.grams,
      _precioOverride: priceOf(weighing),
    })
    return closeWeightDialog()
  }
  // An empty field gets this far because the browser does not apply min to it. The mark stays
  // until the next input, whose handler clears it.
  weighing.refused = true
  ;(event.target as HTMLFormElement).querySelector('input')?.focus()
  redraw()
}

/**
 * Typing changes the weighing in place and redraws, so the price follows each digit. An emptied
 * field gives NaN, which becomes 0 grams. The confirm button stands outside the form and is tied
 * to it by the id "weight", so it and the Enter key both go through confirmWeight.
 */
export function weightDialog() {
  const { weighing } = page
  if (!weighing) return nothing
  const { product, refused } = weighing
  return modal({
    title: product.nombre,
    close: closeWeightDialog,
    size: 'small',
    body: html`<form id="weight" class="grid gap-4" @submit=${confirmWeight}>
      <p class="opacity-70">${formatPrice(product.precio_por_kg)} / ${product.unidad_peso || 'kg'}</p>
      <label class="grid gap-2">
        Peso en gramos
        <input
          class="input input-xl money w-full text-center ${refused ? 'input-error' : ''}"
          type="number"
          inputmode="numeric"
          min="1"
          placeholder="250"
          autofocus
          aria-invalid=${refused}
          @input=${({ target }: Event) => {
            weighing.grams = Math.round((target as HTMLInputElement).valueAsNumber) || 0
            weighing.refused = false
            redraw()
          }}
        >
      </label>
      <p class="flex items-baseline justify-between">
        Precio <output class="money text-3xl">${formatPrice(priceOf(weighing))}</output>
      </p>
    </form>`,
    actions: html`
      <button class="btn btn-lg" @click=${closeWeightDialog}>Cancelar</button>
      <button class="btn btn-primary btn-lg flex-1" form="weight">Confirmar</button>`,
  })
}
