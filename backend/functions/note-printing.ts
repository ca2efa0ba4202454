/** Notes what became of the tickets of some orders: by it the kitchen's paper is known, and what it still lacks. */
import { notPrinted, onPaper, toPrinters } from '../../domain/orders/paper.ts'
import type { Rows } from '../../domain/rows.ts'
import { turnOf } from '../server/database/index.ts'
import { httpFunction } from '../server/http-function.ts'
import { mustWorkWith } from '../server/orders-of-staff.ts'

type Printed = Pick<Rows['comandas'], 'id' | 'items' | 'mesa_id' | 'device_imprimiendo'>

export default httpFunction('note-printing', async ({ comandas, pagina, a_mano, fallo }, caller, { db }) => {
  await db.withAllRights(async query => {
    await mustWorkWith(query, caller, comandas, ['Cajero', 'Camarero'])
    const orders = await query<Printed>(
      `select id::text, items, mesa_id::text, device_imprimiendo from public.comandas
       where id = any ($1::text::uuid[]) order by id for no key update`,
      [`{${comandas}}`],
    )
    for (const { id, items, mesa_id, device_imprimiendo } of orders) {
      if (!fallo) {
        const said = onPaper(a_mano ? toPrinters(items, mesa_id) : items)
        await query(
          `update public.comandas set items = $2::text::jsonb, impresa_en = '{}', impresa_el = now(),
             impresa_por_device = split_part($3, ' ', 1), ultimo_error_impresion = null, intentos_impresion = 0,
             impresion_dudosa = false, device_imprimiendo = null, lock_expires_at = null
           where id = $1::text::uuid`,
          [id, JSON.stringify(said), pagina],
        )
      } else if (device_imprimiendo === pagina) {
        // a page that was only slow: what it says of a failure is not true any more once another has taken the order
        const isNothingOut = !fallo.impresa_en.length && !fallo.dudosa
        await query(
          `update public.comandas set items = $2::text::jsonb, intentos_impresion = intentos_impresion + 1,
             ultimo_error_impresion = $3, impresa_en = $4::text::text[], impresion_dudosa = $5::text::boolean,
             device_imprimiendo = null, lock_expires_at = now() + interval '30 seconds'
           where id = $1::text::uuid`,
          [
            id,
            JSON.stringify(isNothingOut ? notPrinted(items) : items),
            fallo.error,
            `{${fallo.impresa_en.map(key => JSON.stringify(key))}}`,
            String(fallo.dudosa),
          ],
        )
      }
    }
  }, turnOf(caller))
  return {}
})
