/** A till whose printer is slow keeps its lock on the orders that it prints, as long as its tickets still say how they stand. */
import { isStillSo } from '../../domain/orders/paper.ts'
import type { Rows } from '../../domain/rows.ts'
import { turnOf } from '../server/database/index.ts'
import { httpFunction } from '../server/http-function.ts'
import { mustWorkWith } from '../server/orders-of-staff.ts'

export default httpFunction('hold-printing', async ({ comandas, pagina }, caller, { db }) =>
  db.withAllRights(async query => {
    await mustWorkWith(query, caller, comandas, ['Cajero', 'Camarero'])
    const held = await query<Pick<Rows['comandas'], 'items' | 'mesa_id'>>(
      `update public.comandas set lock_expires_at = now() + interval '30 seconds'
       where id = any ($1::text::uuid[]) and device_imprimiendo = $2 returning items, mesa_id::text`,
      [`{${comandas}}`, pagina],
    )
    return {
      es_mia:
        held.length === comandas.length && held.every(({ items, mesa_id }) => isStillSo(items, mesa_id)),
    }
  }, turnOf(caller)),
)
