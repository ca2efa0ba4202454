/** Moves a table's guests to a free table, or joins them with those of a busy one. */

import { isWall, tableLabel } from '../../../domain/tables.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { fetchData } from '../../shared/dining-room/data.ts'
import { tables } from '../../shared/dining-room/live.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { tellOthers } from '../../shared/dining-room/sync.ts'
import { choice, newForm, openForm } from '../../shared/kit/index.ts'
import { moveCart, mustWait } from '../order/cart.ts'
import { closeViewOf } from '../order/open.ts'
import { settleCarts } from '../order/settle.ts'
import { selectedTable } from '../table-at-hand.ts'
import { waiterToast } from '../toast.ts'

export async function openChangeTableCamarero() {
  const origin = selectedTable()
  if (!origin) return waiterToast('⚠️ No hay mesa activa.')
  const form = newForm('move-table', { target: '' })
  const hasMoved = await openForm(form, {
    title: 'Cambiar Mesa',
    button: 'Mover a nueva mesa',
    doing: 'Moviendo…',
    quick: true,
    fields: () =>
      choice(form, 'target', {
        label: 'Selecciona Mesa Libre',
        required: '⚠️ Selecciona una mesa destino',
        options: targetsOf(origin),
      }),
    save: () => move(origin, form.values.target),
  })
  if (!hasMoved) return
  closeViewOf(origin.id)
  fetchData()
}

/** All other tables, as they stand by now. Nobody is moved to the bar. */
function targetsOf(origin: Table) {
  const bar = restaurant.rooms.find(room => room.es_virtual)?.id
  const others = tables
    .all()
    .filter(table => table.id !== origin.id && table.salon_id !== bar && !isWall(table))
  const group = (estado: string, state: string) =>
    Object.fromEntries(
      others
        .filter(table => table.estado === estado)
        .map(table => [table.id, `Mesa ${tableLabel(table)} (${state})`]),
    )
  return {
    '': others.length ? 'Elige una mesa...' : 'No hay mesas disponibles',
    'Cambiar a mesa libre': group('libre', 'libre'),
    'Juntar con mesa ocupada': group('ocupada', 'ocupada — juntar'),
  }
}

/** Answers null when the guests stay where they are. */
async function move(origin: Table, targetId: string) {
  const target = tables.get(targetId)
  if (!target || mustWait(origin.id)) return null
  const join = target.estado === 'ocupada'
  if (join && !confirm(joinQuestion(tableLabel(origin), tableLabel(target)))) return null
  const { error } = await backendClient.rpc('rpc_cambiar_mesa', {
    p_mesa_origen: origin.id,
    p_mesa_destino: target.id,
    p_juntar: join,
    p_sesion_id: origin.sesion_actual_id,
  })
  if (error) {
    console.error('[CambiarMesa] Error confirm:', error)
    waiterToast(`❌ Error: ${error.message}`, 4000)
    return null
  }
  await settleCarts() // two carts become one order: what has been stored of either is taken out first
  moveCart(origin.id, target.id)
  tellOthers('force_sync', { mesa_id: target.id, source: 'cambiar_mesa' })
  waiterToast(join ? '✅ Mesas juntadas correctamente' : '✅ Comandas movidas a la nueva mesa')
  return { error: null }
}

const joinQuestion = (origin: string, target: string) =>
  `¿Juntar Mesa ${origin} con Mesa ${target}?\n\n` +
  `Las comandas de la mesa ${origin} se trasladarán a la mesa ${target} (que ya está ocupada). ` +
  `La mesa ${origin} quedará libre.`
