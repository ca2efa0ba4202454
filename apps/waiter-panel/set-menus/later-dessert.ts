/** The dessert of a set menu that its guest had left for later: it takes the place of the line that waits for it. */
import { chooseDessert } from '../../../domain/orders/line-changes.ts'
import { seeLine } from '../../../domain/orders/seen-line.ts'
import { chosenDessert, openCourses, startDessert } from '../../../domain/set-menus/index.ts'
import { redraw } from '../../shared/draw.ts'
import { orders } from '../live.ts'
import { page } from '../state.ts'
import { waiterToast } from '../toast.ts'
import { menuWithId } from './menus.ts'
import { changeRun, endRun, type MenuRun, startRun } from './run.ts'

export async function choosePendingDessert(
  orderId: string,
  lineIndex: number,
  menuId: string,
  courseId: string,
) {
  const seen = seeLine(orders.get(orderId)?.items ?? [], lineIndex)
  if (!seen) return
  const menu = await menuWithId(menuId)
  const composition = menu && startDessert(menu, courseId)
  if (!composition || !openCourses(composition).length)
    return alert('No se encontró la configuración del menú original.')
  startRun(composition, { orderId, seen })
}

export async function storeLaterDessert(run: MenuRun, { orderId, seen }: NonNullable<MenuRun['waiting']>) {
  const dessert = chosenDessert(run.composition)
  if (!dessert || run.sending) return
  changeRun({ sending: true })
  const { error, done } = await orders.change(orderId, order => chooseDessert(order, seen, dessert))
  run.sending = false
  if (error) {
    redraw()
    return alert(`Error al actualizar el postre: ${error.message}`)
  }
  if (page.menuRun === run) endRun()
  waiterToast(done ? '¡Postre actualizado!' : 'El postre ya estaba elegido')
}
