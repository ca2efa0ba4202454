/**
 * The back office, where owners and managers set up their restaurant. Others who come here are sent to their own app.
 *
 *   views.ts        the views and what loads them; each has a folder of its own
 *   navigation.ts   opens them by their address
 *   frame.ts        what stands around them
 *   state.ts        what all of them know: the restaurant that is managed
 */
import '../shared/debug-console.ts'
import { startDrawing } from '../shared/draw.ts'
import { followAddress } from '../shared/kit/address.ts'
import { ownRestaurant } from '../shared/own-restaurant.ts'
import { addressOf, firstPanel, onPhone, panelsFor } from '../shared/panels.ts'
import { openStaffPage } from '../shared/staff-page.ts'
import { frame } from './frame.ts'
import { openAdminView, reopen } from './navigation.ts'
import { page } from './state.ts'

startDrawing(frame)
followAddress(openAdminView)
const session = await openStaffPage()
const isManager = panelsFor(session.roles).some(panel => panel.key === 'admin-panel')
const own = firstPanel(session.roles, onPhone())
if (isManager || own === 'admin-panel') await adminBoot()
else location.replace(addressOf(own))

async function adminBoot() {
  page.adminLocalId = isManager ? await ownRestaurant(session) : ''
  page.restaurantName = session.impersonating ? `[SUPERADMIN] ${session.restaurant}` : session.restaurant
  page.start = page.adminLocalId ? 'running' : 'none'
  reopen()
}
