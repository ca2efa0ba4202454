/**
 * The floor plan on a screen of its own, for one restaurant: that of whoever is signed in. It changes the same rooms and
 * tables as the back office.
 */
import { startDrawing } from '../shared/draw.ts'
import { floor, hasSketches, loadFloor } from '../shared/floor-plan/floor.ts'
import { askAbout, guardTab } from '../shared/kit/leaving.ts'
import { leaveForOwnPanel } from '../shared/own-panel.ts'
import { panelsFor } from '../shared/panels.ts'
import { openStaffPage } from '../shared/staff-page.ts'
import { floorPlanEditor } from './view.ts'

startDrawing(floorPlanEditor)
askAbout(floor, hasSketches)
guardTab()
const session = await openStaffPage()
if (panelsFor(session.roles).some(panel => panel.key === 'admin-panel')) {
  floor.restaurant = session.local_id || (localStorage.getItem('admin_local_id') ?? '')
  if (floor.restaurant) await loadFloor()
} else leaveForOwnPanel(session.roles, 'admin-panel')
