/** A till asks how the diners' checkouts of its restaurant stand. The service follows them by itself too. */
import { httpFunction } from '../server/http-function.ts'
import { mustWorkFor } from '../server/must-work-for.ts'

export default httpFunction('verify-table-payment', async ({ local_id }, caller, { db, checkouts }) => {
  await mustWorkFor(db, caller, local_id, 'Cajero')
  await checkouts.lookAtAll(local_id)
  return {}
})
