/** The dessert of a set menu that its guest had left for later: chosen in the builder, for the line that waits for it. */
import { seeLine } from '../../../domain/orders/seen-line.ts'
import { openCourses, startDessert } from '../../../domain/set-menus/index.ts'
import { orders } from '../../shared/dining-room/live.ts'
import { menuWithId } from '../../shared/dining-room/set-menus/menus.ts'
import { startRun } from '../../shared/dining-room/set-menus/run.ts'
import { menuBuilder } from './builder.ts'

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
  startRun(menuBuilder, composition, { waiting: { orderId, seen } })
}
