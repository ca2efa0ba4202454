/** The riders' app. */
import { showNotThereYet } from '../shared/not-there-yet.ts'
import { openStaffPage } from '../shared/staff-page.ts'

showNotThereYet('La app de reparto', await openStaffPage({ branded: false }))
