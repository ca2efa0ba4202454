/**
 * How the menu and what has been picked of it share the screen. A phone has room for one of them: a bar at the foot of the menu
 * leads to the order, and a button there leads back.
 */
import { html } from 'lit-html'
import { formatPrice } from '../../shared/currency.ts'
import { type CartLine, totalOfCart, unitsIn } from '../../shared/dining-room/cart-lines.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'

let isOrdersTurn = false

export function turnTo(side: 'menu' | 'order') {
  isOrdersTurn = side === 'order'
  redraw()
}

/** Classes for what belongs to the menu alone, or to the order. */
export const ofMenu = () => (isOrdersTurn ? 'max-md:hidden' : '')
export const ofOrder = () => (isOrdersTurn ? '' : 'max-md:hidden')

/** Side by side; on an upright tablet the categories lie on top. */
export const sides = `flex min-h-0 flex-1 max-md:flex-col
  md:max-lg:grid md:max-lg:grid-cols-[minmax(0,1fr)_auto] md:max-lg:grid-rows-[auto_auto_minmax(0,1fr)]`

export const orderBar = (lines: CartLine[]) => html`
  <button
    class="flex min-h-16 shrink-0 items-center gap-3 border-t border-base-300 bg-base-100 px-3 pt-2 pb-[max(.5rem,env(safe-area-inset-bottom))] text-left md:hidden ${ofMenu()}"
    @click=${() => turnTo('order')}
  >
    <span class="min-w-0 flex-1 leading-tight">
      <b class="block">${unitsIn(lines) || 'Sin'} ${unitsIn(lines) === 1 ? 'plato' : 'platos'}</b>
      <small class="opacity-70">Pulsa para revisar pedido</small>
    </span>
    <span class="btn btn-lg pointer-events-none ${lines.length ? 'btn-primary' : ''}">
      <span class="money">${formatPrice(totalOfCart(lines))}</span> ${icon('chevron_right')}
    </span>
  </button>`

export const backToMenu = () => html`
  <button class="btn btn-ghost h-12 shrink-0 grow-0 justify-start px-3 max-md:order-1 md:hidden ${ofOrder()}" @click=${() => turnTo('menu')}>
    ${icon('arrow_back')} Volver a la carta
  </button>`
