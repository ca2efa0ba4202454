/** Notes what became of the tickets of some orders: by it the kitchen's paper is known, and what it still lacks. */
import { notPrinted, onPaper } from '../../domain/orders/paper.ts'
import type { Rows } from '../../domain/rows.ts'
import { turnOf } from '../server/database/index.ts'
import { httpFunction } from '../server/http-function.ts'
import { mustWorkWith } from '../server/orders-of-staff.ts'

const isOut = `impresa_en = '{}', impresa_el = now(), impresa_por_device = split_part($2, ' ', 1),
  ultimo_error_impresion = null, intentos_impresion = 0, impresion_dudosa = false, device_imprimiendo = null,
  lock_expires_at = null`

export default httpFunction('note-printing', async ({ comandas, pagina, a_mano, fallo }, caller, { db }) => {
  await db.withAllRights(async query => {
    await mustWorkWith(query, caller, comandas, ['Cajero', 'Camarero'])
    if (a_mano) {
      await query(`update public.comandas set impresa = true, ${isOut} where id = any ($1::text::uuid[])`, [
        `{${comandas}}`,
        pagina,
      ])
      return
    }
    // a page that was only slow knows nothing of the tickets any more once another one has taken the order
    const orders = await query<Pick<Rows['comandas'], 'id' | 'items'>>(
      `select id::text, items from public.comandas where id = any ($1::text::uuid[]) and device_imprimiendo = $2
       order by id for no key update`,
      [`{${comandas}}`, pagina],
    )
    for (const { id, items } of orders) {
      if (!fallo)
        await query(
          `update public.comandas set ${isOut}, items = $3::text::jsonb where id = $1::text::uuid`,
          [id, pagina, JSON.stringify(onPaper(items))],
        )
      else
        await query(
          `update public.comandas set intentos_impresion = intentos_impresion + 1, ultimo_error_impresion = left($2, 1000),
             impresa_en = array(select distinct unnest(impresa_en || $3::text::text[])),
             impresion_dudosa = impresion_dudosa or $4::text::boolean,
             items = case when impresa_en || $3::text::text[] = '{}' and not (impresion_dudosa or $4::text::boolean)
               then $5::text::jsonb else items end,
             device_imprimiendo = null, lock_expires_at = now() + interval '30 seconds'
           where id = $1::text::uuid`,
          [
            id,
            fallo.error,
            `{${fallo.impresa_en.map(key => JSON.stringify(key))}}`,
            String(fallo.dudosa),
            JSON.stringify(notPrinted(items)),
          ],
        )
    }
  }, turnOf(caller))
  return {}
})
