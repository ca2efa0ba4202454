/** The cart. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { isFree, shortOfFree } from '../../domain/delivery.ts'
import { sumMoney } from '../../domain/money.ts'
import { formatPrice } from '../shared/currency.ts'
import { photo } from '../shared/kit/photo.ts'
import { less, more } from '../shared/kit/step.ts'
import { openDialog } from '../shared/modal.ts'
import { amounts } from './amounts.ts'
import { addUnit, removeFromCart } from './cart.ts'
import { openCheckout } from './checkout/index.ts'
import {
  type CartLine,
  isDelivery,
  minimoDelivery,
  optionsOf,
  page,
  subtotalCarrito,
  tarifaEnvio,
  whereTo,
} from './state.ts'

/** From the checkout guests may come back to it. Who comes back from the card goes on there. */
export async function openCartSheet(atCheckout = false) {
  // Each round shows the cart, then the checkout, and repeats while the checkout answers back.
  // Closing the cart, or any other answer, ends it. With atCheckout the first round skips the
  // cart; it is reset after that, so going back leads to the cart and not straight into the
  // checkout again.
  while ((atCheckout || (await showCart())) && (await openCheckout()) === 'back') atCheckout = false
}

/** True when the guest goes on. */
const showCart = () =>
  openDialog<true>(close => ({
    title: 'Tu pedido',
    close,
    body: page.cart.length ? content() : html`<p class="py-12 text-center opacity-75">Carrito vacio</p>`,
    actions: page.cart.length
      ? html`${hint()}
          <button class="btn btn-primary h-12 w-full text-base" ?disabled=${missing() > 0} @click=${() => close(true)}>Continuar</button>`
      : undefined,
  }))

/**
 * The key joins the id with _canje because one dish can be in the cart twice, once bought and once
 * as a prize; by id alone the two rows would clash. Delivery has a line when it is free or costs
 * something; otherwise the entry is false and amounts drops it.
 */
const content = () => html`
  <ul class="grid divide-y divide-base-300">${repeat(page.cart, ({ id, _canje }) => `${id} ${_canje}`, row)}</ul>
  ${amounts([
    ['Subtotal', formatPrice(subtotalCarrito())],
    isDeliveryFree() ? ['Envío', 'GRATIS 🎁'] : tarifaEnvio() > 0 && ['Envío', formatPrice(tarifaEnvio())],
    ['Total', formatPrice(subtotalCarrito() + tarifaEnvio())],
  ])}`

/**
 * The buttons hand over the line object itself, and cart.ts finds it in page.cart by identity. A
 * copy made here would match nothing, and the tap would change no quantity. A changed line is a
 * new object, which the next redraw passes to its buttons.
 */
const row = (line: CartLine) => html`
  <li class="flex items-center gap-3 py-3">
    <span class="relative size-12 shrink-0 rounded-field bg-base-200 max-[22rem]:hidden">
      ${line.imagen_url ? photo(line.imagen_url) : nothing}
    </span>
    <span class="min-w-0 grow leading-tight">
      <b class="line-clamp-3 font-medium wrap-anywhere">${line.nombre}</b>
      <span class="block text-sm wrap-anywhere opacity-75">${optionsOf(line.id).join(', ')}</span>
      <span class="tabular-nums opacity-75">${formatPrice(line.precio * line.qty)}</span>
    </span>
    <span class="flex shrink-0 items-center gap-1">
      ${less({ words: `Quitar ${line.nombre}`, take: () => removeFromCart(line) })}
      <output class="w-7 text-center font-semibold tabular-nums">${line.qty}</output>
      ${more({ words: `Añadir ${line.nombre}`, take: () => addUnit(line) })}
    </span>
  </li>`

/** To the least order that the restaurant brings. */
const missing = () => sumMoney([minimoDelivery(), -subtotalCarrito()])

/**
 * Without a zone this is false, so pick-up orders and addresses not yet placed do not announce
 * free delivery.
 */
function isDeliveryFree() {
  const { zona } = whereTo()
  return zona !== null && isFree(zona, subtotalCarrito())
}

/**
 * The order of the cases matters: the minimum comes first, since it is what disables the button.
 * With a minimum of 15 and a subtotal of 12, missing gives 3 and the words ask for that; at
 * exactly 15 it gives 0, the button works, and the words turn to free delivery.
 */
function hint() {
  const toFree = shortOfFree(whereTo().zona, subtotalCarrito())
  const words = !isDelivery()
    ? ''
    : missing() > 0
      ? `Faltan ${formatPrice(missing())} para el mínimo (${formatPrice(minimoDelivery())})`
      : toFree > 0
        ? `¡Añade ${formatPrice(toFree)} más y el envío es gratis 🎁!`
        : isDeliveryFree()
          ? '✓ Envío gratis activado'
          : ''
  return words ? html`<p class="w-full text-center text-sm font-medium" role="status">${words}</p>` : nothing
}
