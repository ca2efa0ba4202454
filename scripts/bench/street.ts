/** Many restaurants on one Postgres server, in the middle of their evening and with their staff signed in. */
import { dice } from '../../backend/demo/dice.ts'
import { fillDemo } from '../../backend/demo/index.ts'
import { restaurantId } from '../../backend/demo/restaurant.ts'
import type { Query } from '../../backend/server/database/index.ts'
import { openDatabase } from '../../backend/server/database/open.ts'
import { readSettings } from '../../backend/server/settings.ts'
import { openTokens } from '../../backend/server/tokens.ts'
import { fiveDishes } from './restaurant.ts'

/**
 * Fills a Postgres database with the demo and then with as many houses as asked for, and returns
 * what a client needs to act as their staff: table ids, order ids and signed tokens. The houses
 * are added and read back in one go with all rights, and the demo restaurant itself is left out of
 * the result. Tokens are signed after the database is closed. Each house has 20 tables, of which
 * the first 12 have an order.
 */
export interface House {
  id: string
  tables: string[]
  /** What is still to be served, the oldest first. */
  orders: string[]
  /** Who is signed in on its devices. */
  staff: { role: string; token: string }[]
}

/** Four handsets, a kitchen display and a till. */
const staff = ['Camarero', 'Camarero', 'Camarero', 'Camarero', 'Cocina', 'Cajero']

const tables = 20
/**
 * May not exceed the number of tables, since the nth order goes to table n and one without a table
 * would be dropped.
 */
const orders = 12

/** The demo restaurant comes first: its pages show what all of them read. */
export async function fillStreet(databaseUrl: string, houses: number): Promise<House[]> {
  const db = await openDatabase(readSettings({ DATABASE_URL: databaseUrl }))
  await fillDemo(db, { others: false })
  // Has to be opened while the database is, although signing happens after it has closed.
  const { sign } = await openTokens(db)
  const found = await db.withAllRights(async query => {
    await addHouses(query, houses)
    // Table numbers are text, so they are cast to sort 2 before 10. Every restaurant but the
    // demo's is returned, including one that was in the database before.
    return query<Omit<House, 'staff'> & { staff: { role: string; session: string; employee_id: string }[] }>(
      `select id,
         (select json_agg(id order by numero_mesa::integer) from public.mesas where local_id = h.id) as tables,
         (select json_agg(id order by creado_el) from public.comandas where local_id = h.id) as orders,
         (select json_agg(json_build_object('session', s.id, 'employee_id', e.id, 'role', e.rol))
           from private.sign_ins s join public.employees e on e.id = s.employee_id where e.local_id = h.id) as staff
       from public.locales h where id <> $1::text::uuid`,
      [restaurantId],
    )
  })
  // nobody was there to hear of all this
  await db.withAllRights(query => query('delete from private.changes'))
  // Gives the planner statistics on the rows just added, which it would otherwise have to guess
  // at.
  await db.run('analyze')
  await db.close()
  return Promise.all(
    found.map(async house => {
      // The role goes into the claims as a list, and the session and employee id are passed on as
      // they were read.
      const signedIn = house.staff.map(async ({ role, ...who }) => {
        const claims = { sub: who.employee_id, local_id: house.id, roles: [role], ...who }
        return { role, token: await sign('staff', claims) }
      })
      return { ...house, staff: await Promise.all(signedIn) }
    }),
  )
}

async function addHouses(query: Query, houses: number) {
  // One statement for all of it: the parts cannot see each other's rows in the tables, so the new
  // ids travel through `returning`. Postgres carries out the insert of the sign-ins although
  // nothing reads from it. With 10 houses this makes 60 employees and 200 tables.
  await query(
    `with houses as (
       insert into public.locales (nombre) select 'Casa ' || n from generate_series(1, $1::text::integer) n returning id
     ), staff as (
       insert into public.employees (local_id, nombre, rol)
       select id, rol, rol from houses, jsonb_array_elements_text($2::text::jsonb) rol returning id, local_id
     ), sign_ins as (
       insert into private.sign_ins (local_id, employee_id) select local_id, id from staff
     )
     insert into public.mesas (local_id, numero_mesa, capacidad)
     select id, n, 4 from houses, generate_series(1, $3::text::integer) n`,
    [String(houses), JSON.stringify(staff), String(tables)],
  )
  const roll = dice(13)
  // Places count from 1 and are matched with table numbers, so table 3 has the same meal in all
  // houses. The order of table 1 is 28 minutes old and that of table 12 is 6, which makes lower
  // tables the ones that wait longest.
  await query(
    `insert into public.comandas (local_id, mesa_id, items, creado_el, impresa)
     select t.local_id, t.id, meal, now() - make_interval(mins => 30 - 2 * place::integer), true
     from jsonb_array_elements($1::text::jsonb) with ordinality meals (meal, place)
       join public.mesas t on t.numero_mesa = place::text
     where t.local_id <> $2::text::uuid`,
    [JSON.stringify(Array.from({ length: orders }, () => fiveDishes(roll))), restaurantId],
  )
  // Only from here on, so the orders above still went through their triggers. The copied products
  // keep the station ids of the demo restaurant, and foreign keys are not checked in this role.
  await query(`set local session_replication_role = 'replica'`)
  await query(
    `insert into public.productos (local_id, nombre, imagen_url, precio_base, estacion_id, estaciones_ids)
     select h.id, p.nombre, p.imagen_url, p.precio_base, p.estacion_id, p.estaciones_ids
     from public.productos p, public.locales h where p.local_id = $1::text::uuid and h.id <> p.local_id`,
    [restaurantId],
  )
}
