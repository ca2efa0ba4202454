/** Work that runs by itself: of several processes one does it, and whatever one restaurant's data hold, the others' goes on. */
import { afterEach, expect, test, vi } from 'vitest'
import { aRestaurant } from '../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../tests/support/site.ts'
import { asRequestError } from '../server/errors.ts'
import { type Jobs, startJobs } from './index.ts'

/**
 * Rows that are due are put into the database, job loops are started on it, and the tables are
 * polled until they show the result. Tests about a single query or a refused value start no loops.
 * Whatever startProcess starts is kept in this list, so that it can be closed after the test.
 */
const processes: Jobs[] = []

startService()

afterEach(async () => {
  // splice(0) empties the list while handing it over, so the next test begins with none.
  await Promise.all(processes.splice(0).map(process => process.close()))
  vi.restoreAllMocks()
})

/**
 * Another set of loops over the same ground. They compete through locks in the database, as
 * separate processes would.
 */
const startProcess = () => processes.push(startJobs(service.ground))

/** As many are due now. */
const ordersForLater = (restaurant: string, count: number) =>
  sql(`insert into comandas (local_id, tipo, estado, datos_cliente)
    select '${restaurant}', 'Para Llevar', 'pendiente_pago', jsonb_build_object('hora_recogida',
      to_char((now() + interval '5 minutes') at time zone 'Europe/Madrid', 'YYYY-MM-DD"T"HH24:MI'))
    from generate_series(1, ${count})`)
/**
 * One row in the answer means that all orders agree in state and version.
 */
const states = (restaurant: string) =>
  sql(`select estado, version, count(*)::int from comandas where local_id = '${restaurant}' group by 1, 2`)

test('of three processes one sends an order whose time has come, with no till open', async () => {
  const restaurant = await aRestaurant(db)
  await ordersForLater(restaurant, 20)
  for (let n = 0; n < 3; n++) startProcess()
  const sent = [{ estado: 'en_cocina', version: 1, count: 20 }]
  await expect.poll(() => states(restaurant)).toEqual(sent)
})

test('an order that fails is told once, set aside and tried again, and the others go on', async () => {
  const [broken, other] = [await aRestaurant(db), await aRestaurant(db)]
  await sql(
    `create function private.break() returns trigger language plpgsql as $$ begin raise 'no hay cocina'; end $$`,
  )
  // Only the broken restaurant's orders raise, which undoes the transaction of that one order.
  await sql(`create trigger break before update on comandas for each row
    when (new.local_id = '${broken}') execute function private.break()`)
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  const setAside = () => sql<{ failures: number }>('select reason, failures from private.set_aside')
  const tryAgain = async () => {
    // After a first failure the order would rest for 10 seconds. With again_at at now() it is due
    // again, and a new process looks at once, while the running one may still be pausing.
    await sql('update private.set_aside set again_at = now()')
    startProcess()
  }
  await ordersForLater(broken, 1)
  await ordersForLater(other, 1)
  startProcess()
  await expect.poll(() => states(other)).toMatchObject([{ estado: 'en_cocina' }])
  await expect.poll(setAside).toMatchObject([{ reason: 'no hay cocina' }])
  const [{ failures }] = await setAside()
  await tryAgain()
  await expect.poll(async () => (await setAside())[0].failures).toBeGreaterThan(failures)
  // The second failure raises the count in the table to 2, and only a count of 1 is logged.
  expect(told).toHaveBeenCalledOnce()

  await sql('drop trigger break on comandas')
  await tryAgain()
  await expect.poll(() => states(broken)).toMatchObject([{ estado: 'en_cocina' }])
  // The note is deleted in a transaction after the one that sends the order, so it has to be
  // polled for as well.
  await expect.poll(setAside).toEqual([])
})

test('however many prizes end on one day, none waits for another look', async () => {
  const restaurant = await aRestaurant(db)
  await sql(`with member as (insert into clientes (local_id, nombre) values ('${restaurant}', 'Eva') returning id)
    insert into recompensas_clientes (local_id, cliente_id, producto_nombre, fecha_expiracion)
    select '${restaurant}', id, 'Flan', now() from member, generate_series(1, 120)`)
  // A look takes 50 prizes at most, so 120 need three: 50, 50 and 20. The next look follows at
  // once only if some work answered that there is more; otherwise the loop pauses for ten minutes,
  // far longer than the poll lasts.
  startProcess()
  await expect
    .poll(() => sql(`select distinct estado from recompensas_clientes where local_id = '${restaurant}'`))
    .toEqual([{ estado: 'Caducado' }])
})

test('a restaurant with thousands of tables that nobody has opened keeps no others from being freed', async () => {
  const restaurant = await aRestaurant(db)
  await sql(
    `insert into mesas (local_id, numero_mesa, estado) select '${restaurant}', '1', 'ocupada' from generate_series(1, 40000)`,
  )
  // The clock starts after the insert, so only the look itself is timed.
  const began = performance.now()
  await sql('select from private.restaurants_with_forgotten_tables()')
  expect(performance.now() - began).toBeLessThan(1500)
  await sql(`delete from locales where id = '${restaurant}'`)
})

test('a restaurant with many card payments under way leaves room for those of others', async () => {
  const [crowded, other] = [await aRestaurant(db), await aRestaurant(db)]
  // Inserting and asking share one transaction, so no job elsewhere can see these payments and
  // take them first.
  const [{ asked }] = await db.withAllRights(async query => {
    for (const [restaurant, count] of [
      [crowded, 200],
      [other, 1],
    ])
      await query(`insert into pending_table_payments (local_id, importe, cobro, preguntar_el)
        select '${restaurant}', 1, '{}', now() - interval '1 minute' from generate_series(1, ${count})`)
    return query<{
      asked: string[]
    }>(`select array_agg(distinct local_id::text) as asked from pending_table_payments
      where id in (select private.checkouts_to_ask())`)
  })
  // Ids come in no known order, so both sides are sorted.
  expect(asked.sort()).toEqual([crowded, other].sort())
})

// Each row begins an insert that the test completes with a restaurant's id, and names the column
// as the message shows it, with spaces for underscores.
test.each([
  [
    `comandas (local_id, datos_cliente) select id, '{"tiempo_preparacion_min": 1e12}'`,
    'tiempo preparacion min',
  ],
  [
    `comandas (local_id, datos_cliente) select id, '{"tiempo_preparacion_min": "-1e9"}'`,
    'tiempo preparacion min',
  ],
  [
    `gastos_recurrentes (local_id, nombre, importe_base, ultimo_generado_en) select id, 'Luz', 1, '0001-01-01'`,
    'ultimo generado en',
  ],
  [`facturas_gastos (local_id, total) select id, 'NaN'`, 'total'],
  [`productos (local_id, nombre, dias_validez) select id, 'Flan', 2000000000`, 'dias validez'],
])('no restaurant stores %s', async (row, column) => {
  await aRestaurant(db)
  // Were the insert accepted, refusal would hold its result instead of an error, and the
  // comparison would fail.
  const refusal = await sql(`insert into ${row} from locales limit 1`).catch(asRequestError)
  expect(refusal).toMatchObject({ status: 400, message: `El valor de «${column}» no es posible. Revísalo.` })
})
