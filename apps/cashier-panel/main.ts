/** The till. */
import { showNotThereYet } from '../shared/not-there-yet.ts'
import { openStaffPage } from '../shared/staff-page.ts'

showNotThereYet('La caja', await openStaffPage())
