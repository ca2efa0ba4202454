/** What a device is told that asks again and again for its lists. */
import { beforeEach, expect, test } from 'vitest'
import type { Functions } from '../../../domain/rows.ts'
import { aRestaurant, callFunction, staff } from '../../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

type News = Functions['rpc_novedades']['answer']

startService()

let restaurant: string
let waiter: Caller
let table: string
let mark: string

/**
 * Builds the Postgres array literal by hand: ask('a', 'b') sends {"a","b"}, and ask() sends {},
 * the question of a device that has no mark yet. It reads restaurant and waiter when called, so a
 * test changes who asks by assigning waiter.
 */
const ask = (...p_marcas: string[]) =>
  callFunction<News>(db, waiter, 'rpc_novedades', {
    p_local_id: restaurant,
    p_marcas: `{${p_marcas.map(mark => `"${mark}"`)}}`,
  })

const addTable = async () =>
  (
    await sql<{ id: string }>('insert into mesas (local_id) values ($1::text::uuid) returning id', restaurant)
  )[0].id

const seat = (id: string) => sql('update mesas set pax = 4 where id = $1::text::uuid', id)

// The table is stored before the mark is taken, so its insertion is not news to the tests; what
// they do afterwards is.
beforeEach(async () => {
  restaurant = await aRestaurant(db)
  waiter = await staff(db, restaurant, 'Camarero')
  table = await addTable()
  mark = (await ask())?.marca as string
})

test('nothing, or the rows that have changed, each with its version', async () => {
  expect(await ask(mark)).toBeNull()
  await seat(table)
  await seat(table)
  // A row that comes and goes after the mark is still told, with null in place of a version, so
  // that a device can drop it.
  const gone = await addTable()
  await sql('delete from mesas where id = $1::text::uuid', gone)
  // what happens next door is no news here
  await sql('insert into mesas (local_id) values ($1::text::uuid)', await aRestaurant(db))
  const news = await ask(mark)
  // Two updates make version 2, as an insert alone does not count. The comparison is exact, so a
  // row of the other restaurant would break it.
  expect(news?.filas).toEqual({ mesas: { [table]: 2, [gone]: null } })
  expect(await ask(news?.marca as string)).toBeNull()
  // lists that were read at different moments ask together
  expect((await ask(mark, news?.marca as string))?.filas).toEqual(news?.filas)
})

test('nobody hears of rows that the own role does not read', async () => {
  // The mark is taken after the change of person, because a mark taken under other rights would
  // get filas null instead of the changed rows.
  const heardBy = async (roles: string) => {
    waiter = await staff(db, restaurant, roles)
    mark = (await ask())?.marca as string
    await seat(table)
    await sql(
      `insert into reservas (local_id, fecha, hora, pax) values ($1::text::uuid, current_date, '21:00', 2)`,
      restaurant,
    )
    await sql(
      `insert into comandas (local_id, tipo) values ($1::text::uuid, 'Para Llevar'), ($1::text::uuid, 'Domicilio')`,
      restaurant,
    )
    const changed = Object.entries((await ask(mark))?.filas ?? {})
    return Object.fromEntries(changed.map(([name, rows]) => [name, Object.keys(rows).length]))
  }
  expect(await heardBy('Cajero')).toEqual({ mesas: 1, reservas: 1, comandas: 2 })
  expect(await heardBy('Cocina, Camarero')).toEqual({ mesas: 1, comandas: 2 })
  // Of the two orders just stored the rider hears of one, and of neither the table nor the
  // booking.
  expect(await heardBy('Repartidor')).toEqual({ comandas: 1 })
})

test('everything has to be read again by whoever has other rights, slept, or cannot be told any more', async () => {
  // The null before the step proves that the mark was still good, so the step itself must be what
  // spoils it. A null answer means nothing new; an answer whose filas is null means read
  // everything again.
  const isAllNew = async (then: () => Promise<unknown>) => {
    mark = (await ask())?.marca as string
    expect(await ask(mark)).toBeNull()
    await then()
    expect(await ask(mark)).toMatchObject({ filas: null })
  }
  await isAllNew(async () => {
    waiter = await staff(db, restaurant, 'Cocina')
  })
  await isAllNew(async () => {
    // A mark begins with a number of seconds and has spaces between its parts. Taking 130 off
    // makes '1000 5' into '870 5', as if the device had last asked that much earlier.
    const [seconds, ...others] = mark.split(' ')
    mark = [Number(seconds) - 130, ...others].join(' ')
  })
  // after a breakdown the database has lost what it kept
  await isAllNew(() => sql('truncate private.changes, private.changes_kept'))
  // The truncate also took the row of changes_kept. Without a new one the next case could not get
  // its first null.
  await sql('insert into private.changes_kept default values')
  await isAllNew(() => sql('update private.schema_version set made_on = now()'))
})

test('whoever does not work there learns nothing', async () => {
  waiter = await staff(db, await aRestaurant(db), 'Manager')
  await expect(ask(mark)).rejects.toMatchObject({ code: '42501' })
})

test('devices that ask at the same moment each get their own answer', async () => {
  const other = await aRestaurant(db)
  const colleague = await staff(db, other, 'Cocina')
  const gone = await staff(db, restaurant, 'Camarero')
  await sql('delete from private.sign_ins where id = $1::text::uuid', String(gone.claims.session))
  // The token and the body name the same restaurant, so a refusal comes from the person's rights
  // and not from a mismatch between the two.
  const look = async ({ claims }: Caller, p_local_id: string) => {
    const token = await service.ground.tokens.sign('staff', { ...claims, local_id: p_local_id })
    const answer = await fetch(`${service.url}/rest/rpc/rpc_novedades`, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify({ p_local_id, p_marcas: [mark] }),
    })
    return [answer.status, await answer.json()]
  }
  await seat(table)
  // The requests start together and carry the same mark. A deleted session gives 401 although its
  // token is freshly signed, a mark from another restaurant gives filas null, and a restaurant
  // where the caller does not work gives 403.
  const answers = await Promise.all([
    look(gone, restaurant),
    look(waiter, restaurant),
    look(colleague, other),
    look(colleague, restaurant),
  ])
  expect(answers).toMatchObject([
    [401, {}],
    [200, { filas: { mesas: { [table]: 1 } } }],
    [200, { filas: null }],
    [403, {}],
  ])
})

test.runIf(process.env.TEST_DATABASE_URL)(
  'what began before others and is stored after them is told all the same',
  async () => {
    const other = await addTable()
    let between = ''
    await db.withAllRights(async query => {
      // This update runs in the transaction that stays open until the callback ends, whereas seat
      // and ask go outside it. So it begins first and is stored last.
      await query('update mesas set pax = 2 where id = $1::text::uuid', [table])
      await seat(other)
      const news = await ask(mark)
      expect(news?.filas).toEqual({ mesas: { [other]: 1 } })
      between = news?.marca as string
      expect(await ask(between)).toBeNull()
    })
    // The mark was taken while the first update was still unseen. If marks only remembered the
    // latest change, this table would be skipped for good.
    expect((await ask(between))?.filas).toEqual({ mesas: { [table]: 1 } })
  },
)
