/** A till asks how the diners' checkouts of its restaurant stand. The service follows them by itself too. */
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'

export default httpFunction('verify-table-payment', async ({ local_id }, caller, { db, checkouts }) => {
  const [restaurant] = await db.as(caller, query =>
    query<{ id: string }>(`select id::text from access.restaurants_as('Cajero') id where id::text = $1`, [
      local_id,
    ]),
  )
  if (!restaurant) throw new RequestError(403, '42501', 'No tienes permiso en este restaurante.')
  await checkouts.lookAtAll(restaurant.id)
  return {}
})
