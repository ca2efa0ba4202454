/** What each owner has stored is counted, and beyond the bound nothing long is: orders and payments always are. */
import { randomBytes, randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { account, aRestaurant, callFunction, staff } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

let owner: Caller
let restaurant: string
let table: string
beforeEach(async () => {
  ;[owner, restaurant] = await aHouse()
  ;[{ id: table }] = await sql<{ id: string }>(
    'insert into mesas (local_id) values ($1::text::uuid) returning id',
    restaurant,
  )
})

/**
 * Makes a confirmed account and a restaurant tied to it. The restaurant's creation is moved back
 * by the given days, while the age of the account stays as it is; tests that need an older account
 * change that themselves.
 */
async function aHouse({ confirmed = true, days = 0 } = {}): Promise<[Caller, string]> {
  const email = `${randomUUID()}@casa.es`
  const owner = await account(db, email, { confirmed })
  const restaurant = await aRestaurant(db, email)
  await sql(
    `update locales set auth_user_id = (select id from private.accounts where email = $2),
       creado_el = now() - $3::text::int * interval '1 day' where id = $1::text::uuid`,
    restaurant,
    email,
    String(days),
  )
  return [owner, restaurant]
}

/** Nothing makes it shorter on the disk. */
const words = (kilobytes: number) => randomBytes(kilobytes * 500).toString('hex')

const line = (notas = '') => ({ id: randomUUID(), nombre: 'Sopa', cantidad: 1, precio_unitario: 5, notas })

const order = async (lines: object[]) =>
  (
    await sql<{ id: string }>(
      `insert into comandas (local_id, mesa_id, items) values ($1::text::uuid, $2::text::uuid, $3::text::jsonb) returning id`,
      restaurant,
      table,
      JSON.stringify(lines),
    )
  )[0].id

/**
 * The hex is decoded on the way in, so 200 stores 200,000 bytes. In words the hex itself is the
 * text, which is why that one takes 500 random bytes for each kilobyte.
 */
const file = (kilobytes: number, bucket = 'productos') =>
  sql(
    `insert into private.files (bucket, path, media_type, content, belongs_to)
     values ($1, $2, 'image/png', decode($3, 'hex'), $4::text::uuid)`,
    bucket,
    `${restaurant}/${randomUUID()}`,
    randomBytes(kilobytes * 1000).toString('hex'),
    restaurant,
  )

const dish = (descripcion: string) =>
  sql(
    'insert into productos (local_id, nombre, descripcion) values ($1::text::uuid, $2, $3)',
    restaurant,
    'Sopa',
    descripcion,
  )

/**
 * Changes one small field of the first line, yet the whole items value is stored anew. An order of
 * 100 kilobytes therefore adds 100 to what is rewritten and nothing to what is kept.
 */
const serve = (id: string) =>
  sql(
    `update comandas set items = jsonb_set(items, '{0,estado_item}', '"servido"') where id = $1::text::uuid`,
    id,
  )

/**
 * Gives kilobytes of a thousand bytes: first what is stored, then what was written over. The
 * counts arrive as text and are converted here.
 */
async function taken() {
  const [{ bytes, rewritten }] = await sql<{ bytes: string; rewritten: string }>(
    'select * from private.room_taken(array[$1::text::uuid])',
    restaurant,
  )
  return [Number(bytes) / 1000, Number(rewritten) / 1000]
}

test.each<[string, () => Promise<unknown>, kilobytes: number, rewritten: number]>([
  ['an order', () => order([line()]), 1, 0],
  ['a long order', () => order([line(words(100))]), 100, 0],
  ['a long order of which a word changes', async () => serve(await order([line(words(100))])), 100, 100],
  ['a photo', () => file(200), 200, 0],
  ['a document', () => file(200, 'facturas'), 200, 0],
  ['a long text', () => dish(words(50)), 50, 0],
  [
    'a photo that is gone',
    async () => {
      await file(200)
      await sql('delete from private.files where belongs_to = $1::text::uuid', restaurant)
    },
    0,
    0,
  ],
  [
    'a thousand dishes',
    () =>
      sql(
        `insert into productos (local_id, nombre) select $1::text::uuid, 'Sopa' from generate_series(1, 1000)`,
        restaurant,
      ),
    1000,
    0,
  ],
  ['a live message', () => sql('select private.count_message($1::text::uuid, 15000)', table), 0, 15],
])('%s counts as what it takes of the disk', async (_what, store, kilobytes, rewritten) => {
  // Only the difference counts, because the restaurant and its table may already take up room.
  const before = await taken()
  await store()
  const now = await taken()
  // Ten kilobytes either way are allowed, so the thousand dishes must come to between 990 and
  // 1010, about one kilobyte a row.
  expect(Math.abs(now[0] - before[0] - kilobytes)).toBeLessThan(10)
  expect(Math.abs(now[1] - before[1] - rewritten)).toBeLessThan(10)
  // added up it is the same
  await sql('select private.add_up_room()')
  // The running count and the sum made afresh must agree exactly, without the allowance above.
  expect(await taken()).toEqual(now)
})

// An unconfirmed address keeps the bound at 100 however old the restaurant is. With a confirmed
// one it grows with age, from 1000 at five days to 1750 at thirty.
test.each([
  ['before the address is confirmed', { confirmed: false, days: 100 }, 100],
  ['at first', { days: 5 }, 1000],
  ['after a month', { days: 30 }, 1750],
])('%s an owner has so many megabytes', async (_when, how, megabytes) => {
  const [, house] = await aHouse(how)
  const [{ most }] = await sql<{ most: string }>(
    'select most::text from private.room_of($1::text::uuid)',
    house,
  )
  expect(Number(most)).toBe(megabytes * 1e6)
})

/**
 * 1,100,000,000 bytes is more than the 1000 megabytes of a new house. The row may already exist,
 * hence the update on conflict.
 */
const fill = (house: string) =>
  sql(
    `insert into private.room (keeper, bytes, rewritten) values ($1::text::uuid, 1100000000, 0)
    on conflict (keeper) do update set bytes = excluded.bytes`,
    house,
  )

test('whoever has no room left goes on with orders and payments, in all restaurants of the owner', async () => {
  // Stored while there is still room, since an order this long is refused later on. It serves to
  // show that a long order already there can still be changed.
  const long = await order([line(words(100))])
  const [, other] = await aHouse()
  await sql(
    `update locales set auth_user_id = (select auth_user_id from locales where id = $1::text::uuid) where id = $2::text::uuid`,
    restaurant,
    other,
  )
  // Only the other restaurant is filled, while everything below is stored in the first. The
  // refusals therefore show that the room is counted for the owner.
  await fill(other)
  // Files are refused even at one kilobyte, but texts and orders only when long: the short dish
  // and the order of thirty plain lines below go through.
  for (const store of [
    () => file(1),
    () => file(200, 'facturas'),
    () => dish(words(50)),
    () => order([line(words(50))]),
  ])
    await expect(store()).rejects.toThrow('No queda espacio')
  await dish('Con fideos')
  await serve(await order(Array.from({ length: 30 }, () => line())))
  await serve(long)
  const cashier = await staff(db, restaurant, 'Cajero')
  // Two orders are open at the table, the long one and the one of thirty lines. Sitting, orders
  // and total are read from the database, so the payment names exactly what is owed.
  const [bill] = await sql<{ seating: string; orders: string[]; total: string }>(
    `select min(sesion_id::text) as seating, array_agg(id::text) as orders, sum(total)::text as total
     from comandas where mesa_id = $1::text::uuid`,
    table,
  )
  const paid = await callFunction<{ id: string }>(db, cashier, 'rpc_cobrar_mesa', {
    p_mesa_id: table,
    p_sesion_id: bill.seating,
    p_comandas: `{${bill.orders}}`,
    p_importe: bill.total,
    p_metodo_pago: 'Efectivo',
    p_idempotency_key: randomUUID(),
  })
  expect(paid.id).toBeTruthy()
})

// Changing a long order is allowed without room left, but not without limit: here a thousand
// megabytes have lately been rewritten, and the same small change is refused.
test('a long order is not rewritten without end', async () => {
  const id = await order([line(words(100))])
  await sql(
    'insert into private.room_lately (keeper, bytes, rewritten) values ($1::text::uuid, 0, 1000000000)',
    restaurant,
  )
  await expect(serve(id)).rejects.toThrow('No queda espacio')
})

test('while little is left of the disk, only those who are here already add photos and restaurants', async () => {
  // The flag holds for the whole database and beforeEach does not touch it, so the test puts it
  // back at its end for those that follow.
  await sql('update private.disk set is_scarce = true')
  await expect(file(1)).rejects.toThrow('casi no queda espacio')
  await order([line()])
  const open = () =>
    sql(
      `select * from private.further_restaurant($1::text::uuid, gen_random_uuid(), 'Otra', 'Europe/Madrid', '{"config_fiscal": {}}', '1234')`,
      owner.claims.session as string,
    )
  await expect(open()).rejects.toThrow('casi no queda espacio')
  // Unlike the others, this function returns its refusal as text and raises no error.
  const [{ refusal }] = await sql<{ refusal: string }>(`select private.refuse_demo('10.0.0.1') as refusal`)
  expect(refusal).toContain('Prueba mañana')
  // Eight days take the account past its first week. The photo and the restaurant refused above
  // are now accepted while the disk is still scarce.
  await sql(`update private.accounts set created_at = now() - interval '8 days'`)
  await file(1)
  await open()
  await sql('update private.disk set is_scarce = false')
})

test('in an account’s first week its restaurants share one day’s orders', async () => {
  const [, other] = await aHouse()
  await sql(
    `update locales set auth_user_id = (select auth_user_id from locales where id = $1::text::uuid) where id = $2::text::uuid`,
    restaurant,
    other,
  )
  await db.withAllRights(async query => {
    // In this mode Postgres does not fire ordinary triggers, so the ten thousand orders go in
    // without the checks on each. SET LOCAL ends with the transaction, and the order below meets
    // the checks again.
    await query('set local session_replication_role = replica')
    await query('insert into comandas (local_id) select $1::text::uuid from generate_series(1, 10000)', [
      other,
    ])
  })
  // The ten thousand orders are in the other restaurant, so this refusal shows that both share one
  // count.
  await expect(order([line()])).rejects.toThrow('demasiadas comandas')
  await sql(`update private.accounts set created_at = now() - interval '8 days'`)
  await order([line()])
})
