/**
 * The till, for a touch screen at the counter. Start-up, in the order it happens. Its rooms:
 *
 *   floor/       the tables as they stand (floor.ts), calls, diners, dishes at the pass; moves, joins and frees tables
 *   table/       the panel of one table (panel.ts): its bill, divided or whole, and the ways of paying
 *   quick-add/   adds products to a table; set-menus/ puts set menus together for it
 *   payment/     takes the money
 *   takeaway/    takes orders that are picked up or delivered; boards/ follows them
 *   club/        the club's member at a table, and what there is for that person; gift-cards/ sells and redeems them
 *   register/    opens, counts and closes the register
 *   printing/    kitchen tickets and receipts
 *   settings/    what is set for this till
 *
 * The floor and the bars are the first screen; the rest comes right after it (later.ts, rest.ts).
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
import { showOneToastAtATime } from '../shared/toast.ts'
import { watchPass } from './floor/pass.ts'
import { stayInRoom } from './floor/rooms.ts'
import { bringRest } from './later.ts'
import { mostrarNotificacion } from './notice.ts'
import { checkAperturaCaja } from './register/session.ts'
import { page } from './state.ts'
import { view } from './view.ts'

showOneToastAtATime()
startDrawing(view)
const session = await openStaffPage()
await init()

async function init() {
  restaurant.id = await ownRestaurant(session, () => mostrarNotificacion('Reconectando…', 'warning'))
  if (!restaurant.id) {
    page.start = 'none'
    redraw()
    return alert('Atención: No se ha configurado un local en la base de datos.')
  }
  afterLoading(() => {
    if (page.start === 'loading') page.view = usualView()
    page.start = 'running'
  })
  afterLoading(stayInRoom)
  afterLoading(watchPass)
  await Promise.all([fetchData(), checkAperturaCaja()])
  await bringRest(
    () => import('./rest.ts'),
    rest => rest.startWork(),
  )
}

/** A house without tables begins with what is taken along, or with what is brought. */
function usualView(): typeof page.view {
  const { salon, takeaway } = restaurant.services
  if (salon !== false) return page.view
  return takeaway === false ? 'delivery' : 'takeaway'
}
