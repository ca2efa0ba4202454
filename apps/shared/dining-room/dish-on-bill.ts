/** A dish that is to be changed on the bill: the orders that hold it. */
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import type { Order } from './records.ts'

/** The dishes of a set menu may have been sent in several of the table's orders. */
export const ordersHolding = (line: OrderLine, orderId: string, sent: Pick<Order, 'id' | 'items'>[]) => {
  const menu = line.parent_menu_id
  const others = sent.filter(
    ({ id, items }) => menu && id !== orderId && items.some(other => other.parent_menu_id === menu),
  )
  return [orderId, ...others.map(({ id }) => id)]
}
