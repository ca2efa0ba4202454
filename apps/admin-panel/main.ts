/**
 * The back office, where owners and managers set up their restaurant. Others who come here are sent to their own app.
 *
 *   views.ts        the views and what loads them; each has a folder of its own
 *   navigation.ts   opens them by their address
 *   frame.ts        what stands around them
 *   restaurants/    which restaurant is managed, and the ways to another one
 *   state.ts        what all of them know: the restaurant that is managed
 */
import '../shared/debug-console.ts'
import { redraw, startDrawing } from '../shared/draw.ts'
import { publish } from '../shared/handlers.ts'
import { followAddress } from '../shared/kit/address.ts'
import { leaveForOwnPanel } from '../shared/own-panel.ts'
import { firstPanel, onPhone, panelsFor } from '../shared/panels.ts'
import { openStaffPage } from '../shared/staff-page.ts'
import { gdRefreshAlerts } from './expenses/alerts.ts'
import { frame } from './frame.ts'
import { adminLogout } from './logout.ts'
import { openAdminView, reopen, viewsHere } from './navigation.ts'
import { _addNewLocal } from './restaurants/new.ts'
import { showLocalSelector } from './restaurants/pickers.ts'
import { resolveAdminLocal } from './restaurants/resolve.ts'
import { _switchLocal } from './restaurants/switch.ts'
import { page } from './state.ts'
import { offerSupport } from './support.ts'

startDrawing(frame)
followAddress(openAdminView)
publish({ adminLogout, showLocalSelector, selectLocal: _switchLocal, _switchLocal, _addNewLocal })
const session = await openStaffPage()
const isManager = panelsFor(session.roles).some(panel => panel.key === 'admin-panel')
if (isManager) await adminBoot()
else if (firstPanel(session.roles, onPhone()) !== 'admin-panel')
  leaveForOwnPanel(session.roles, 'admin-panel')
else page.start = 'none'
redraw()

async function adminBoot() {
  page.start = (await resolveAdminLocal(session)) ? 'running' : 'choosing'
  // only now is it known that the view is the owner's
  if (page.entry && !viewsHere().includes(page.entry)) openAdminView('', '')
  reopen()
  // its count stands in the sidebar, whichever view is open
  if (page.start === 'running') gdRefreshAlerts()
  offerSupport()
}
