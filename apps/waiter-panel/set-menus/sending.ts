/** Chosen menus leave the builder: into the cart, to the kitchen at once, or into the line that waited for them. */
import { isChosenFor, isWaitingDessert } from '../../../domain/orders/line-changes.ts'
import { placeOf } from '../../../domain/orders/seen-line.ts'
import {
  chosenDessert,
  menusFor,
  openCourses,
  pickedIn,
  startedCourses,
} from '../../../domain/set-menus/index.ts'
import { orders } from '../../shared/dining-room/live.ts'
import {
  changeRun,
  endRun,
  type MenuRun,
  menuRun,
  type WaitingLine,
} from '../../shared/dining-room/set-menus/run.ts'
import { sendCourses } from '../../shared/dining-room/set-menus/send-courses.ts'
import { redraw } from '../../shared/draw.ts'
import { stepOn } from '../../shared/take-step.ts'
import { watchForPaper } from '../order/paper.ts'
import { waiterToast } from '../toast.ts'

/** "AÑADIR": every course of which something was chosen. */
export function confirmDmSelectionModal() {
  const run = menuRun()
  if (!run) return
  const courses = startedCourses(run.composition)
  if (!courses.length) return alert('Selecciona al menos un plato en algún pase para añadir')
  const { guests, waiting } = run.receiver
  if (waiting) return storeLaterDessert(run, waiting)
  for (const menu of menusFor(run.composition, courses)) guests.putInCart(menu)
  endRun()
}

/** The dessert that a guest had left for later takes the place of the line that waits for it. */
async function storeLaterDessert(run: MenuRun, { orderId, seen }: WaitingLine) {
  const dessert = chosenDessert(run.composition)
  if (!dessert || run.sending) return
  const plato = { ...seen, comanda_id: orderId }
  changeRun({ sending: true })
  const { error, done } = await stepOn(orders, [orderId], { que: 'postre', plato, postre: dessert })
  run.sending = false
  redraw()
  if (error) return alert(`Error al actualizar el postre: ${error.message}`)
  const order = orders.get(orderId)
  const items = order?.items ?? []
  if (!done && placeOf(items, seen, isWaitingDessert) >= 0)
    return alert('El menú ya está pagado: elige un postre sin suplemento, o añádelo aparte.')
  if (menuRun() === run) endRun()
  if (done) {
    waiterToast('¡Postre actualizado!')
    return watchForPaper(order?.mesa_id)
  }
  const isChosen = items.some(line => isChosenFor(line, seen.line.id))
  waiterToast(isChosen ? 'El postre ya estaba elegido' : 'Ese menú ya no está en la cuenta', 4000)
}

/** Sends one course of all menus as an order of its own. */
export async function dmSendPase(courseId: string) {
  const run = menuRun()
  const course = run && openCourses(run.composition).find(({ id }) => id === courseId)
  if (!course || run.sending) return
  if (!pickedIn(run.composition, courseId))
    return alert('Selecciona al menos un plato del pase para enviarlo')
  const { guests } = run.receiver
  if (!guests) return alert('No hay mesa seleccionada')
  const sent = await sendCourses(run, guests, [course])
  if ('error' in sent) return alert(`❌ Error al enviar: ${sent.error}`)
  watchForPaper(guests.table?.id)
  if (sent.problem) alert(sent.problem)
  if (sent.isComplete) waiterToast('✓ Menú completo')
}
