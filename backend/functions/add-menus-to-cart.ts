/** Puts the set menus that a diner has put together into the table's cart, each as a line of its own. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { isToBeChosen, laterNote } from '../../domain/orders/readers.ts'
import {
  anotherMenu,
  composeForGuest,
  isOffered,
  linesOfMenu,
  type MenuHeader,
  menusFor,
  missingDishes,
  nameIn,
  openCourses,
  priceSoFar,
  type SetMenu,
  type TimeBand,
} from '../../domain/set-menus/index.ts'
import { momentOf } from '../../domain/wall-clock.ts'
import { forDiner } from '../server/at-table.ts'
import type { Query } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import { larderFor } from '../server/guest-menus.ts'
import { httpFunction } from '../server/http-function.ts'

/** Guests who began to choose while the menu was offered may finish. */
const patience = 20 * 60_000

/**
 * Everything is worked out again on the server. The menu is read, the diner's choice is composed
 * against the larder, and what comes out must match what the phone showed before anything is
 * written. A refusal inside the callback comes before the first line goes into the cart.
 */
export default httpFunction('add-menus-to-cart', async (asked, caller, { db }) => {
  // Each menu asked for needs an id of its own. With a size of 3 and ids a, b, a, the set holds 2
  // and the request is refused. Later steps lean on this: areStored compares a count of rows with
  // the number of ids, and the loop writes one line for each id.
  if (new Set(asked.ids).size !== asked.size)
    throw new RequestError(400, 'invalid_menus', 'No se han podido leer los menús elegidos.')
  await forDiner(db, caller, async query => {
    // This has to come before the menu is read. Otherwise a repeated request could be refused as
    // changed although its lines are in the cart already.
    if (await areStored(query, asked.ids)) return
    const { menu, decimals } = await offeredMenu(query, asked.menu)
    const larder = await larderFor(query, menu)
    const { composition, lost } = composeForGuest(menu, larder, asked, Date.now())
    // A lost dish whose name can't be found is left out here, so names may be empty while lost is
    // not. The next check catches that case with its general message.
    const names = lost.flatMap(dish => nameIn(composition, larder, dish) ?? [])
    if (names.length) throw changed(`Ya no se puede elegir: ${[...new Set(names)].join(', ')}.`)
    const total = priceSoFar(composition, decimals)
    // The diner has agreed to one sum and one form of the menu. A dish still missing, another half
    // setting or a total that differs from the one sent all mean that the phone showed something
    // else, so nothing is put in the cart.
    if (lost.length || missingDishes(composition) || composition.half !== asked.half || total !== asked.total)
      throw changed('El restaurante acaba de cambiar este menú. Revísalo, por favor.')
    const headers = menusFor(composition, openCourses(composition))
    // Headers and ids are paired by position: the header at place 0 gets the first id, and so on.
    // The cart line is stored under that same id, which is how areStored finds it on a retry.
    for (const [place, id] of asked.ids.entries()) {
      const header = anotherMenu(headers[place], id)
      const lines = linesOfMenu(header, new Date().toISOString())
      // a member's full stamp card pays for one whole menu
      const free = place === 0 && !asked.half ? await freeLines(query, id, menu.id, lines) : null
      // The quantity is fixed at 1 because each menu is a line of its own. When freeLines gave
      // lines, they replace the ordinary ones, and the header shown gets price 0 but keeps the
      // former price in _original_price.
      await query('select private.put_in_cart($1, $2::text::uuid, 1, $3::text::jsonb, $4::text::jsonb)', [
        asked.device_id,
        id,
        JSON.stringify({
          ...shown(header, menu, asked.half),
          ...(free && { precio_base: 0, _loyalty_free: true, _original_price: header.precio_base }),
        }),
        JSON.stringify(free ?? lines),
      ])
    }
  })
  return {}
})

/** Retries are idempotent: the menus had arrived, only our answer had not. By now a dish may be sold out. */
async function areStored(query: Query, ids: string[]) {
  // The ids travel as one array literal in text, such as {a,b}, which Postgres casts to uuid[].
  const [{ count }] = await query<{ count: number }>(
    'select count(*)::int as count from private.cart_lines where id = any ($1::text::uuid[])',
    [`{${ids.join()}}`],
  )
  // Only a full match counts as a retry. If 1 of 2 ids is there, the answer is false and the
  // request goes through all the checks again.
  return count === ids.length
}

/** By this code the page knows that it has to read the menu again. */
const changed = (message: string) => new RequestError(409, 'menu_changed', message)

async function offeredMenu(query: Query, id: string) {
  const [found] = await query<{
    menu: SetMenu & { franjas_horarias: TimeBand[] }
    zone: string
    decimals: number
  }>(
    `select private.whole_menu(m.id) as menu, l.zona_horaria as zone, private.decimals(l.config_fiscal) as decimals
     from public.menus m join public.locales l on l.id = m.local_id
     where m.local_id = access.table_restaurant() and m.id::text = $1 and m.activo and not m.solo_camarero`,
    [id],
  )
  // Time bands are read on the restaurant's own clock, so the moment is converted with its zone
  // first.
  const offeredAt = (time: number) =>
    isOffered(found.menu.franjas_horarias, momentOf(new Date(time), found.zone))
  // The test for found must stay first, since offeredAt reads from it. Either moment is enough: if
  // a band ends at 16:00, a request at 16:10 still passes, because 20 minutes earlier it was
  // 15:50.
  if (!found || !(offeredAt(Date.now()) || offeredAt(Date.now() - patience)))
    throw changed('Este menú ya no está disponible.')
  return found
}

/**
 * The answer is null when the database grants no free menu, and the caller then keeps its own
 * lines and the normal price.
 */
async function freeLines(query: Query, id: string, menu: string, lines: OrderLine[]) {
  const [{ free }] = await query<{ free: OrderLine[] | null }>(
    'select private.free_menu($1::text::uuid, $2::text::uuid, $3::text::jsonb) as free',
    [id, menu, JSON.stringify(lines)],
  )
  return free
}

/** The menu as the phones at the table show it. */
const shown = (header: MenuHeader, menu: SetMenu, half: boolean): OrderLine => ({
  id: header.id,
  nombre: `${half ? 'MEDIO ' : ''}MENÚ: ${menu.nombre}`,
  precio_base: header.precio_base,
  isMenuHeader: true,
  isHalfMenu: half,
  menu_id: menu.id,
  subItems: header.subItems.map(dish => ({
    id: dish.id,
    nombre: dish.nombre,
    producto_id: dish.producto_id,
    menu_id: menu.id,
    menu_pase_id: dish.menu_pase_id,
    pase: dish.pase,
    pase_nombre: dish.nombre_pase,
    suplemento: dish.suplemento,
    nota: isToBeChosen(dish) ? laterNote : dish.nota,
  })),
})
