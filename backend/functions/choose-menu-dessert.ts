/** A diner chooses the dessert of a set menu that was left for later: it takes the place of the line that waits. */
import { chooseDessert, isChosenFor, isWaitingDessert } from '../../domain/orders/line-changes.ts'
import { seeLine } from '../../domain/orders/seen-line.ts'
import type { Order } from '../../domain/orders/states.ts'
import {
  addDish,
  chosenDessert,
  pickForGuest,
  type SetMenu,
  startDessert,
} from '../../domain/set-menus/index.ts'
import { forDiner } from '../server/at-table.ts'
import type { Query } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import { larderFor } from '../server/guest-menus.ts'
import { httpFunction } from '../server/http-function.ts'

export default httpFunction('choose-menu-dessert', async (asked, caller, { db }) => {
  const { device_id: device, order_id: orderId, line_id: lineId, dish } = asked
  await forDiner(db, caller, async query => {
    const order = await orderOf(query, device, orderId)
    // idempotent: it had arrived, our answer had not; a waiter may have noted another one
    const chosen = order?.items.find(line => isChosenFor(line, lineId))
    if (chosen?.id?.includes(dish.dish) && (!dish.product || chosen.producto_id === dish.product)) return
    const place = order?.items.findIndex(line => line.id === lineId && isWaitingDessert(line)) ?? -1
    const waiting = order && seeLine(order.items, place)
    if (!waiting || (waiting.line.comensal_id ?? order.diner) !== order.diner)
      throw new RequestError(409, 'dessert_gone', 'Este postre ya no está pendiente.')

    const [{ menu }] = await query<{ menu: SetMenu | null }>(
      'select public.rpc_menu_del_postre($1::text::uuid, $2) as menu',
      [orderId, lineId],
    )
    const composition = menu && startDessert(menu, dish.course)
    const pick =
      dish.course === waiting.line.menu_pase_id &&
      composition &&
      pickForGuest(composition, await larderFor(query, composition.menu), dish, '0')
    const dessert = pick && chosenDessert(addDish(composition, dish.course, pick))
    if (!dessert)
      throw new RequestError(409, 'menu_changed', 'Ese postre se ha agotado. Elige otro, por favor.')
    const changes = chooseDessert(order, waiting, dessert, new Date().toISOString())
    if (!changes)
      throw new RequestError(409, 'dessert_gone', 'La cuenta ya está cerrada: pídelo al camarero.')
    await query('update public.comandas set items = $2::text::jsonb where id = $1::text::uuid', [
      orderId,
      JSON.stringify(changes.items),
    ])
  })
  return {}
})

/**
 * The order of the party with which this phone sat there, also when others do by now: what was paid is still theirs. Kitchen and
 * waiters change its lines too: a lock has them wait.
 */
async function orderOf(query: Query, device: string, id: string) {
  const [order] = await query<Order & { diner: string }>(
    `select o.items, o.estado, o.pagado, diner.id::text as diner
     from public.comensales diner join public.comandas o on o.sesion_id = diner.sesion_id
     where diner.device_id = $1 and o.id::text = $2 and o.local_id = access.table_restaurant() and private.is_still_served(o)
     for update of o`,
    [device, id],
  )
  return order
}
