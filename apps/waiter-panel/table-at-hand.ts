/** The table whose order is being taken, and what it has been sent. */
import { sumMoney } from '../../domain/money.ts'
import { tables, unpaidOrdersOf } from '../shared/dining-room/live.ts'
import type { Order } from '../shared/dining-room/records.ts'
import { page } from './state.ts'

/** Undefined when it is not loaded. */
export const selectedTable = () => tables.get(page.tableId)

/** The states of an order that is neither being paid nor closed. */
export const openStates = ['abierta', 'en_cocina', 'listo', 'en_espera']

/** An order that is still being stored stands in the cart until that is done. */
export function sentOrders(): Order[] {
  const table = selectedTable()
  return table ? unpaidOrdersOf(table).filter(order => order.idempotency_key !== page.cart.key) : []
}

export const sentTotal = () => sumMoney(sentOrders().map(order => order.total))
