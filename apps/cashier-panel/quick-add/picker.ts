/** The picker: categories, the products of one of them, and the cart, side by side on the till's screen. */
import { html } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { dialogBox } from '../../shared/kit/index.ts'
import { cart } from './cart.ts'
import { cartColumn } from './cart-column.ts'
import { catalogue, selectQuickCategory } from './catalogue.ts'
import { closeQuickAddMenu, openSheet, type Purpose } from './sheet.ts'
import { orderBar, sides, turnTo } from './turns.ts'

/**
 * Expects the right cart to be at hand already, since the course is set back to 1 on that one. The
 * sheet gets a function and not a finished template, so each drawing reads the cart as it is then.
 */
export function openPicker(purpose: Purpose) {
  selectQuickCategory(null)
  turnTo('menu')
  cart.course = 1
  openSheet(() => picker(purpose))
}

/**
 * `whom` is called on each drawing, which keeps the label in step with table and diners. On narrow
 * screens the heading is hidden from view but still read out.
 */
const picker = ({ title, whom, confirm }: Purpose) =>
  dialogBox(
    {
      id: 'quick-add',
      title,
      close: closeQuickAddMenu,
      look: 'm-0 h-dvh max-h-none w-screen max-w-none bg-base-200 text-base-content',
    },
    html`<div class="flex h-full flex-col">
      <header class="flex items-center gap-4 border-b border-base-300 bg-base-100 py-2 pl-5 md:pr-5">
        <h1 class="text-xl font-bold max-md:sr-only">${title}</h1>
        <p class="badge badge-lg min-w-0 shrink"><span class="truncate">${whom()}</span></p>
        <button class="btn btn-ghost btn-lg ml-auto shrink-0 max-md:px-4" @click=${closeQuickAddMenu}>${icon('close')} Cerrar</button>
      </header>
      <div class=${sides}>${catalogue()} ${cartColumn(confirm)}</div>
      ${orderBar(cart.lines)}
    </div>`,
  )
