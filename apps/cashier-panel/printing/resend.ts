/** "Reenviar": the open table's dishes once more for the kitchen. */
import { orders, paidOrdersOf, unpaidOrdersOf } from '../../shared/dining-room/live.ts'
import type { Order } from '../../shared/dining-room/records.ts'
import { resendOrders } from '../../shared/dining-room/resend.ts'
import { once } from '../../shared/kit/index.ts'
import { stepOn } from '../../shared/take-step.ts'
import { mostrarNotificacion } from '../notice.ts'
import { ask } from '../question.ts'
import { selectedTable } from '../table-at-hand.ts'

/**
 * The key 'printing-again' is shared by every call, so once can tell a second tap from the first.
 */
export const reenviarComandaActual = () =>
  once('printing-again', async () => {
    // Read inside once, so the table is the one selected when the work starts.
    const table = selectedTable()
    const sent = table ? [...unpaidOrdersOf(table), ...paidOrdersOf(table)] : []
    // The length is checked first because every is true for an empty list, and sent[0] would then
    // be undefined. One order with dishes is enough to take the normal way.
    if (sent.length && sent.every(({ items }) => !items.length)) return cancelEmpty(sent[0])
    const nothingSent = '⚠️ No hay comanda activa para reenviar.'
    if (!table) return mostrarNotificacion(nothingSent, 'warning')
    return resendOrders(table, { nothingSent, done: '✅ Comanda reenviada', say: mostrarNotificacion })
  })

/**
 * Anything but a yes leaves the order as it is. The step 'quitar' is sent with an empty list of
 * dishes, as the order has none to name.
 */
async function cancelEmpty({ id }: Order) {
  const question =
    'Esta comanda está vacía en la BD (posible error al enviar). ¿Quieres marcarla como cancelada para poder enviar una nueva?'
  if (!(await ask('Comanda vacía', question, 'Sí, cancelar', 'No'))) return
  const { error } = await stepOn(orders, [id], { que: 'quitar', platos: [], menus_enteros: false })
  if (error) mostrarNotificacion(`❌ No se pudo cancelar la comanda vacía: ${error.message}`, 'error')
}
