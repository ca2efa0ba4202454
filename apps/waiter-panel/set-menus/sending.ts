/** What was chosen leaves the builder: as menus for the cart, or as one course that goes to the kitchen at once. */

import { totalOf } from '../../../domain/orders/prices.ts'
import {
  isComplete,
  joinMenu,
  linesOfCourses,
  type MenuHeader,
  markSent,
  menusFor,
  openCourses,
  pickedIn,
  startedCourses,
} from '../../../domain/set-menus/index.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { serviceTime } from '../../shared/clock.ts'
import { currency } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { _consumeUrgenteFlag } from '../../shared/urgent.ts'
import { tellCashiers } from '../cashiers.ts'
import { whileShown } from '../data.ts'
import { page, selectedTable } from '../state.ts'
import { waiterToast } from '../toast.ts'
import { storeLaterDessert } from './later-dessert.ts'
import { changeRun, endRun } from './run.ts'

/** "AÑADIR": every course of which something was chosen. */
export function confirmDmSelectionModal() {
  const run = page.menuRun
  if (!run) return
  const courses = startedCourses(run.composition)
  if (!courses.length) return alert('Selecciona al menos un plato en algún pase para añadir')
  if (run.waiting) return storeLaterDessert(run, run.waiting)
  for (const menu of menusFor(run.composition, courses, Date.now())) putInCart(menu)
  endRun()
}

/** Later courses join the menu that waits in the cart, unless that is on its way to the kitchen as it stands. */
function putInCart(menu: MenuHeader) {
  const { lines, tries } = page.cart
  const sent = new Set([...tries.values()].flatMap(cart => [...cart.keys()]))
  const place = lines.findIndex(line => line.isMenuHeader && line.id === menu.id && !sent.has(line))
  const begun = lines[place]
  if (begun?.isMenuHeader) lines[place] = { ...begun, ...joinMenu(begun, menu) }
  else lines.push({ ...menu, quantity: 1, course: page.course })
}

/** Sends one course of all menus as an order of its own. */
export async function dmSendPase(courseId: string) {
  const run = page.menuRun
  const course = run && openCourses(run.composition).find(({ id }) => id === courseId)
  if (!course || run.sending) return
  if (!pickedIn(run.composition, courseId))
    return alert('Selecciona al menos un plato del pase para enviarlo')
  const table = selectedTable()
  if (!table) return alert('No hay mesa seleccionada')

  const items = linesOfCourses(run.composition, [course], new Date(serviceTime()))
  const sameEachTry = run.tries.get(courseId) ?? {
    idempotency_key: idempotencyKey(),
    urgente: _consumeUrgenteFlag(),
  }
  run.tries.set(courseId, sameEachTry)
  changeRun({ sending: true })
  const { data, error } = await whileShown(() =>
    backendClient
      .from('comandas')
      .insert({
        local_id: page.restaurantId,
        mesa_id: table.id,
        sesion_id: table.sesion_actual_id,
        tipo: 'Mesa',
        estado: 'en_cocina',
        impresa: false,
        items,
        total: totalOf(items, currency().decimals),
        ...sameEachTry,
      })
      .select()
      .single(),
  )
  run.sending = false
  // '23505': it had been stored before, and only the answer was lost
  if (error && error.code !== '23505') {
    redraw()
    return alert(`❌ Error al enviar: ${error.message}`)
  }
  tellCashiers('force_sync', { mesa_id: table.id, comanda: data })
  run.composition = markSent(run.composition, [courseId])
  if (page.menuRun !== run) return
  if (!isComplete(run.composition)) return changeRun({ slide: 0 })
  endRun()
  waiterToast('✓ Menú completo')
}
