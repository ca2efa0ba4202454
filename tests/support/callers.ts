/** Restaurants and the people who call the database in tests: staff with roles, accounts, nobody. */
import type { Caller, Database } from '../../backend/server/database/index.ts'

export const nobody: Caller = { role: 'anon', claims: {} }

export async function aRestaurant(db: Database, ownerEmail: string | null = null) {
  const [{ id }] = await db.withAllRights(query =>
    query<{ id: string }>(
      `insert into public.locales (nombre, owner_email) values ('Casa Paca', $1::text) returning id`,
      [ownerEmail],
    ),
  )
  return id
}

/** One where trial cards pay. */
export async function aDemo(db: Database) {
  const id = await aRestaurant(db)
  await db.withAllRights(query =>
    query('update public.locales set es_demo = true where id = $1::text::uuid', [id]),
  )
  return id
}

/** An employee signed in on a device of the restaurant. */
export async function staff(db: Database, restaurant: string, roles: string): Promise<Caller> {
  const [{ id }] = await db.withAllRights(query =>
    query<{ id: string }>(
      `with person as (insert into public.employees (local_id, nombre, rol) values ($1::text::uuid, $2, $2) returning id)
       insert into private.sign_ins (local_id, employee_id) select $1::text::uuid, id from person returning id`,
      [restaurant, roles],
    ),
  )
  return { role: 'staff', claims: { session: id } }
}

/** A signed-in account. */
export async function account(db: Database, email: string, { confirmed = true } = {}): Promise<Caller> {
  const [{ id }] = await db.withAllRights(query =>
    query<{ id: string }>(
      `with made as (insert into private.accounts (email, confirmed_at)
         values ($1, case when $2::text::boolean then now() end) returning id)
       insert into private.sign_ins (account_id) select id from made returning id`,
      [email, String(confirmed)],
    ),
  )
  return { role: 'account', claims: { session: id } }
}

/** A value as SQL writes it; what it becomes is for its column or parameter to say. */
export const literal = (value: unknown) =>
  value === null || value === undefined
    ? 'null'
    : `'${(typeof value === 'object' ? JSON.stringify(value) : String(value)).replaceAll("'", "''")}'`

/** The call of a database function with its parameters by name, as SQL. */
export function callOf(name: string, given: object) {
  const values = Object.entries(given).map(([key, value]) => `${key} => ${literal(value)}`)
  return `select to_jsonb(${name}(${values})) as answer`
}

export async function callFunction<Answer>(db: Database, caller: Caller, name: string, given: object) {
  const [{ answer }] = await db.as(caller, query => query<{ answer: Answer }>(callOf(name, given)))
  return answer
}

/** All guests at a table are ready, and one of their phones sends the cart to the kitchen. */
export async function sendCart(db: Database, table: string, as: Caller = nobody) {
  const [phone] = await db.withAllRights(query =>
    query<{ device: string; seating: string; token: string }>(
      `update public.comensales set listo = true from public.mesas m where sesion_id = sesion_actual_id and m.id = $1::text::uuid
       returning device_id as device, sesion_id::text as seating, qr_code_data as token`,
      [table],
    ),
  )
  const { device: p_device_id, seating: p_sesion_id, token: tableToken } = phone
  const sent = { p_mesa_id: table, p_sesion_id, p_device_id }
  return callFunction<string>(db, { ...as, tableToken }, 'confirmar_pedido_grupal', sent)
}
