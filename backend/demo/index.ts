/** The demo restaurant: fills a database that holds none, so that every app can be tried at once. */
import type { Database } from '../server/database/index.ts'
import { isOnThisMachine, type Settings } from '../server/settings.ts'
import { addBookings } from './bookings.ts'
import { clockFrom } from './clock.ts'
import { addConsole, removeConsole } from './console/index.ts'
import { addCustomers } from './customers.ts'
import { addDeliveries } from './deliveries.ts'
import { addEvening } from './evening.ts'
import { addExpenses } from './expenses.ts'
import { addFloor } from './floor.ts'
import { addMenu } from './menu.ts'
import { addRecipes } from './recipes.ts'
import {
  addRestaurant,
  asCashier,
  openDoors,
  owner,
  pins,
  restaurantId,
  shareDoors,
  shutDoors,
} from './restaurant.ts'
import { addSales } from './sales.ts'
import { addSetMenus } from './set-menus.ts'
import { addTasks } from './tasks.ts'
import { team, teamsPassword } from './team.ts'
import { addWeeks } from './weeks.ts'

/** `weeks`: with what was sold before today. `others`: with the other restaurants, and those who run the service. */
export function fillDemo(db: Database, { weeks = true, others = true } = {}) {
  return db.withAllRights(async query => {
    const isEmpty = async () =>
      (await query<{ empty: boolean }>('select not exists (select from public.locales) as empty'))[0].empty
    if (!(await isEmpty())) return openDoors(query)
    // of several processes that start on one empty database, one fills it and the others wait for it
    await query('select pg_advisory_xact_lock(7202702)')
    if (!(await isEmpty())) return
    await addRestaurant(query)
    await addFloor(query)
    await addMenu(query)
    await addSetMenus(query)
    await addDeliveries(query)
    const now = Date.now()
    await addRecipes(query, now)
    const clock = clockFrom(now)
    await addTasks(query, clock)
    await addCustomers(query, clock)
    await addBookings(query, clock)
    if (weeks) await addExpenses(query, now)
    await asCashier(query, async () => {
      if (weeks) await addWeeks(query, now)
      await addSales(query, clock)
      await addEvening(query, clock)
    })
    if (others) await addConsole(query)
  })
}

/** Before anybody comes in. */
export const shareDemo = (db: Database, { demo, siteUrl }: Settings) =>
  db.withAllRights(query => shareDoors(query, demo && !isOnThisMachine(siteUrl)))

/** Without the demo nobody gets in with what it printed; `remove` takes all of it away. */
export function leaveDemo(db: Database, { remove = false } = {}) {
  return db.withAllRights(async query => {
    await shutDoors(query)
    if (!remove) return
    // with those that were added in it, unless its account is somebody's own by now
    await query(
      `update public.locales set eliminado_el = now() where eliminado_el is null and (id = $1::text::uuid
         or es_demo and auth_user_id in (select id from private.accounts where email = $2 and password_hash is null))`,
      [restaurantId, owner.email],
    )
    await removeConsole(query)
  })
}

/** How to get into the demo restaurant, as its guest and as its staff, or how to be rid of it; nothing where there is none. */
export async function aboutDemo(
  db: Database,
  { demo, siteUrl }: Settings,
): Promise<[name: string, how: string][]> {
  const [table] = await db.withAllRights(query =>
    query<{ number: string; token: string }>(
      `select numero_mesa as number, qr_code_data as token from public.mesas
       where local_id = (select id from public.locales where id = $1::text::uuid and eliminado_el is null)
         and qr_code_data is not null order by estado <> 'libre', numero_mesa limit 1`,
      [restaurantId],
    ),
  )
  if (!table) return []
  if (!demo)
    return [
      ['Demo', 'sigue en los datos, pero su contraseña ya no vale. Para quitarla, arranca con DEMO=remove'],
    ]
  const { master, waiter, kitchen, cashier, rider } = pins
  const password = await db.withAllRights(teamsPassword)
  return [
    ['Comensales', `${siteUrl}/customer-app/?token=${table.token} (el QR de la mesa ${table.number})`],
    ['Pedidos', `${siteUrl}/llevar/?local=${restaurantId}`],
    ['Reservas', `${siteUrl}/reservar/?local=${restaurantId}`],
    ['Cuenta', `${owner.email}, contraseña ${owner.password} (restaurante de demostración)`],
    ['PIN', `${master} encargado · ${waiter} sala · ${kitchen} cocina · ${cashier} caja · ${rider} reparto`],
    ...(password
      ? ([
          ['Operadores', `${siteUrl}/superadmin-panel/ con ${team.operator}, contraseña ${password}`],
          ['Comerciales', `${siteUrl}/comercial-panel/ con ${team.rep}, contraseña ${password}`],
        ] satisfies [string, string][])
      : []),
  ]
}
