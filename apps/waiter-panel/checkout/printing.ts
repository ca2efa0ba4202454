/** Tickets that the handset prints itself: the sale ticket of a checkout, and a table's dishes once more for the kitchen. */
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { saleTicket } from '../../../domain/tickets/table-tickets.ts'
import { serviceTime } from '../../shared/clock.ts'
import { currency } from '../../shared/currency.ts'
import { barPrinter, kitchenPrinter } from '../../shared/dining-room/printers.ts'
import { resendOrders } from '../../shared/dining-room/resend.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { once } from '../../shared/kit/index.ts'
import { noPermission, printToEpson } from '../../shared/printer.ts'
import { selectedTable } from '../table-at-hand.ts'
import { waiterToast } from '../toast.ts'

export async function printSaleTicket(lines: OrderLine[], table: string, method: string) {
  // The bar's printer goes first, and the kitchen's stands in for it. With neither, the function
  // ends normally, so the checkout still goes from printing to done.
  const address = barPrinter() ?? kitchenPrinter()
  if (!address) return console.warn('[PRINT] No hay impresora ePOS configurada para tickets')
  const sale = { lines, table, method, design: restaurant.ticketDesign, money: currency() }
  const result = await printToEpson(address, saleTicket(sale, new Date(serviceTime())))
  console.info(
    result.outcome === 'printed'
      ? `[PRINT] Ticket de venta enviado a ${address}`
      : '[PRINT] No se pudo imprimir ticket de venta',
  )
  // The payment is registered by now, so a lost ticket does not undo it. The waiter is told for 15
  // seconds when the failure is marked as forbidden; other failures go to the console.
  if (result.outcome === 'failed' && result.isForbidden)
    waiterToast(`⚠️ El ticket no ha salido: ${noPermission()}`, 15_000)
}

export const reenviarComandaCamarero = () =>
  once('printing-again', async () => {
    const table = selectedTable()
    if (!table) return waiterToast('⚠️ No hay mesa activa.')
    return resendOrders(table, {
      nothingSent: '⚠️ No hay comanda enviada para esta mesa.',
      done: '✅ Comanda reenviada a cocina',
      // Three values arrive here; the middle one is dropped, because the toast takes just the
      // words and how long they stay.
      say: (words, _, milliseconds) => waiterToast(words, milliseconds),
    })
  })
