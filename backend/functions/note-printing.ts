/** Notes what became of the tickets of some orders: by it the kitchen's paper is known, and what it still lacks. */
import { notPrinted, onPaper, onPaperAt } from '../../domain/orders/paper.ts'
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
    const orders = await query<Pick<Rows['comandas'], 'id' | 'items' | 'impresa_en' | 'impresion_dudosa'>>(
      `select id::text, items, impresa_en, impresion_dudosa from public.comandas where id = any ($1::text::uuid[]) and device_imprimiendo = $2
       order by id for no key update`,
      [`{${comandas}}`, pagina],
    )
    for (const { id, items, impresa_en, impresion_dudosa } of orders) {
      if (!fallo) {
        await query(
          `update public.comandas set ${isOut}, items = $3::text::jsonb where id = $1::text::uuid`,
          [id, pagina, JSON.stringify(onPaper(items))],
        )
        continue
      }
      const out = [...new Set([...impresa_en, ...fallo.impresa_en])]
      // until somebody has looked, the same tickets stay on their way
      const isInDoubt = impresion_dudosa || fallo.dudosa
      const told = out.length ? onPaperAt(out, items) : notPrinted(items)
      await query(
        `update public.comandas set intentos_impresion = intentos_impresion + 1, ultimo_error_impresion = left($2, 1000),
           impresa_en = $3::text::text[], impresion_dudosa = $4::text::boolean, items = $5::text::jsonb,
           device_imprimiendo = null, lock_expires_at = now() + interval '30 seconds'
         where id = $1::text::uuid`,
        [
          id,
          fallo.error,
          `{${isInDoubt ? out.map(key => JSON.stringify(key)) : ''}}`,
          String(isInDoubt),
          JSON.stringify(isInDoubt ? items : told),
        ],
      )
    }
  }, turnOf(caller))
  return {}
})
