/** The floor plan: what may be taken away, what stays, and the numbers that new tables get. */
import { beforeEach, expect, test } from 'vitest'
import { aRestaurant, staff } from '../../../tests/support/callers.ts'
import { db, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

let restaurant: string
let room: string
let manager: Caller

// The hook uses ask, which is declared further down. That works because hooks run after the whole
// file has loaded.
beforeEach(async () => {
  restaurant = await aRestaurant(db)
  manager = await staff(db, restaurant, 'Manager')
  const rows = await ask('insert into salones (local_id, nombre) values ($1::text::uuid, $2) returning id', [
    restaurant,
    'Patio',
  ])
  room = rows[0].id
})

const ask = (sql: string, values: string[] = []) =>
  db.as(manager, query => query<Record<string, string>>(sql, values))

/**
 * ask takes strings alone, so a missing number travels as '' and nullif turns it into null. The
 * database then picks the number, which is why the insert also returns numero_mesa.
 */
const addTable = async (number: string | null = null) =>
  (
    await ask(
      `insert into mesas (local_id, salon_id, numero_mesa) values ($1::text::uuid, $2::text::uuid, nullif($3, ''))
       returning id, numero_mesa`,
      [restaurant, room, number ?? ''],
    )
  )[0]

const remove = (table: 'mesas' | 'salones', id: string) =>
  ask(`delete from ${table} where id = $1::text::uuid returning 1`, [id])

const left = () => ask('select id from mesas where salon_id = $1::text::uuid', [room])

test('a table with guests stays, and with it the whole of its room', async () => {
  await addTable()
  // The second table of a new room gets the number 2, the one both refusals name. The first table
  // is free and could go by itself, but removing the room is all or nothing, so both are still
  // there at the end.
  const busy = await addTable()
  await ask('select rpc_abrir_mesa($1::text::uuid, $2::text::uuid)', [busy.id, restaurant])
  await expect(remove('mesas', busy.id)).rejects.toThrow('La mesa 2 tiene clientes')
  await expect(remove('salones', room)).rejects.toThrow('La mesa 2 tiene clientes')
  expect(await left()).toHaveLength(2)
})

test('a table that goes leaves the orders that were paid there', async () => {
  const table = await addTable()
  const [order] = await ask(
    `insert into comandas (local_id, mesa_id, items) values ($1::text::uuid, $2::text::uuid, '[{"nombre": "Flan", "precio_unitario": 4}]')
     returning id`,
    [restaurant, table.id],
  )
  // Paid directly, with all rights, since charging is not the subject here. Without it the strict
  // freeing below would refuse, and a table with guests would keep its room from being removed.
  await db.withAllRights(query =>
    query(`update comandas set pagado = true, estado = 'pagada' where id = $1::text::uuid`, [order.id]),
  )
  await ask(`select rpc_liberar_mesa($1::text::uuid, 'estricto')`, [table.id])
  await remove('salones', room)
  expect(await left()).toEqual([])
  // The order outlives its table: the link becomes null, and the total of 4 stays.
  expect(await ask('select mesa_id, total::int from comandas where id = $1::text::uuid', [order.id])).toEqual(
    [{ mesa_id: null, total: 4 }],
  )
})

test('a booking keeps the tables that are still there', async () => {
  const [one, two] = [await addTable(), await addTable()]
  // Makes two bookings, both with the first table as their main one. One holds both tables, the
  // other a slice with just the first.
  await ask(
    `insert into reservas (local_id, fecha, hora, pax, mesa_id, mesas_ids)
     select $1::text::uuid, current_date + 1, '21:00', 6, tables[1], tables
     from (select $2::text::uuid[] as tables union all select ($2::text::uuid[])[1:1]) booked`,
    [restaurant, `{${one.id},${two.id}}`],
  )
  await remove('mesas', one.id)
  // After the first table is gone, one booking moves on to the second table and the other is left
  // with none. Postgres sorts nulls last, which fixes the order of the two rows.
  expect(await ask('select mesa_id, mesas_ids from reservas order by mesa_id')).toEqual([
    { mesa_id: two.id, mesas_ids: [two.id] },
    { mesa_id: null, mesas_ids: [] },
  ])
})

test('a restaurant that is deleted takes its busy and its booked tables along', async () => {
  const [{ id }, other] = [await addTable(), await addTable()]
  await ask('select rpc_abrir_mesa($1::text::uuid, $2::text::uuid)', [id, restaurant])
  await ask(
    `insert into reservas (local_id, fecha, hora, pax, mesa_id, mesas_ids)
     values ($1::text::uuid, current_date + 1, '21:00', 6, $2::text::uuid, $3::text::uuid[])`,
    [restaurant, id, `{${id},${other.id}}`],
  )
  // Guests and a booking would protect a table from being removed by itself. Deleting the
  // restaurant has to get past that, so the check runs right after the delete, in the same
  // callback.
  const left = await db.withAllRights(async query => {
    await query('delete from locales where id = $1::text::uuid', [restaurant])
    return query('select from mesas where id = $1::text::uuid', [id])
  })
  expect(left).toEqual([])
})

test('new tables that two people add at once get numbers of their own, after the highest', async () => {
  // Sorted as text, 'Barra' and 'B99' would come last. The next number has to follow 10, the
  // highest that is purely a number, so the three tables added at once get 11, 12 and 13, in
  // whatever order they finish.
  for (const number of ['1', '10', 'Barra', 'B99']) await addTable(number)
  const added = await Promise.all([addTable(), addTable(), addTable()])
  expect(added.map(({ numero_mesa }) => numero_mesa).sort()).toEqual(['11', '12', '13'])
})
