/** What was chosen leaves the builder: into the cart, to the kitchen at once, or into the line that waited for it. */

import { chooseDessert } from '../../../domain/orders/line-changes.ts'
import {
  chosenDessert,
  isComplete,
  linesOfCourses,
  markSent,
  menusFor,
  openCourses,
  pickedIn,
  startedCourses,
} from '../../../domain/set-menus/index.ts'
import { serviceTime } from '../../shared/clock.ts'
import { putMenu } from '../../shared/dining-room/cart-lines.ts'
import { orders } from '../../shared/dining-room/live.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { tellOthers } from '../../shared/dining-room/sync.ts'
import { redraw } from '../../shared/draw.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { differencesInWords, storeOrder } from '../../shared/store-order.ts'
import { _consumeUrgenteFlag, returnUrgentMark } from '../../shared/urgent.ts'
import { page } from '../state.ts'
import { selectedTable } from '../table-at-hand.ts'
import { waiterToast } from '../toast.ts'
import { changeRun, endRun, type MenuRun, menuRun } from './run.ts'

/** "AÑADIR": every course of which something was chosen. */
export function confirmDmSelectionModal() {
  const run = menuRun()
  if (!run) return
  const courses = startedCourses(run.composition)
  if (!courses.length) return alert('Selecciona al menos un plato en algún pase para añadir')
  if (run.waiting) return storeLaterDessert(run, run.waiting)
  for (const menu of menusFor(run.composition, courses)) putMenu(page.cart.lines, menu, page.course)
  endRun()
}

/** The dessert that a guest had left for later takes the place of the line that waits for it. */
async function storeLaterDessert(run: MenuRun, { orderId, seen }: NonNullable<MenuRun['waiting']>) {
  const dessert = chosenDessert(run.composition)
  if (!dessert || run.sending) return
  changeRun({ sending: true })
  const { error, done } = await orders.change(orderId, order => chooseDessert(order, seen, dessert))
  run.sending = false
  if (error) {
    redraw()
    return alert(`Error al actualizar el postre: ${error.message}`)
  }
  if (menuRun() === run) endRun()
  waiterToast(done ? '¡Postre actualizado!' : 'El postre ya estaba elegido')
}

/** Sends one course of all menus as an order of its own. */
export async function dmSendPase(courseId: string) {
  const run = menuRun()
  const course = run && openCourses(run.composition).find(({ id }) => id === courseId)
  if (!course || run.sending) return
  if (!pickedIn(run.composition, courseId))
    return alert('Selecciona al menos un plato del pase para enviarlo')
  const table = selectedTable()
  if (!table) return alert('No hay mesa seleccionada')

  const key = run.keys.get(courseId) ?? idempotencyKey()
  run.keys.set(courseId, key)
  const urgente = _consumeUrgenteFlag()
  changeRun({ sending: true })
  const stored = await storeOrder({
    local_id: restaurant.id,
    mesa_id: table.id,
    sesion_id: table.sesion_actual_id,
    tipo: 'Mesa',
    estado: 'en_cocina',
    impresa: false,
    items: linesOfCourses(run.composition, [course], new Date(serviceTime())),
    urgente,
    idempotency_key: key,
  })
  run.sending = false
  if (stored.error) {
    if (urgente) returnUrgentMark()
    redraw()
    return alert(`❌ Error al enviar: ${stored.error.message}`)
  }
  orders.take(stored.order)
  tellOthers('force_sync', { mesa_id: table.id, comanda: stored.order })
  run.composition = markSent(run.composition, [courseId])
  const problem = differencesInWords(stored)
  if (problem) alert(problem)
  if (menuRun() !== run) return
  if (!isComplete(run.composition)) return changeRun({ slide: 0 })
  endRun()
  waiterToast('✓ Menú completo')
}
