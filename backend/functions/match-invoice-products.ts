/** Finds the products of a stored expense in the catalogue of supplier prices, which grows with it. */
import type { AnswerOf } from '../../domain/http-functions/index.ts'
import { httpFunction } from '../server/http-function.ts'

export default httpFunction('match-invoice-products', async ({ local_id, factura_id }, caller, { db }) => {
  const [{ matches }] = await db.as(caller, query =>
    query<{ matches: AnswerOf<'match-invoice-products'> }>(
      'select access.match_invoice($1::text::uuid, $2::text::uuid) as matches',
      [local_id, factura_id],
    ),
  )
  return matches
})
