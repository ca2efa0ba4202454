/**
 * The sales while the restaurant is open, for an owner who is somewhere else: a page to look at, on a phone or a laptop.
 *
 *   frame.ts    the menu and what stands around the figures
 *   figures.ts  cards, charts and the best of their kind
 *   history.ts  the orders one by one
 *   data.ts     what is read, and when
 */
import { redraw, startDrawing } from '../shared/draw.ts'
import { publish } from '../shared/handlers.ts'
import { followAddress } from '../shared/kit/address.ts'
import { leaveForOwnPanel } from '../shared/own-panel.ts'
import { ownRestaurant } from '../shared/own-restaurant.ts'
import { panelsFor } from '../shared/panels.ts'
import { whenCorrected } from '../shared/sales/correct.ts'
import { rangeOf } from '../shared/sales/figures.ts'
import { followSales } from '../shared/sales/follow.ts'
import { openStaffPage } from '../shared/staff-page.ts'
import { history, loadFigures, readAll, refresh } from './data.ts'
import { frame } from './frame.ts'
import { filterType, historyPage } from './history.ts'
import { page } from './state.ts'

startDrawing(frame)
publish({ setFilter, filterType, historyPage })
const session = await openStaffPage()
if (!panelsFor(session.roles).some(panel => panel.key === 'dashboard'))
  leaveForOwnPanel(session.roles, 'dashboard')
else {
  page.restaurantName = session.restaurant
  page.restaurantId = await ownRestaurant(session)
  page.start = page.restaurantId ? 'running' : 'none'
  redraw()
  if (page.restaurantId) watchSales()
}

function watchSales() {
  followAddress((_, tab) => {
    page.range = rangeOf(tab)
    redraw()
    readAll()
  })
  followSales({ name: 'dashboard-live', restaurants: [page.restaurantId], anyway: 60_000 }, refresh)
  whenCorrected(() => Promise.all([loadFigures(), history.readAgain()]))
}

function setFilter(range: string) {
  location.hash = range === 'today' ? 'ventas' : `ventas/${range}`
}
