/** Asks before a dish that was sent is taken off. A set menu is charged while one of its dishes is left: then it can go as a whole. */
import { html } from 'lit-html'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { wishesFor } from '../../shared/dining-room/named-dishes.ts'
import { confirmDelete, openDialog } from '../../shared/kit/index.ts'

/** `others` are the dishes that its menu has besides. Nothing when the waiter leaves it. */
export async function askWhatToDelete(line: OrderLine, others: OrderLine[]) {
  const question = html`¿Estás seguro de que deseas borrar "${line.nombre}" del pedido?${wishesFor(line)}`
  if (!others.length) return (await confirmDelete(question, '🗑️', 'Borrar')) ? 'dish' : undefined
  return openDialog<'dish' | 'menu'>(close => {
    const choice = (answer: 'dish' | 'menu', words: string, hint: string) => html`
      <button
        class="btn btn-xl btn-soft btn-error h-auto min-h-16 py-2 text-left"
        @click=${() => close(answer)}
      >
        <span class="w-full text-base leading-tight">
          ${words}<small class="block text-sm font-normal wrap-anywhere">${hint}</small>
        </span>
      </button>`
    return {
      title: `Borrar "${line.nombre}"`,
      size: 'small',
      close,
      body: html`<div class="grid gap-3 pb-5">
        ${wishesFor(line)}
        ${choice('dish', 'Solo este plato', '(el menú se cobra igual)')}
        ${choice('menu', 'Todo el menú', [line, ...others].map(({ nombre }) => nombre).join(', '))}
      </div>`,
    }
  })
}
