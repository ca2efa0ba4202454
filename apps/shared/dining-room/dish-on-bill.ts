/** A dish that is to be changed on the bill: the orders that hold it, and by what people tell it from others of its name. */
import { html, nothing } from 'lit-html'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { noteOf } from '../../../domain/orders/readers.ts'
import type { Order } from './records.ts'

/** The dishes of a set menu may have been sent in several of the table's orders. */
export const ordersHolding = (line: OrderLine, orderId: string, sent: Pick<Order, 'id' | 'items'>[]) => {
  const menu = line.parent_menu_id
  const others = sent.filter(
    ({ id, items }) => menu && id !== orderId && items.some(other => other.parent_menu_id === menu),
  )
  return [orderId, ...others.map(({ id }) => id)]
}

/** Options and note, to stand below its name. */
export const wishesFor = (line: OrderLine) =>
  noteOf(line)
    ? html`<small class="block text-sm font-normal wrap-anywhere opacity-75">${noteOf(line)}</small>`
    : nothing
