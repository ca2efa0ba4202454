/** Moves the guests whose order is open, with what was picked for them. */
import { moveGuests } from '../../shared/dining-room/move-table.ts'
import { moveCart, mustWait } from '../order/cart.ts'
import { closeViewOf } from '../order/open.ts'
import { watchForPaper } from '../order/paper.ts'
import { settleCarts } from '../order/settle.ts'
import { selectedTable } from '../table-at-hand.ts'
import { waiterToast } from '../toast.ts'

export async function openChangeTableCamarero() {
  const origin = selectedTable()
  if (!origin) return waiterToast('⚠️ No hay mesa activa.')
  const hasMoved = await moveGuests(origin, {
    missing: '⚠️ Selecciona una mesa destino',
    joinQuestion,
    mayLeave: () => !mustWait(origin.id),
    refused: error => waiterToast(`❌ Error: ${error.message}`, 4000),
    moved: async (target, join) => {
      await settleCarts() // two carts become one order: what has been stored of either is taken out first
      moveCart(origin.id, target.id)
      waiterToast(join ? '✅ Mesas juntadas correctamente' : '✅ Comandas movidas a la nueva mesa')
      watchForPaper(target.id)
    },
  })
  if (hasMoved) closeViewOf(origin.id)
}

const joinQuestion = (origin: string, target: string) =>
  `¿Juntar Mesa ${origin} con Mesa ${target}?\n\n` +
  `Las comandas de la mesa ${origin} se trasladarán a la mesa ${target} (que ya está ocupada). ` +
  `La mesa ${origin} quedará libre.`
