/** The cart's screen: what each diner has added, what the kitchen has already, and what it all comes to. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { groupBy } from '../../../domain/group-by.ts'
import { formatPrice } from '../../shared/currency.ts'
import { icon } from '../../shared/icon.ts'
import { dialogBox, openLayer } from '../../shared/modal.ts'
import { openBillModal } from '../bill/index.ts'
import { ownTickets } from '../closing/own-tickets.ts'
import { removeBenefit } from '../club/index.ts'
import { openScreen } from '../open-screen.ts'
import { type CartRow, page } from '../state.ts'
import { clearOwn } from './edit.ts'
import { sendControls } from './foot.ts'
import { groupStatus } from './group.ts'
import { orderedDishes, orderedLines } from './ordered.ts'
import { cartRow } from './row.ts'
import { cartRows, isOwn, isStoring } from './rows.ts'

/**
 * Opens the cart as a layer that fills the screen. screen shows either the empty view or a
 * scrolling list above a foot that stays in place; list groups the cart's rows by diner, and
 * dishesOf draws each group with cartRow. The rows come from cartRows, with this phone's latest
 * changes, but the sums in the foot come from the table. close is handed down from openLayer,
 * because buttons in several places lead back to the menu.
 */
export const openCart = () =>
  openLayer(close =>
    dialogBox(
      { title: 'Tu Pedido', close, look: 'modal', id: 'cart-modal' },
      html`<div class="modal-box flex size-full max-h-none max-w-xl flex-col rounded-none bg-base-200 p-0">${screen(close)}</div>`,
    ),
  )

function screen(close: () => void) {
  const rows = cartRows()
  // A table whose cart is empty but which has ordered already still gets the list, so that its
  // dishes and the way to the bill stay within reach.
  const isEmpty = !rows.length && !orderedLines().length
  return html`
    <header class="flex items-center gap-1 border-b border-base-300 bg-base-100 px-2 pt-[env(safe-area-inset-top)]">
      <button class="btn btn-ghost btn-square size-12" aria-label="Volver a la carta" @click=${() => close()}>${icon('arrow_back')}</button>
      <h2 class="flex-1 py-3 text-xl font-bold">Tu Pedido</h2>
      ${
        rows.some(isOwn)
          ? html`<button class="btn btn-ghost h-12 text-error" aria-label="Vaciar mis platos" @click=${clearOwn}>
              ${icon('delete_sweep')}Vaciar
            </button>`
          : nothing
      }
    </header>
    ${isEmpty ? nothingYet(close) : html`${list(close)} ${foot()}`}`
}

/**
 * close is wrapped here, as in the other buttons, so that the click event does not reach it as an
 * argument.
 */
const nothingYet = (close: () => void) => html`
  <div class="grid flex-1 place-content-center justify-items-center gap-4 p-6 text-center">
    ${icon('shopping_bag', 'text-7xl opacity-30')}
    <p class="text-xl font-semibold">Tu carrito está vacío</p>
    <button class="btn btn-primary btn-lg" @click=${() => close()}>Volver a la carta</button>
    ${ownTickets()}
  </div>`

/**
 * The way to the bill is shown once the table has at least one comanda, with the sum still due.
 * Before that, or while there is no cuenta at all, ownTickets takes its place.
 */
function list(close: () => void) {
  // Pairs of a diner's id and that diner's rows. Diners with nothing in the cart have no pair, so
  // they get neither a section nor a place among the names. The id is also the key for repeat,
  // which keeps a section's elements with its diner when others come or go.
  const diners = [...groupBy(cartRows(), ({ comensal_id }) => comensal_id)]
  return html`
    <div id="cart-items" class="min-h-0 flex-1 overflow-y-auto overscroll-contain p-3">
      ${page.now.cuenta?.comandas.length ? toBill(page.now.cuenta.pendiente) : ownTickets()}
      ${groupStatus()}
      ${
        diners.length
          ? html`<p class="mb-2 line-clamp-2 px-1 text-sm wrap-anywhere opacity-75">Cosas por pedir (Draft): ${diners.map(([id]) => dinerOf(id).nombre).join(', ')}</p>`
          : nothing
      }
      ${repeat(diners, ([id]) => id, dishesOf)}
      ${orderedDishes()}
      <button class="btn btn-lg mb-3 w-full border-base-300 bg-base-100 text-base" @click=${() => close()}>
        ${icon('add')}Añadir más platos
      </button>
      ${page.now.beneficio ? benefit(page.now.beneficio) : nothing}
    </div>`
}

