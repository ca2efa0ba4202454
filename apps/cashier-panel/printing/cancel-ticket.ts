/** Tells the kitchen on paper what is not to be cooked any more. */
import type { OrderLine } from '../../../domain/orders/order-line.ts'

export async function _printCancelTicket(_table: string, _lines: OrderLine[]) {}
