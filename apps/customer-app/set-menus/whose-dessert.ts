/**
 * Whose set menu a dessert belongs to: who orders for others has several of a kind on the phone, and one of them may be for
 * somebody with an allergy.
 */
import { html, nothing } from 'lit-html'
import type { DessertMenu } from '../../../domain/diners.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { laterNote, noteOf } from '../../../domain/orders/readers.ts'
import { openDialog } from '../../shared/modal.ts'
import { nameOf } from '../cart/names.ts'
import type { Belonging } from './composing.ts'

/** What a waiter has written is for the kitchen. */
export const toldBy = ({ con }: DessertMenu, line: OrderLine): Belonging => ({
  dishes: con.map(nameOf).join(', '),
  note: line.comensal_id && noteOf(line) !== laterNote ? noteOf(line) : '',
})

export const belonging = ({ dishes, note }: Belonging) => html`
  ${dishes ? html`<span class="line-clamp-3 wrap-anywhere">Con ${dishes}</span>` : nothing}
  ${note ? html`<span class="line-clamp-3 font-semibold wrap-anywhere">Nota: ${note}</span>` : nothing}`

export const pickDessert = <Menu extends Belonging>(menus: Menu[]) =>
  openDialog<Menu>(close => ({
    title: '¿Para qué menú?',
    close,
    body: html`<div class="grid gap-3 pb-5">
      ${menus.map(
        menu => html`<button
          class="btn btn-lg h-auto min-h-16 justify-start py-3 text-start text-base leading-tight font-normal"
          @click=${() => close(menu)}
        ><span>${belonging(menu)}</span></button>`,
      )}
    </div>`,
  }))
