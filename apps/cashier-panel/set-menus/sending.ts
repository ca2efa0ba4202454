/** Full courses leave the builder: into the cart, or straight to the kitchen. */
import {
  fullCourses,
  isComplete,
  type MenuCourse,
  markSent,
  menusFor,
  openCourses,
  startedCourses,
} from '../../../domain/set-menus/index.ts'
import { handleAutoPrint } from '../../shared/dining-room/print-order.ts'
import { endRun, menuRun } from '../../shared/dining-room/set-menus/run.ts'
import { sendCourses } from '../../shared/dining-room/set-menus/send-courses.ts'
import { agreesTo } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { cart } from '../quick-add/cart.ts'
import { _resolveMesaPaxForInsert } from '../quick-add/diners.ts'
import { confirmQuickAdd } from '../quick-add/send.ts'

// ---------------------------------------------------------------- into the cart

/** "AÑADIR MENÚ" */
export async function cashierDmConfirm() {
  const run = menuRun()
  const guests = run?.receiver.guests
  if (!guests) return
  const courses = fullCourses(run.composition)
  if (!courses.length) return mostrarNotificacion('Completa al menos un pase para añadir', 'error')
  const begun = startedCourses(run.composition).filter(course => !courses.includes(course))
  // guests at a table get the other courses later; what is taken along goes as it is
  const missing = guests.table ? begun : openCourses(run.composition).filter(one => !courses.includes(one))
  if (missing.length && !(await agreesTo(leftOut(missing, begun.length > 0), '🍽️', 'Añadir'))) return
  if (menuRun() !== run) return
  for (const menu of menusFor(run.composition, courses)) guests.putInCart(menu)
  const composition = markSent(
    run.composition,
    courses.map(({ id }) => id),
  )
  endRun()
  if (guests.sendAtOnce) {
    if (await confirmQuickAdd()) tellSent(courses)
  } else if (!isComplete(composition))
    mostrarNotificacion(`✓ ${courses.length} pase(s) añadido(s) al carrito`, 'success')
}

const tellSent = (courses: MenuCourse[]) =>
  mostrarNotificacion(
    `✓ ${named(courses, ' + ')} ${courses.length > 1 ? 'enviados' : 'enviado'} a cocina`,
    'success',
  )

const leftOut = (courses: MenuCourse[], losesDishes: boolean) =>
  `Faltan platos en ${named(courses, ' y ')}.\n¿Añadir solo los pases completos?${losesDishes ? ' Los demás platos elegidos se pierden.' : ''}`

const named = (courses: MenuCourse[], joint: string) => courses.map(({ nombre }) => nombre).join(joint)

// ---------------------------------------------------------------- straight to the kitchen

/** Sends those of these courses that are full as one order. */
export async function cashierDmSendPases(courseIds: string | string[]) {
  const run = menuRun()
  const guests = run?.receiver.guests
  if (!guests || run.sending) return
  // an order that is taken along goes to the kitchen as a whole
  if (!guests.table) return cashierDmConfirm()
  const full = fullCourses(run.composition)
  const courses = [courseIds].flat().flatMap(id => full.find(course => course.id === id) ?? [])
  if (!courses.length) return mostrarNotificacion('No hay pases completos para enviar', 'error')
  run.sending = true
  // whoever has begun to order at a free table has been asked already
  const asked = cart.tableId === guests.table.id && cart.diners
  const comensales = asked || (await _resolveMesaPaxForInsert(guests.table))
  run.sending = false
  if (!comensales) return
  const sent = await sendCourses(run, guests, courses, { comensales, creado_por: 'Caja' })
  if ('error' in sent) return mostrarNotificacion(`❌ Error al enviar: ${sent.error}`, 'error')
  handleAutoPrint(sent.order)
  if (sent.problem) return alert(sent.problem)
  tellSent(courses)
  if (sent.isComplete) mostrarNotificacion('✓ Menú completo', 'success')
}

export const cashierDmSendPase = (courseId: string) => cashierDmSendPases(courseId)

export function cashierDmSendReady() {
  const run = menuRun()
  if (run) return cashierDmSendPases(fullCourses(run.composition).map(({ id }) => id))
}
