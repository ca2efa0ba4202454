/** Puts a dish into the cart of the diner's table: what the diner chose, as the menu has it now. */
import { guestLine } from '../../domain/guest-lines.ts'
import type { Rows } from '../../domain/rows.ts'
import { forDiner } from '../server/at-table.ts'
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'

/**
 * The single row that the query below answers. The product is null when the id belongs to no
 * product of this restaurant, and groups is an empty list, not null, when there are no options.
 */
interface Menu {
  is_there: boolean
  nota: string
  decimals: number
  product: Rows['productos'] | null
  groups: Rows['modificadores'][]
}

/**
 * One query gathers all that is needed, guestLine decides from it whether the dish can be served
 * and at what price, and only then is the cart written. The price never comes from the request.
 */
export default httpFunction('add-to-cart', async (asked, caller, { db }) => {
  await forDiner(db, caller, async query => {
    // The left join keeps the row even without a product, so the two failures stay apart: no row
    // means that the table has no restaurant, and a null product is left to guestLine to judge.
    const [menu] = await query<Menu>(
      `select exists (select from private.cart_lines where id = $1::text::uuid) as is_there,
         coalesce(private.plain_line($3, 240), '') as nota, private.decimals(l.config_fiscal) as decimals,
         to_jsonb(p) as product, (select coalesce(jsonb_agg(m), '[]') from private.options_of(p) m) as groups
       from public.locales l left join public.productos p on p.local_id = l.id and p.id = $2::text::uuid
       where l.id = access.table_restaurant()`,
      [asked.id, asked.producto_id, asked.nota],
    )
    if (!menu) throw new RequestError(403, '42501', 'Mesa no encontrada.')
    // it may have been sold out since
    if (menu.is_there) return
    const { nota, product, groups, decimals } = menu
    // The note from the query stands after the spread and so replaces the one the diner sent.
    const line = guestLine({ ...asked, nota }, product ?? undefined, groups, decimals)
    if (line.refusal !== null) throw new RequestError(409, 'not_served', line.refusal)
    await query(
      'select private.put_in_cart($1, $2::text::uuid, $3::text::integer, $4::text::jsonb, $5::text::jsonb)',
      [
        asked.device_id,
        asked.id,
        String(asked.cantidad),
        JSON.stringify(line.shown),
        JSON.stringify([line.ordered]),
      ],
    )
  })
  return {}
})
