/** The kitchen has lost its ticket: prints the newest order of the open table again. */
import { dishesOfOrder } from '../../../domain/tickets/kitchen-tickets.ts'
import { orders, unpaidOrdersOf } from '../../shared/dining-room/live.ts'
import { handleAutoPrint } from '../../shared/dining-room/print-order.ts'
import { printsForKitchen } from '../../shared/dining-room/printers.ts'
import type { Order } from '../../shared/dining-room/records.ts'
import { once } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { ask } from '../question.ts'
import { selectedTable } from '../table-at-hand.ts'

export const reenviarComandaActual = () =>
  once('printing-again', async () => {
    const table = selectedTable()
    const order = table && unpaidOrdersOf(table).findLast(isEmptyOrToCook)
    if (!order) return mostrarNotificacion('⚠️ No hay comanda activa para reenviar.', 'warning')
    if (!order.items.length) return cancelEmpty(order)
    if (!printsForKitchen()) return mostrarNotificacion('⚠️ Sin impresora de cocina configurada.', 'warning')
    mostrarNotificacion('🔄 Reenviando comanda a cocina...')
    if (await handleAutoPrint(order, { p_otra_vez: true }))
      mostrarNotificacion('✅ Comanda reenviada', 'success')
  })

const isEmptyOrToCook = ({ items }: Order) => !items.length || dishesOfOrder(items).length > 0

/** An older order is not printed in its place: its dishes are in the kitchen, those of this one nowhere. */
async function cancelEmpty({ id }: Order) {
  const question =
    'Esta comanda está vacía en la BD (posible error al enviar). ¿Quieres marcarla como cancelada para poder enviar una nueva?'
  if (!(await ask('Comanda vacía', question, 'Sí, cancelar', 'No'))) return
  const { error } = await orders.change(id, ({ items }) => (items.length ? null : { estado: 'cancelada' }))
  if (error) mostrarNotificacion(`❌ No se pudo cancelar la comanda vacía: ${error.message}`, 'error')
}
