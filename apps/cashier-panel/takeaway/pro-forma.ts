/** "Imprimir pre-cuenta": what the order comes to, on paper, before it is sent. */
import { chargesOf, lessPaid } from '../boards/charges.ts'
import { mostrarNotificacion } from '../notice.ts'
import { _printTakeawayTicket } from '../printing/takeaway-tickets.ts'
import { type Entry, linesOf } from './entry.ts'
import { figuresOf, paidFor } from './figures.ts'
import { orderOf } from './order.ts'

/**
 * Prints from the entry as it stands and stores nothing. The items are charged at the full total,
 * followed by what was paid before.
 */
export async function tawPrintProforma(entry: Entry) {
  if (!linesOf(entry).length)
    return mostrarNotificacion('Añade productos antes de imprimir la pre-cuenta', 'warning')
  const { items, datos_cliente: customer } = orderOf(entry)
  const { total } = figuresOf(entry)
  // Of a total of 30 with 12 paid, the paper asks for 18; with 35 paid it asks for 0, never for a
  // negative sum.
  const paid = paidFor(entry)
  await _printTakeawayTicket({
    tipo: entry.type,
    total: Math.max(0, total - paid),
    isProforma: true,
    items: [...chargesOf({ items, total, datos_cliente: customer }), ...lessPaid(paid)],
    datos_cliente: {
      nombre: customer.nombre || 'Cliente',
      telefono: customer.telefono,
      numero_ticket: customer.codigo_pedido ? `REF: ${customer.codigo_pedido}` : '',
    },
  })
}
