/** What the handset prints itself: the sale ticket of a checkout, and an order once more for the kitchen. */

import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { stateOf } from '../../../domain/orders/states.ts'
import { tableLabel } from '../../../domain/tables.ts'
import { resentOrderTicket, saleTicket } from '../../../domain/tickets/table-tickets.ts'
import { serviceTime } from '../../shared/clock.ts'
import { currency } from '../../shared/currency.ts'
import { unpaidOrdersOf } from '../../shared/dining-room/live.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { once } from '../../shared/kit/index.ts'
import { printToEpson } from '../../shared/printer.ts'
import { page } from '../state.ts'
import { openStates, selectedTable } from '../table-at-hand.ts'
import { waiterToast } from '../toast.ts'

/** The printer meant for a ticket, else the other one; only printers that take such documents count. */
function printer(first: 'bar' | 'kitchen', second: 'bar' | 'kitchen') {
  const { printers } = restaurant
  return [first, second].map(name => printers[`${name}_epos`] === true && printers[name]).find(Boolean)
}

export async function printSaleTicket(lines: OrderLine[], table: string, method: string) {
  const address = printer('bar', 'kitchen')
  if (!address) return console.warn('[PRINT] No hay impresora ePOS configurada para tickets')
  const sale = { lines, table, method, design: restaurant.ticketDesign, symbol: currency().symbol }
  const { outcome } = await printToEpson(address, saleTicket(sale, new Date(serviceTime())))
  console.info(
    outcome === 'printed'
      ? `[PRINT] Ticket de venta enviado a ${address}`
      : '[PRINT] No se pudo imprimir ticket de venta',
  )
}

/** The kitchen has lost its ticket: prints the table's order again. What was cancelled is not cooked again. */
export const reenviarComandaCamarero = () => once('printing-again', resend)

async function resend() {
  if (!page.tableId) return waiterToast('⚠️ No hay mesa activa.')
  const table = selectedTable()
  const order =
    table && unpaidOrdersOf(table).find(({ estado, items }) => openStates.includes(estado) && items.length)
  if (!order) return waiterToast('⚠️ No hay comanda enviada para esta mesa.')
  const address = printer('kitchen', 'bar')
  if (!address) return waiterToast('⚠️ Sin impresora de cocina configurada.')
  waiterToast('Reenviando a cocina…', 20_000)
  const lines = order.items.filter(line => stateOf(line) !== 'cancelado')
  const { outcome } = await printToEpson(
    address,
    resentOrderTicket(lines, tableLabel(table), new Date(serviceTime())),
  )
  if (outcome === 'printed') waiterToast('✅ Comanda reenviada a cocina')
  else if (outcome === 'doubt')
    waiterToast('⚠️ La impresora no ha contestado: mira si ha salido el ticket.', 5000)
  else waiterToast('❌ Error al reenviar. Verifica la impresora.', 4000)
}