/** Dishes that are left in the cart keep nobody from paying. */
const toBill = (due: number) => html`
  <button class="btn btn-lg mb-3 w-full justify-between border-base-300 bg-base-100 px-4 text-base" @click=${() => openScreen('bill', openBillModal)}>
    <span class="flex items-center gap-2">${icon('receipt_long')}La Cuenta</span>
    <span class="tabular-nums">${formatPrice(due)}</span>
  </button>`

/**
 * The rows are keyed by their id, so a set menu that is folded open stays open on its own line
 * when a line above it is removed. Without a colour of their own, diners get the blue one.
 */
function dishesOf([diner, rows]: [string, CartRow[]]) {
  const { nombre, color_asignado } = dinerOf(diner)
  return html`<section class="mb-3 rounded-box border-l-4 bg-base-100 px-3 pt-3" style="border-color: ${color_asignado ?? '#3B82F6'}">
    <h3 class="font-bold wrap-anywhere">${nombre} ha añadido:</h3>
    <ul class="divide-y divide-base-300">${repeat(rows, ({ id }) => id, cartRow)}</ul>
  </section>`
}

/** The table's own discount, given at the till. */
const benefit = (words: string) => html`
  <section class="mb-3 flex items-center gap-3 rounded-box bg-success/10 py-2 pr-2 pl-4">
    <p class="min-w-0 flex-1 wrap-anywhere"><b>Premio Aplicado</b><br>${words}</p>
    <button class="btn btn-ghost h-12" @click=${removeBenefit}>Quitar</button>
  </section>`

/**
 * A row may belong to an id that is not among the diners. It is then shown under "Mesa" instead of
 * breaking the drawing, and the null colour leads to the fallback in dishesOf.
 */
const dinerOf = (id: string) =>
  page.now.comensales.find(diner => diner.id === id) ?? { nombre: 'Mesa', color_asignado: null }

/** The table's own figures: the bill will say the same. */
function foot() {
  // These figures follow later than the rows: when a dish goes from 1 to 2, its row says 2 at
  // once, while the total still counts 1 until the table has been read again. That is why the sums
  // are dimmed and marked busy while isStoring holds.
  const { subtotal, descuento, pagado_en_partes, total } = page.now.con_carrito
  // Takes the amount as finished text, because the discount and the part already paid are put in
  // with a minus before them. Those two rows are left out when their figure is 0.
  const line = (id: string, words: string, amount: string) =>
    html`<p id=${id} class="flex justify-between text-sm"><span>${words}</span><span>${amount}</span></p>`
  return html`
    <footer class="border-t border-base-300 bg-base-100 px-4 pt-2 pb-[max(0.75rem,env(safe-area-inset-bottom))] sideways:grid sideways:grid-cols-2 sideways:items-center sideways:gap-4">
      <div class=${isStoring() ? 'opacity-50' : ''} aria-busy=${isStoring()}>
        ${line('cart-subtotal', 'Subtotal', formatPrice(subtotal))}
        ${descuento ? line('cart-discount-row', 'Descuento aplicado', `-${formatPrice(descuento)}`) : nothing}
        ${pagado_en_partes ? line('cart-paid-row', 'Ya pagado', `-${formatPrice(pagado_en_partes)}`) : nothing}
        <p class="flex justify-between text-lg font-bold"><span>Total</span><span id="modal-cart-total">${formatPrice(total)}</span></p>
      </div>
      ${sendControls()}
    </footer>`
}
