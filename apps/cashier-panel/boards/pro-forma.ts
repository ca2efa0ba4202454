/** The bill of an order on paper, before it is paid. */
import { once } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { printTicket } from '../printing/receipts.ts'
import { restOf } from './charges.ts'
import { codeOf, isDelivery, linesOf } from './life.ts'
import { orderOnBoard } from './still.ts'

/**
 * The key has its own prefix, so printing does not share one with the steps and payments of the
 * same order.
 */
export const _printOrderProforma = (id: string) =>
  once(`pro-forma ${id}`, async () => {
    const order = orderOnBoard(id)
    if (!order) return mostrarNotificacion('❌ No se ha podido cargar el pedido', 'error')
    // Counts products only: a tip or delivery fee would give restOf lines even for an order
    // without any.
    if (!linesOf(order).length) return mostrarNotificacion('⚠️ Este pedido no tiene productos', 'warning')
    await printTicket({
      title: `PROFORMA · ${isDelivery(order) ? 'DOMICILIO' : 'LLEVAR'} ${codeOf(order)}`,
      lines: restOf(order),
    })
  })
