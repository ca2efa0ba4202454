/** Moves a table's guests to a free table, or joins them with those of a busy one. */
import { isWall, tableLabel } from '../../../domain/tables.ts'
import { backendClient } from '../backend/index.ts'
import type { BackendError } from '../backend/request.ts'
import { choice, newForm, openForm } from '../kit/index.ts'
import { fetchData } from './data.ts'
import { orders, tables, unpaidOrdersOf } from './live.ts'
import type { Table } from './records.ts'
import { restaurant } from './restaurant.ts'
import { tellOthers } from './sync.ts'

interface Moving {
  /** Said while no table is chosen. */
  missing: string
  /** Asked before two parties become one. */
  joinQuestion: (origin: string, target: string) => string
  /** Whether they can leave their table now; if not, the person has been told why. */
  mayLeave?: () => boolean
  /** The guests stay where they are. */
  refused: (error: BackendError) => void
  /** The guests sit at the other table. */
  moved: (target: Table, join: boolean) => unknown
}

/** Asks where the guests go. Answers whether they have gone. */
export async function moveGuests(origin: Table, page: Moving) {
  const form = newForm('move-table', { target: '' })
  const [order] = unpaidOrdersOf(origin)
  const hasMoved = await openForm(form, {
    title: 'Cambiar Mesa',
    button: 'Mover a nueva mesa',
    doing: 'Moviendo…',
    quick: true,
    fields: () =>
      choice(form, 'target', {
        label: 'Selecciona Mesa Libre',
        required: page.missing,
        options: targetsOf(origin),
      }),
    save: () => move(origin, order?.id, form.values.target, page),
  })
  if (hasMoved) fetchData()
  return hasMoved === true
}

/** The other tables, as they stand by now. Nobody is moved to the bar. */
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

/** Null when the guests stay where they are. `order` is one of theirs: it tells where they sit once they share a bill. */
async function move(origin: Table, order: string | undefined, targetId: string, page: Moving) {
  const target = tables.get(targetId)
  if (!target || page.mayLeave?.() === false) return null
  const seating = origin.sesion_actual_id
  const haveArrived = () =>
    (order !== undefined && orders.get(order)?.mesa_id === target.id) ||
    (seating !== null && tables.get(target.id)?.sesion_actual_id === seating)
  const join = target.estado === 'ocupada' && !haveArrived()
  if (join && !confirm(page.joinQuestion(tableLabel(origin), tableLabel(target)))) return null
  const error = haveArrived() ? null : await send(origin, target, join)
  // the answer may have been lost, and not the guests
  if (error) await fetchData()
  if (error && !haveArrived()) {
    console.error('[CambiarMesa] Error confirm:', error)
    page.refused(error)
    return null
  }
  tellOthers('force_sync', { mesa_id: target.id, source: join ? 'juntar_mesas' : 'cambiar_mesa' })
  await page.moved(target, join)
  return { error: null }
}

async function send(origin: Table, target: Table, join: boolean) {
  const { error } = await backendClient.rpc('rpc_cambiar_mesa', {
    p_mesa_origen: origin.id,
    p_mesa_destino: target.id,
    p_juntar: join,
    p_sesion_id: origin.sesion_actual_id,
  })
  return error
}
