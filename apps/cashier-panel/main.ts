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
 * Restaurant, tables and orders come from shared/dining-room, what else the rooms share is in state.ts. Screens lean on
 * them and they know no screen: what follows from news is connected here.
 */
import '../shared/debug-console.ts'
import '../shared/update-detector.ts'
import './published.ts'
import { afterLoading, fetchData, followChanges } from '../shared/dining-room/data.ts'
import { orders, tables } from '../shared/dining-room/live.ts'
import { restaurant } from '../shared/dining-room/restaurant.ts'
import { afterDrawing, redraw, startDrawing } from '../shared/draw.ts'
import { ownRestaurant } from '../shared/own-restaurant.ts'
import { openStaffPage } from '../shared/staff-page.ts'
import { countPendingBookings, followBookings } from './bookings.ts'
import { _verifyPendingTablePayments } from './diner-payments.ts'
import { ringForCall } from './floor/calls.ts'
import { watchPass } from './floor/pass.ts'
import { leaveEmptyBar, stayInRoom } from './floor/rooms.ts'
import { mostrarNotificacion } from './notice.ts'
import { startPayments } from './payment/index.ts'
import { startPrinting } from './printing/index.ts'
import { settleQuickAdd } from './quick-add/send.ts'
import { checkAperturaCaja, followRegisters } from './register/session.ts'
import { checkCajaStale } from './register/stale.ts'
import { page } from './state.ts'
import { followSync, printNewOrder } from './sync.ts'
import { hearOfOrder, hearOfTable, onBill, readBillAgain } from './table/bill.ts'
import { freePaidTable } from './table/paid-up.ts'
import { followOpenTable } from './table-news.ts'
import { _loadDeliveryChannelsAndZones, sendLeftOrders } from './takeaway/index.ts'
import { view } from './view.ts'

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
  _loadDeliveryChannelsAndZones()
  afterLoading(() => {
    page.start = 'running'
  })
  afterLoading(stayInRoom)
  afterLoading(watchPass)
  afterLoading(settleQuickAdd)
  await Promise.all([fetchData(), checkAperturaCaja()])
  // what was there when the page was opened is no news
  afterLoading(readBillAgain)
  for (const hear of [ringForCall, leaveEmptyBar, hearOfTable]) tables.onNews(hear)
  for (const hear of [printNewOrder, watchPass, settleQuickAdd, hearOfOrder]) orders.onNews(hear)
  onBill(freePaidTable)
  followChanges('cashier-panel-changes', 4000)
  followSync()
  followBookings()
  followRegisters()
  checkCajaStale()
  startPrinting()
  afterDrawing(followOpenTable)
  startPayments()
  sendLeftOrders()
  setInterval(redraw, 1000) // the clock
  repeat(countPendingBookings, 0, 30_000)
  repeat(_verifyPendingTablePayments, 5000, 45_000)
}

function repeat(work: () => unknown, first: number, between: number) {
  setTimeout(work, first)
  setInterval(work, between)
}
