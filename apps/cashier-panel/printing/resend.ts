/** The kitchen has lost its tickets: prints what is still to be cooked for the open table again. */
import { dishesToCook } from '../../../domain/orders/readers.ts'
import { isDone } from '../../../domain/orders/states.ts'
import { orders, paidOrdersOf, unpaidOrdersOf } from '../../shared/dining-room/live.ts'
import { printAgain } from '../../shared/dining-room/print-order.ts'
import { printsForKitchen } from '../../shared/dining-room/printers.ts'
import type { Order } from '../../shared/dining-room/records.ts'
import { once } from '../../shared/kit/index.ts'
import { stepOn } from '../../shared/take-step.ts'
import { mostrarNotificacion } from '../notice.ts'
import { ask } from '../question.ts'
import { selectedTable } from '../table-at-hand.ts'

export const reenviarComandaActual = () =>
  once('printing-again', async () => {
    const table = selectedTable()
    const sent = table ? [...unpaidOrdersOf(table), ...paidOrdersOf(table)] : []
    const empty = sent.find(({ items }) => !items.length)
    const open = sent.filter(({ items }) => dishesToCook(items).some(dish => !isDone(dish)))
    if (!open.length && empty) return cancelEmpty(empty)
    if (!open.length) return mostrarNotificacion('⚠️ No hay comanda activa para reenviar.', 'warning')
    if (!printsForKitchen()) return mostrarNotificacion('⚠️ Sin impresora de cocina configurada.', 'warning')
    mostrarNotificacion('🔄 Reenviando comanda a cocina...')
    if (await printAgain(open)) mostrarNotificacion('✅ Comanda reenviada', 'success')
  })

async function cancelEmpty({ id }: Order) {
  const question =
    'Esta comanda está vacía en la BD (posible error al enviar). ¿Quieres marcarla como cancelada para poder enviar una nueva?'
  if (!(await ask('Comanda vacía', question, 'Sí, cancelar', 'No'))) return
  const { error } = await stepOn(orders, [id], { que: 'quitar', platos: [], menus_enteros: false })
  if (error) mostrarNotificacion(`❌ No se pudo cancelar la comanda vacía: ${error.message}`, 'error')
}
