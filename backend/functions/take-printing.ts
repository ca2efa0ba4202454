/** Takes orders for printing: every ticket is printed once, by whichever till takes its order first. */
import { toPrinters } from '../../domain/orders/paper.ts'
import type { Rows } from '../../domain/rows.ts'
import { turnOf } from '../server/database/index.ts'
import { httpFunction } from '../server/http-function.ts'
import { mustWorkWith } from '../server/orders-of-staff.ts'

/**
 * A till that died leaves its order to the next one after half a minute, which cannot know whether the ticket is out. What has
 * failed is tried again by itself after a while, nine times at most, and never when the ticket may be out: then a person asks.
 */
const mayBeTaken = `case
  when device_imprimiendo = $2 then true
  when device_imprimiendo is not null then lock_expires_at < now()
  when $3 <> '' or ultimo_error_impresion is null then true
  else lock_expires_at < now() and intentos_impresion < 9 and not impresion_dudosa end`

export default httpFunction('take-printing', async ({ comandas, pagina, como = '' }, caller, { db }) =>
  db.withAllRights(async query => {
    const isAgain = como === 'otra_vez'
    await mustWorkWith(query, caller, comandas, isAgain ? ['Cajero', 'Camarero'] : ['Cajero'])
    const taken = await query<Pick<Rows['comandas'], 'id' | 'items' | 'mesa_id' | 'impresa_en'>>(
      `update public.comandas o set device_imprimiendo = $2, lock_expires_at = now() + interval '30 seconds',
         impresion_dudosa = $3 <> 'otra_vez' and (impresion_dudosa or coalesce(device_imprimiendo <> $2, false)),
         impresa_en = case when $3 = 'otra_vez' then '{}' else impresa_en end
       from (select id as taken from public.comandas where id = any ($1::text::uuid[]) order by id for no key update) locked
       where id = taken and ($3 = 'otra_vez' or not impresa) and ${mayBeTaken}
       returning id::text, items, mesa_id::text, impresa_en`,
      [`{${comandas}}`, pagina, como],
    )
    // where some tickets of the last try are out, the others say the same
    for (const { id, items, mesa_id, impresa_en } of taken)
      if (!impresa_en.length)
        await query('update public.comandas set items = $2::text::jsonb where id = $1::text::uuid', [
          id,
          JSON.stringify(toPrinters(items, mesa_id, isAgain)),
        ])
    const [{ orders }] = await query<{ orders: Rows['comandas'][] }>(
      `select coalesce(jsonb_agg(o order by creado_el), '[]') as orders from public.comandas o
       where id = any ($1::text::uuid[])`,
      [`{${taken.map(({ id }) => id)}}`],
    )
    return { comandas: orders }
  }, turnOf(caller)),
)
