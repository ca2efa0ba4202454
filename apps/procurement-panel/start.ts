/**
 * The start of the four pages for who purchases: what the ingredients cost, what is ordered, and what is made of them. Each has a
 * folder of its own with its `main.ts`.
 *
 *   frame.ts        the menu and what stands around a page
 *   data.ts         the ingredients and the suppliers, which all of them need
 *   ingredient.ts   the dialog "Nuevo Producto"
 */
import { redraw, startDrawing } from '../shared/draw.ts'
import { guardTab } from '../shared/kit/leaving.ts'
import { leaveForOwnPanel } from '../shared/own-panel.ts'
import { ownRestaurant } from '../shared/own-restaurant.ts'
import { panelsFor } from '../shared/panels.ts'
import { openStaffPage } from '../shared/staff-page.ts'
import { loadProcurementData, page } from './data.ts'
import { frame } from './frame.ts'

/** Shows the page and reads what it needs. Answers once its restaurant is known. */
export async function initProcurementPage(draw: () => unknown) {
  console.log('Procurement Panel Initialized')
  startDrawing(() => frame(draw()))
  const session = await openStaffPage()
  if (!panelsFor(session.roles).some(({ key }) => key === 'procurement-panel')) {
    leaveForOwnPanel(session.roles, 'procurement-panel')
    return new Promise<never>(() => {})
  }
  guardTab()
  page.restaurantName = session.restaurant || 'Zantivo'
  page.restaurantId = await ownRestaurant(session)
  redraw()
  loadProcurementData()
}
