/** How restaurants fare: what the score comes from, and that its counts follow whatever is done later. */
import { beforeAll, expect, test } from 'vitest'
import type { Functions } from '../../../domain/rows.ts'
import { account, aRestaurant, callFunction } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

// The operator's account below has to use this address, or the crm functions would refuse it.
startService({ settings: { OPERATORS: 'operadora@zantivo.test' } })

let operator: Caller
beforeAll(async () => {
  operator = await account(db, 'operadora@zantivo.test')
})

// The five numbers are days without activity, orders of the week, orders of the month, payments
// and closings. Usual is what the month gives: 300 orders are about 70 a week, so 30 are less than
// half and cost 15 points. The row without payments has no closings either and loses 20, not 20
// and another 10.
test.each([
  ['a steady week', [0, 70, 300, 70, 7], 100, 'Ha trabajado hoy'],
  ['a morning after a day of rest', [2, 60, 300, 60, 6], 100, 'anteayer'],
  ['half the usual orders', [0, 30, 300, 30, 7], 85, 'por qué han bajado'],
  ['no till closed', [0, 70, 300, 70, 0], 90, 'no cierra la caja'],
  ['only the kitchen uses it', [0, 70, 300, 0, 0], 80, 'pregunta cómo cobra'],
  ['quiet for eight days', [8, 0, 300, 0, 0], 25, 'Lleva 8 días'],
  ['quiet for two weeks', [14, 0, 100, 0, 0], 0, 'Lleva 14 días'],
  ['never begun', [null, 0, 0, 0, 0], 0, 'Todavía no ha trabajado'],
])('%s', async (_, [idle, week, month, payments, closings], score, reason) => {
  // Parameters travel as text and are cast in the query. Null stays null, which stands for a
  // restaurant that has never worked.
  const [found] = await sql<{ score: number; reasons: string[] }>(
    'select * from private.health($1::text::int, $2::text::int, $3::text::int, $4::text::int, $5::text::int)',
    ...[idle, week, month, payments, closings].map(number => number?.toString() ?? null),
  )
  expect(found.score).toBe(score)
  expect(found.reasons.join(' ')).toContain(reason)
})

test('late orders, cancellations and refunds are counted, each once', async () => {
  const house = await aRestaurant(db)
  const scores = () =>
    db.as(operator, query =>
      query<Functions['crm_health_scores_all']['answer'][number]>(
        'select * from crm_health_scores_all() where local_id = $1::text::uuid',
        [house],
      ),
    )
  const figures = async () => {
    // Brings the counts up to date as the service would: it asks which restaurants have days to
    // count and counts them. Going through the list twice must give the same figures as once.
    const due = await sql<{ id: string }>('select private.restaurants_with_days_to_count() as id')
    // another process may do the same
    for (const { id } of [...due, ...due]) await sql('select private.count_days($1::text::uuid)', id)
    const [{ metricas }] = await scores()
    const { dias_sin_actividad, comandas_7d, comandas_30d, pagos_30d_total } = metricas
    // In this order: days since the last activity, orders of 7 days, orders of 30 days, money paid
    // in 30 days.
    return [dias_sin_actividad, comandas_7d, comandas_30d, pagos_30d_total]
  }
  // `idOf` is declared further down, which is fine as long as `order` is not called before that
  // line.
  const order = (id: number, daysAgo: number) =>
    sql(
      `insert into comandas (id, local_id, creado_el, items)
       values ($1::text::uuid, $2::text::uuid, now() - $3::text::int * interval '1 day', '[{"id": "1", "nombre": "Caña", "cantidad": 1}]')`,
      idOf(id),
      house,
      String(daysAgo),
    )
  // Takes one digit only, as the last group of a uuid has room for twelve.
  const idOf = (id: number) => `00000000-0000-4000-8000-00000000000${id}`
  // Without any order the idle days are null and not 0, which would mean activity today.
  expect(await figures()).toEqual([null, 0, 0, 0])

  await order(1, 45)
  // An order of 45 days ago lies outside both windows and shows only in the idle days.
  expect(await figures()).toEqual([45, 0, 0, 0])
  await order(2, 3)
  await order(3, 12)
  await sql(
    `insert into pagos (id, local_id, tipo_pago, metodo_pago, importe, creado_el)
     values ($1::text::uuid, $2::text::uuid, 'otro', 'Efectivo', 12.5, now() - interval '3 days')`,
    idOf(4),
    house,
  )
  // The order of 3 days ago counts in both windows, that of 12 days ago only in the month.
  expect(await figures()).toEqual([3, 1, 2, 12.5])

  await sql(`update comandas set estado = 'cancelada' where id = $1::text::uuid`, idOf(2))
  await sql(`update pagos set estado = 'anulado', anulado_el = now() where id = $1::text::uuid`, idOf(4))
  // Days already counted have to be counted again. With the order and the payment of 3 days ago
  // gone, the last activity is the order of 12 days ago, and it alone is left in the month.
  expect(await figures()).toEqual([12, 0, 1, 0])

  await sql('update locales set eliminado_el = now() where id = $1::text::uuid', house)
  expect(await scores()).toEqual([])
})

test('the timeline tells what was done there and with it, the newest first, and of nobody else', async () => {
  const [house, other] = [await aRestaurant(db, 'duena@paca.test'), await aRestaurant(db)]
  // Both restaurants get the same payment, so one of the other house would show up as a second
  // one. It is dated a minute ahead to stand before everything else.
  await sql(
    `insert into pagos (local_id, tipo_pago, metodo_pago, importe, creado_el)
     select id, 'otro', 'Bizum', 1234.5, now() + interval '1 minute' from locales where id in ($1::text::uuid, $2::text::uuid)`,
    house,
    other,
  )
  // The orders go back from one minute ago to 250, so all are older than the sign-up, which has
  // just happened.
  await sql(
    `insert into comandas (local_id, creado_el, items)
     select $1::text::uuid, now() - n * interval '1 minute', '[{"id": "1", "nombre": "Caña", "cantidad": 1}]' from generate_series(1, 250) n`,
    house,
  )
  const { eventos } = await callFunction<Functions['crm_get_local_timeline']['answer']>(
    db,
    operator,
    'crm_get_local_timeline',
    { p_local_id: house, p_limit: 1000 },
  )
  // 252 events belong to this house and 1000 are asked for, but a timeline gives no more than 200.
  expect(eventos).toHaveLength(200)
  expect(eventos.slice(0, 3)).toMatchObject([
    { fuente: 'pago', titulo: 'Cobro de 1.234,50 €', detalle: 'Bizum' },
    { fuente: 'crm_evento', titulo: 'Alta en Zantivo' },
    { fuente: 'comanda', titulo: 'Comanda' },
  ])
})
