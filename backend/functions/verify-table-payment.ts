/** A till asks how the diners' checkouts of its restaurant stand. The service follows them by itself too. */
import { RequestError } from '../server/errors.ts'
import type { HttpFunction } from '../server/functions.ts'

const verifyTablePayment: HttpFunction<{ local_id?: string }> = async (
  { local_id },
  caller,
  { db, checkouts },
) => {
  const [restaurant] = await db.as(caller, query =>
    query<{ id: string }>(`select id::text from access.restaurants_as('Cajero') id where id::text = $1`, [
      local_id ?? null,
    ]),
  )
  if (!restaurant) throw new RequestError(403, '42501', 'No tienes permiso en este restaurante.')
  await checkouts.lookAtAll(restaurant.id)
  return {}
}

export default verifyTablePayment
