/** The till beyond its floor: what tables and bars open, and what goes on by itself. It comes after the first screen. */
import './published.ts'
import { afterLoading, followChanges } from '../shared/dining-room/data.ts'
import { orders, tables } from '../shared/dining-room/live.ts'
import { afterDrawing, redraw } from '../shared/draw.ts'
import { stayInApp } from '../shared/step-back.ts'
import { countPendingBookings, followBookings } from './bookings.ts'
import { _verifyPendingTablePayments } from './diner-payments.ts'
import { ringForCall } from './floor/calls.ts'
import { watchPass } from './floor/pass.ts'
import { leaveEmptyBar } from './floor/rooms.ts'
import { startPayments } from './payment/index.ts'
import { startPrinting } from './printing/index.ts'
import { settleQuickAdd } from './quick-add/send.ts'
import { followRegisters } from './register/session.ts'
import { checkCajaStale } from './register/stale.ts'
import { page } from './state.ts'
import { followSync } from './sync.ts'
import { hearOfOrder, hearOfTable, onBill, readBillAgain } from './table/bill.ts'
import { closeTableOverlay } from './table/open.ts'
import { freePaidTable } from './table/paid-up.ts'
import { followOpenTable } from './table-news.ts'
import { _loadDeliveryChannelsAndZones, sendLeftOrders } from './takeaway/index.ts'

export { ordersScreen } from './boards/index.ts'
export { crearMesaVirtual } from './floor/virtual-table.ts'
export { openRegaloModal } from './gift-cards/sale.ts'
export { abrirCajonMonedero, handleCajaBtn, openRetiradaModal } from './register/index.ts'
export { openSettings } from './settings/index.ts'
export { selectMesa } from './table/open.ts'
export { tablePanel } from './table/panel.ts'

/** Begins after the first load: what was there by then is no news. */
export function startWork() {
  // Not awaited, so the work below begins without waiting for the channels and zones.
  _loadDeliveryChannelsAndZones()
  // settleQuickAdd is hung on two hooks, here after a load and below on news of orders, so it has
  // to bear being called repeatedly.
  for (const follow of [settleQuickAdd, readBillAgain]) afterLoading(follow)
  // The listeners for tables and orders are in place before followChanges starts, so that the
  // first change it brings already finds them.
  for (const hear of [ringForCall, leaveEmptyBar, hearOfTable]) tables.onNews(hear)
  for (const hear of [watchPass, settleQuickAdd, hearOfOrder]) orders.onNews(hear)
  onBill(freePaidTable)
  followChanges('cashier-panel-changes', 4000)
  followSync()
  followBookings()
  followRegisters()
  checkCajaStale()
  startPrinting()
  afterDrawing(followOpenTable)
  startPayments()
  // Closes the table only if one is open; otherwise the callback does nothing and gives back the
  // empty tableId.
  stayInApp(() => page.tableId && closeTableOverlay())
  sendLeftOrders()
  setInterval(redraw, 1000) // the clock
  // A first delay of 0 still lets startWork finish before the count runs; after that it runs every
  // 30 seconds.
  repeat(countPendingBookings, 0, 30_000)
  repeat(_verifyPendingTablePayments, 5000, 45_000)
}

/**
 * Both times count from the call, not from one another. With 5000 and 45000 the work runs after 5,
 * 45 and 90 seconds, so the first gap is 40 seconds and the later ones 45. The timers are not
 * kept, so the work goes on for as long as the page is open.
 */
function repeat(work: () => unknown, first: number, between: number) {
  setTimeout(work, first)
  setInterval(work, between)
}
