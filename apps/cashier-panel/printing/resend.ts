/** The kitchen has lost its ticket: prints the newest order of the open table again. */
import { unpaidOrdersOf } from '../../shared/dining-room/live.ts'
import { once } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { selectedTable } from '../table-at-hand.ts'
import { handleAutoPrint } from './auto-print.ts'
import { printsForKitchen } from './printers.ts'

export const reenviarComandaActual = () =>
  once('printing-again', async () => {
    const table = selectedTable()
    const order = table && unpaidOrdersOf(table).findLast(({ items }) => items.length)
    if (!order) return mostrarNotificacion('⚠️ No hay comanda activa para reenviar.', 'warning')
    if (!printsForKitchen()) return mostrarNotificacion('⚠️ Sin impresora de cocina configurada.', 'warning')
    mostrarNotificacion('🔄 Reenviando comanda a cocina...')
    if (await handleAutoPrint(order, { p_otra_vez: true }))
      mostrarNotificacion('✅ Comanda reenviada', 'success')
  })
