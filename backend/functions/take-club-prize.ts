/** Puts a prize of the club into the cart of the diner's table, for points or one that the member has taken before. */
import { guestLine } from '../../domain/guest-lines.ts'
import type { Rows } from '../../domain/rows.ts'
import { forDiner } from '../server/at-table.ts'
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'

interface Found {
  product: Rows['productos']
  groups: Rows['modificadores'][]
  is_there: boolean
}

export default httpFunction('take-club-prize', async (asked, caller, { db }) => {
  const { id, device_id, producto_id, recompensa_id = null, puntos } = asked
  await forDiner(db, caller, async query => {
    const [found] = await query<Found>(
      `select to_jsonb(p) as product, (select coalesce(jsonb_agg(m), '[]') from private.options_of(p) m) as groups,
         exists (select from private.cart_lines where id = $2::text::uuid) as is_there
       from public.productos p where local_id = access.table_restaurant() and id = $1::text::uuid
         and (es_premio or $3::text is not null)`,
      [producto_id, id, recompensa_id],
    )
    // it may have been sold out since
    if (found?.is_there) return
    // prizes need not be on the menu, nor have a price there
    const product = found && { ...found.product, solo_menus: false, precio_tipo: 'fijo' }
    const prize = { producto_id, opciones: [], nota: 'Premio Club', cantidad: 1 }
    const line = guestLine(prize, product, found?.groups ?? [])
    if (line.refusal !== null) throw new RequestError(409, 'not_served', line.refusal)
    await query(
      `select private.put_prize_in_cart($1, $2::text::uuid, $3::text::uuid, $4::text::uuid, $5::text::jsonb,
         $6::text::jsonb, $7::text::numeric)`,
      [
        ...[device_id, id, producto_id, recompensa_id, JSON.stringify(line.shown)],
        ...[JSON.stringify([line.ordered]), puntos === undefined ? null : String(puntos)],
      ],
    )
  })
  return {}
})
