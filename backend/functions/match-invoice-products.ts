/** Finds the products of a stored expense in the catalogue of supplier prices, which grows with it. */
import type { HttpFunction } from '../server/functions.ts'

interface Matches {
  /** New in the catalogue. */
  created: { id: string }[]
  /** Known; `alerta` where the price has risen by more than the owner allows. */
  matched: { id: string; alerta: boolean }[]
  /** Left to the owner. */
  pending: { id: string }[]
}

const matchInvoiceProducts: HttpFunction<{ local_id?: string; factura_id?: string }> = async (
  { local_id = null, factura_id = null },
  caller,
  { db },
) => {
  const [{ matches }] = await db.as(caller, query =>
    query<{ matches: Matches }>('select access.match_invoice($1::text::uuid, $2::text::uuid) as matches', [
      local_id,
      factura_id,
    ]),
  )
  return matches
}

export default matchInvoiceProducts
