/** What delivery platforms owe, by the restaurant's calendar. */
import { expect, test } from 'vitest'
import { aRestaurant, staff } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'

// Checks which periods are due for settlement, and then which orders fall into them. The first
// test calls private.periods_due with fixed dates and needs no orders. The second one fills a week
// around the change to summer time and has two calls generate its settlements at once.
startService()

// A period is due once its last day is over: May is missing on the 31st and there on 1 June.
// Settled to Wednesday 14 May, the weekly rhythm goes on with the next Monday, the 19th. Without
// an earlier settlement the list begins on 1 February for a day in May.
test.each([
  [
    'quincenal',
    null,
    '2025-05-20',
    '02-01 02-15, 02-16 02-28, 03-01 03-15, 03-16 03-31, 04-01 04-15, 04-16 04-30, 05-01 05-15',
  ],
  ['semanal', '2025-05-14', '2025-06-02', '05-19 05-25, 05-26 06-01'],
  // more orders may come in on the last day
  ['mensual', '2025-04-30', '2025-05-31', null],
  ['mensual', '2025-04-30', '2025-06-01', '05-01 05-31'],
  ['quincenal', '2024-02-15', '2024-03-01', '02-16 02-29'],
])('%s, settled to %s, on %s: %s', async (frequency, settled, today, periods) => {
  const last = settled ? `'${settled}'` : 'null'
  // string_agg over no rows gives null, which is how the table writes that nothing is due.
  expect(
    await sql(`select string_agg(to_char(first_day, 'MM-DD') || ' ' || to_char(last_day, 'MM-DD'), ', ' order by first_day) as periods
      from private.periods_due('${frequency}', ${last}, '${today}')`),
  ).toEqual([{ periods }])
})

test('an order belongs to the day on which it was made at the restaurant, also when the clock changes', async () => {
  const restaurant = await aRestaurant(db)
  const manager = await staff(db, restaurant, 'Manager')
  // the last Sunday of the last March that is over
  const [{ sunday }] = await sql<{ sunday: string }>(
    `select (march - extract(dow from march)::int)::text as sunday from (
      select max(make_date(year, 3, 31)) as march from generate_series(2020, 2100) year
      where make_date(year, 3, 31) < now() - interval '1 day') last`,
  )
  const [{ id: channel }] = await sql<{ id: string }>(
    `insert into canales_reparto (local_id, nombre, tipo_cobro, comision_pct, frecuencia_pago)
     values ('${restaurant}', 'Moto', 'plataforma', 30, 'semanal') returning id`,
  )
  // A settlement that ends a week before the Sunday makes the week up to that Sunday the next one
  // due.
  await sql(`insert into liquidaciones_plataforma (local_id, canal_id, periodo_desde, periodo_hasta, num_pedidos,
      total_bruto, comision, total_neto)
    values ('${restaurant}', '${channel}', date '${sunday}' - 13, date '${sunday}' - 7, 1, 1, 0, 1)`)
  const order = (at: string, price: number, more = `'${channel}', 'pagada', null`) =>
    sql(`insert into comandas (local_id, tipo, creado_el, items, datos_cliente, estado)
      select '${restaurant}', 'Domicilio', timestamp '${at}' at time zone 'Europe/Madrid',
        '[{"nombre": "Pizza", "precio_unitario": ${price}}]', jsonb_build_object('canal_reparto', channel, 'comision_pct', fee), state
      from (values (${more})) o (channel, state, fee)`)
  await order(`${sunday} 23:30`, 10.05)
  await order(`${sunday} 01:30`, 10.05)
  // the platform has raised its commission since
  await order(`${sunday} 01:30`, 10.05, `'${channel}', 'pagada', 20`)
  // 24:00 is Monday 00:00 in Madrid, but 22:00 on Sunday in UTC. Counted by UTC these 100 would
  // slip into the week before.
  await order(`${sunday} 24:00`, 100)
  await order(`${sunday} 12:00`, 1000, `'${channel}', 'cancelada', null`)
  await order(`${sunday} 12:00`, 1000, `'another', 'pagada', null`)

  const generate = () =>
    db.as(manager, query =>
      query(
        'select desde::text, resultado, num_pedidos, total_bruto::float as bruto from rpc_generar_liquidaciones($1::text::uuid)',
        [restaurant],
      ),
    )
  // Two calls at once must not settle a week twice: of both answers together, one 'creada' is left
  // per week.
  const [first, second] = await Promise.all([generate(), generate()])
  const made = [...first, ...second].filter(({ resultado }) => resultado === 'creada')
  expect(made.map(({ num_pedidos, bruto }) => [num_pedidos, bruto])).toEqual([
    [3, 30.15],
    [1, 100],
  ])
  // Commission is rounded per order: 30 % of 10.05 is 3.02, twice, and 20 % is 2.01, together
  // 8.05. Taken from the sum it would be 8.04. The net is 30.15 - 8.05 = 22.10.
  expect(
    await sql(`select periodo_hasta::text as to, comision::float as fee, total_neto::float as net
      from liquidaciones_plataforma where local_id = '${restaurant}' and periodo_hasta = '${sunday}'`),
  ).toEqual([{ to: sunday, fee: 8.05, net: 22.1 }])
})
