/** The dessert of a set menu that its guest had left for later: chosen in the builder, for the line that waits for it. */
import { seeLine } from '../../../domain/orders/seen-line.ts'
import { openCourses, startDessert } from '../../../domain/set-menus/index.ts'
import { orders } from '../../shared/dining-room/live.ts'
import { menuBuilder } from './builder.ts'
import { menuWithId } from './menus.ts'
import { startRun } from './run.ts'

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
  startRun(menuBuilder, composition, { orderId, seen })
}
