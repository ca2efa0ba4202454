/** Set menus of a table that still lack courses. */
import {
  findUnfinished,
  menuIdsIn,
  type SetMenu,
  type UnfinishedMenu,
} from '../../../../domain/set-menus/index.ts'
import type { CartLine } from '../cart-lines.ts'
import { unpaidOrdersOf } from '../live.ts'
import type { Order } from '../records.ts'
import { menuWithId } from './menus.ts'
import type { Guests } from './run.ts'

/** Dishes that have been sent, and those that wait in the cart. */
const dishesIn = (orders: Order[], cart: CartLine[]) => [
  ...orders.flatMap(order => order.items),
  ...cart.flatMap(line => (line.isMenuHeader ? line.subItems : [])),
]

const dishesFor = ({ table, cart }: Guests) => dishesIn(table ? unpaidOrdersOf(table) : [], cart())

/** The courses that menus of this kind at the table still lack. */
export const unfinishedMenu = (menu: SetMenu, guests: Guests) => findUnfinished(menu, dishesFor(guests))

/** The table has had menus of this kind, and they lack nothing. */
export const hasOnlyComplete = (menu: SetMenu, guests: Guests) =>
  menuIdsIn(dishesFor(guests)).includes(menu.id) && !unfinishedMenu(menu, guests)

/** The set menus of one seating that still lack courses, what waits in its cart included. */
export async function findIncompleteMenus(
  tableId: string,
  seating: string | null,
  cart: CartLine[],
): Promise<UnfinishedMenu[]> {
  if (!seating) return []
  const orders = unpaidOrdersOf({ id: tableId }).filter(order => order.sesion_id === seating)
  const lines = dishesIn(orders, cart)
  const menus = await Promise.all(menuIdsIn(lines).map(menuWithId))
  return menus.flatMap(menu => (menu && findUnfinished(menu, lines)) || [])
}

/** Shows in the console what the search finds. */
export function printUnfinished(found: UnfinishedMenu[]) {
  console.table(
    found.map(({ menu, pendingDetail, totalBatches, sentCount, totalCount, pendingUnits }) => ({
      menu: menu.nombre,
      totalBatches,
      sentCount,
      totalCount,
      pendingUnits,
      pendingDetail: JSON.stringify(pendingDetail),
    })),
  )
  console.log('Detalle completo:', found)
  return found
}
