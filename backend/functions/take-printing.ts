/** Locks orders for printing: every ticket is printed once, by whichever till takes its order first. */
import { notPrinted, toPrinters } from '../../domain/orders/paper.ts'
import type { Rows } from '../../domain/rows.ts'
import { turnOf } from '../server/database/index.ts'
import { httpFunction } from '../server/http-function.ts'
import { mustWorkWith } from '../server/orders-of-staff.ts'

/**
 * The lock of a till that died ends after half a minute; the next till cannot know whether the ticket is out. Retries follow by
 * themselves after a while, nine times at most, and never when the ticket may be out: then a person asks.
 */
const mayBeTaken = `case
  when device_imprimiendo = $2 then true
  when device_imprimiendo is not null then lock_expires_at < now()
  when $3 <> '' or ultimo_error_impresion is null then true
  else lock_expires_at < now() and intentos_impresion < 9 and not impresion_dudosa end`

type Free = Pick<Rows['comandas'], 'id' | 'items' | 'mesa_id' | 'impresa_en' | 'impresion_dudosa'> & {
  is_own: boolean
}

export default httpFunction('take-printing', async ({ comandas, pagina, como = '' }, caller, { db }) =>
  db.withAllRights(async query => {
    const isAgain = como === 'otra_vez'
    await mustWorkWith(query, caller, comandas, ['Cajero', 'Camarero'])
    const free = await query<Free>(
      `select id::text, items, mesa_id::text, impresa_en, impresion_dudosa,
         coalesce(device_imprimiendo = $2, false) as is_own from public.comandas
       where id = any ($1::text::uuid[]) and ($3 = 'otra_vez' or not impresa) and ${mayBeTaken}
       order by id for no key update`,
      [`{${comandas}}`, pagina, como],
    )
    for (const { id, items, mesa_id, impresa_en, impresion_dudosa, is_own } of free) {
      // where some tickets of the last try are out, the others say the same
      const isHalfOut = impresa_en.length > 0 && !isAgain
      // a page that asks again has had no answer, and printed nothing
      const lines = is_own && !impresion_dudosa ? notPrinted(items) : items
      await query(
        `update public.comandas set device_imprimiendo = $2, lock_expires_at = now() + interval '30 seconds',
           impresion_dudosa = $3 <> 'otra_vez' and (impresion_dudosa or coalesce(device_imprimiendo <> $2, false)),
           impresa_en = case when $3 = 'otra_vez' then '{}' else impresa_en end, items = $4::text::jsonb
         where id = $1::text::uuid`,
        [id, pagina, como, JSON.stringify(isHalfOut ? items : toPrinters(lines, mesa_id, isAgain))],
      )
    }
    const [{ taken }] = await query<{ taken: Rows['comandas'][] }>(
      `select coalesce(jsonb_agg(o order by creado_el), '[]') as taken from public.comandas o
       where id = any ($1::text::uuid[])`,
      [`{${free.map(({ id }) => id)}}`],
    )
    return { comandas: taken }
  }, turnOf(caller)),
)
