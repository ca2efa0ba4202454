/** What operators try the console with: its figures come from records that agree, and all of it can be taken away. */
import { expect, test } from 'vitest'
import { account } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'
import { leaveDemo } from '../index.ts'

// Both tests run against a service filled with the demo's other restaurants, with one operator
// named in its settings. One reads the health scores as that operator and removes the demo; the
// other compares closings with payments directly in the database.
startService({ demo: 'others', settings: { OPERATORS: 'operadora@zantivo.test' } })

test('there are restaurants of every health, and nothing of them is left once the demo is removed', async () => {
  const operator = await account(db, 'operadora@zantivo.test')
  const scores = () =>
    db.as(operator, query => query<{ estado: string }>('select estado from crm_health_scores_all()'))
  const states = (await scores()).map(({ estado }) => estado)
  expect(states.length).toBeGreaterThan(15)
  // A Set keeps the order of first appearance, so this also expects the scores from the worst
  // state to the best.
  expect([...new Set(states)]).toEqual(['critico', 'en_riesgo', 'regular', 'sano'])

  await leaveDemo(db, { remove: true })
  expect(await scores()).toEqual([])
  const tables = ['comerciales', 'comercial_ventas', 'comercial_setups', 'crm_deals', 'soporte_chats']
  // The table's name is compared along with its rows, so that a failure tells which table it was.
  for (const table of tables) expect([table, await sql(`select id from ${table}`)]).toEqual([table, []])
})

test('each closing says what was paid into its till', async () => {
  // A payment that differs from its order's total drops out of the join, and the sum no longer
  // matches.
  const wrong = await sql(
    `select c.id from cierre_caja c where total_ventas is distinct from
       (select sum(importe) from pagos p join comandas o on o.id = comanda_id and o.total = importe where p.apertura_id = c.apertura_id)`,
  )
  expect(wrong).toEqual([])
  // Without closings the check above would pass on nothing.
  expect((await sql('select id from cierre_caja')).length).toBeGreaterThan(300)
})
