/** Courses that go from the builder straight to the kitchen, past the cart. */
import type { NewRows } from '../../../../domain/rows.ts'
import {
  isComplete,
  linesOfCourses,
  type MenuCourse,
  markSent,
  openCourses,
} from '../../../../domain/set-menus/index.ts'
import { serviceTime } from '../../clock.ts'
import { redraw } from '../../draw.ts'
import { idempotencyKey } from '../../idempotency-key.ts'
import { differencesInWords, storeOrder } from '../../store-order.ts'
import { _consumeUrgenteFlag, returnUrgentMark } from '../../urgent.ts'
import { orders, tables } from '../live.ts'
import type { Order } from '../records.ts'
import { restaurant } from '../restaurant.ts'
import { tellOthers } from '../sync.ts'
import { changeRun, endRun, type Guests, type MenuRun, menuRun } from './run.ts'

interface Sent {
  order: Order
  /** The kitchen's differences from what the sender sees; empty when there are none. */
  problem: string
  /** The menus have all their courses now, and the builder is closed. */
  isComplete: boolean
}

/** Sends these courses of all menus as one order. Courses whose answer was lost are not stored twice. */
export async function sendCourses(
  run: MenuRun,
  { table: seated, areAtHand }: Guests,
  courses: MenuCourse[],
  datos_cliente?: NewRows['comandas']['datos_cliente'],
): Promise<Sent | { error: string }> {
  const table = seated && (tables.get(seated.id) ?? seated)
  if (!table || (seated.sesion_actual_id && table.sesion_actual_id !== seated.sesion_actual_id))
    return { error: 'Los clientes ya no están en la mesa' }
  const key = courses.map(({ id }) => run.keys.get(id)).find(Boolean) ?? idempotencyKey()
  for (const { id } of courses) run.keys.set(id, key)
  const urgente = _consumeUrgenteFlag()
  changeRun({ sending: true })
  const stored = await storeOrder({
    local_id: restaurant.id,
    mesa_id: table.id,
    sesion_id: table.sesion_actual_id,
    tipo: 'Mesa',
    estado: 'en_cocina',
    impresa: false,
    items: linesOfCourses(run.composition, courses, new Date(serviceTime())),
    urgente,
    idempotency_key: key,
    ...(datos_cliente && { datos_cliente }),
  })
  run.sending = false
  redraw()
  if (stored.error) {
    if (urgente && areAtHand()) returnUrgentMark()
    return { error: stored.error.message }
  }
  const { order } = stored
  orders.take(order)
  tellOthers('force_sync', { mesa_id: table.id, comanda: order })
  // an earlier try may have stored others than those of this one
  const inKitchen = openCourses(run.composition).filter(({ id }) =>
    order.items.some(line => line.menu_pase_id === id),
  )
  for (const { id } of courses) run.keys.delete(id)
  run.composition = markSent(
    run.composition,
    inKitchen.map(({ id }) => id),
  )
  const complete = isComplete(run.composition)
  if (menuRun() === run) complete ? endRun() : changeRun({ slide: 0 })
  return { order, problem: differencesInWords(stored), isComplete: complete }
}
