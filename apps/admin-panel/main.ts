/** The back office, for managers. Others who come here are sent to their own app. */
import { showNotThereYet } from '../shared/not-there-yet.ts'
import { addressOf, firstPanel, onPhone, panelsFor } from '../shared/panels.ts'
import { openStaffPage } from '../shared/staff-page.ts'

const session = await openStaffPage()
const isManager = panelsFor(session.roles).some(panel => panel.key === 'admin-panel')
const own = firstPanel(session.roles, onPhone())
if (isManager || own === 'admin-panel') showNotThereYet('El panel de administración', session)
else location.replace(addressOf(own))
