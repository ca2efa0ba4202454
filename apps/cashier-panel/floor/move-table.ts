/** Moves the guests of the open table, or joins them with others. */
import { moveGuests } from '../../shared/dining-room/move-table.ts'
import { mostrarNotificacion } from '../notice.ts'
import { closePanelOf } from '../table/open.ts'
import { selectedTable } from '../table-at-hand.ts'
import { mustWait } from './must-wait.ts'

/**
 * Takes the selected table once as the origin and hands `moveGuests` the wording, the check and
 * the notices as callbacks. That same origin is used to the end, so its panel closes even if the
 * selection changes meanwhile.
 */
export async function openChangeTableModal() {
  const origin = selectedTable()
  if (!origin) return mostrarNotificacion('⚠️ Selecciona una mesa de la lista primero.', 'error')
  const hasMoved = await moveGuests(origin, {
    missing: '⚠️ Debes seleccionar una mesa',
    joinQuestion,
    // Evaluated when `moveGuests` asks, not when the dialog opens, so a payment begun in between
    // still counts. `mustWait` shows the warning itself.
    mayLeave: () => !mustWait(origin),
    refused: ({ message }) =>
      mostrarNotificacion(`❌ Fallo al realizar el cambio de mesa. ${message}`, 'error', 6000),
    moved: (_target, join) =>
      mostrarNotificacion(join ? '✅ Mesas juntadas correctamente' : '✅ Mesa cambiada', 'success'),
  })
  if (hasMoved) closePanelOf(origin)
}

const joinQuestion = (origin: string, target: string) =>
  `¿Juntar Mesa ${origin} con Mesa ${target}?\n\n` +
  `Las comandas se trasladarán a la mesa ${target} (que ya está ocupada). La mesa ${origin} quedará libre.`
