/**
 * The waiters' page, for a phone in one hand. Start-up, in the order it happens. Its rooms:
 *
 *   floor/       the table map (floor.ts), dishes at the pass, calls; opens, moves, joins and frees tables
 *   order/       taking an order (order.ts): products go into the cart, the summary shows all of the table and sends it
 *   set-menus/   set menus, course by course (builder.ts)
 *   checkout/    takes the payment (checkout.ts) and prints
 *
 * The map is the first screen; the rest comes right after it (later.ts, rest.ts).
 *
 * Restaurant, tables and orders come from shared/dining-room, what else the rooms share is in state.ts. Screens lean on
 * them and they know no screen: what follows from news is connected in rest.ts.
 */
import '../shared/debug-console.ts'
import '../shared/update-detector.ts'
import { afterLoading, fetchData } from '../shared/dining-room/data.ts'
import { restaurant } from '../shared/dining-room/restaurant.ts'
import { redraw, startDrawing } from '../shared/draw.ts'
import { ownRestaurant } from '../shared/own-restaurant.ts'
import { openStaffPage } from '../shared/staff-page.ts'
import { stayInApp } from '../shared/step-back.ts'
import { showOneToastAtATime } from '../shared/toast.ts'
import { watchPass } from './floor/pass.ts'
import { showFloor, stayInRoom } from './floor/rooms.ts'
import { bringRest } from './later.ts'
import { keepCarts } from './order/kept-carts.ts'
import { page } from './state.ts'
import { waiterToast } from './toast.ts'
import { view } from './view.ts'

showOneToastAtATime()
startDrawing(view)
stayInApp(showFloor)
keepCarts()
const session = await openStaffPage()
await waiterStart()

async function waiterStart() {
  restaurant.id = await ownRestaurant(session, () => waiterToast('Reconectando…', 3000))
  if (!restaurant.id) {
    console.warn('No locales found for this user')
    page.start = 'none'
    return redraw()
  }
  afterLoading(() => {
    page.start = 'running'
  })
  afterLoading(stayInRoom)
  afterLoading(watchPass)
  await fetchData()
  await bringRest(
    () => import('./rest.ts'),
    rest => rest.startWork(),
  )
}
