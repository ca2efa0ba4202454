/** The table whose order is being taken, and what it has been sent. */
import { sumMoney } from '../../domain/money.ts'
import { isClosed } from '../../domain/orders/states.ts'
import { currency } from '../shared/currency.ts'
import { paidOrdersOf, tables, unpaidOrdersOf } from '../shared/dining-room/live.ts'
import type { Order } from '../shared/dining-room/records.ts'
import { owedOf } from '../shared/dining-room/tiles.ts'
import { page } from './state.ts'

/** Undefined when it is not loaded. */
export const selectedTable = () => tables.get(page.tableId)

/** The states of an order that is neither being paid nor closed. */
export const openStates = ['abierta', 'en_cocina', 'listo', 'en_espera']

/** Paid orders come first, while something of them is to be served. */
export function sentOrders(table = selectedTable(), cart = page.cart): Order[] {
  if (!table) return []
  // an order that is still being stored stands in the cart until that is done
  const unpaid = unpaidOrdersOf(table).filter(order => order.idempotency_key !== cart.key)
  return [...paidOrdersOf(table), ...unpaid]
}

const unpaidOrders = () => sentOrders().filter(order => !isClosed(order))

/** The cost of what was sent and is not paid. */
export const sentTotal = () => sumMoney(unpaidOrders().map(order => order.total))

/** Still owed for it: the discount and paid parts are off. */
export function owedTotal() {
  const table = selectedTable()
  return table ? owedOf(table, unpaidOrders(), currency()) : 0
}
