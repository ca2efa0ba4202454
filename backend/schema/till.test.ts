/** Opening and closing a till. */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { aRestaurant, staff } from '../../tests/support/callers.ts'
import { testService } from '../../tests/support/service.ts'

let service: Awaited<ReturnType<typeof testService>>
beforeAll(async () => {
  service = await testService()
})
afterAll(() => service.close())

test('a terminal has one open till, and its closing ends it and clears the kitchen, once', async () => {
  const { db } = service.ground
  const restaurant = await aRestaurant(db)
  const cashier = await staff(db, restaurant, 'Cajero')
  const waiter = await staff(db, restaurant, 'Camarero')
  // The restaurant always goes in as $1, so further values start at $2, and the statement runs
  // with the cashier's rights.
  const run = (sql: string, ...values: string[]) =>
    db.as(cashier, query => query(sql, [restaurant, ...values]))
  const open = 'insert into apertura_caja (local_id, fondo_caja) values ($1::text::uuid, 100) returning id'

  const [{ id }] = await run(open)
  // 23505 is PostgreSQL's code for a unique violation.
  await expect(run(open)).rejects.toMatchObject({ code: '23505' })
  // The row policy turns the waiter down before the unique rule is reached; reading the till is
  // still allowed to him.
  await expect(db.as(waiter, query => query(open, [restaurant]))).rejects.toThrow('row-level security')
  expect(await db.as(waiter, query => query('select activa from apertura_caja'))).toEqual([{ activa: true }])

  await run('insert into comandas (local_id) values ($1::text::uuid)')
  const close =
    'insert into cierre_caja (local_id, apertura_id, fecha) values ($1::text::uuid, $2::text::uuid, current_date)'
  await run(close, String(id))
  // One opening can have only one closing.
  await expect(run(close, String(id))).rejects.toMatchObject({ code: '23505' })
  expect(await db.as(cashier, query => query('select activa, cerrado_el from apertura_caja'))).toEqual([
    { activa: false, cerrado_el: expect.anything() },
  ])
  // Nothing but the inserted closing has touched this order, so the database archives it by
  // itself.
  expect(await db.as(cashier, query => query('select kds_archivada from comandas'))).toEqual([
    { kds_archivada: true },
  ])
  // Opening works again, so the unique rule counts only tills that are still active.
  await run(open)
})
