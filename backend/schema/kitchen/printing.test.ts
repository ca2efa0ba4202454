/** Who prints an order, however many tills are there, and what they remember of what went wrong. */
import { beforeAll, expect, test } from 'vitest'
import type { Rows } from '../../../domain/rows.ts'
import { aRestaurant, staff } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

let restaurant: string
let cashier: Caller
beforeAll(async () => {
  restaurant = await aRestaurant(db)
  cashier = await staff(db, restaurant, 'Cajero')
})

const sent = async (more: Partial<Rows['comandas']> = {}) => {
  const { tipo = 'Mesa', estado = 'en_cocina' } = more
  const [{ id }] = await sql<{ id: string }>(
    'insert into comandas (local_id, tipo, estado) values ($1::text::uuid, $2, $3) returning id',
    restaurant,
    tipo,
    estado,
  )
  return id
}

/** Answers whether the order is the till's now, and whether its ticket may be out already. */
const take = async (order: string, till: string, how: 'p_a_mano' | 'p_otra_vez' | '' = '') => {
  const [taken] = await db.as(cashier, query =>
    query<Rows['comandas']>(
      `select * from rpc_tomar_impresion($1::text::uuid, $2 ${how && `, ${how} => true`})`,
      [order, till],
    ),
  )
  return taken ? (taken.impresion_dudosa ? 'maybe out' : 'taken') : 'no'
}

const note = (order: string, till: string, error: string | null = null, doubt = false) =>
  db.as(cashier, async query => {
    const [{ noted }] = await query<{ noted: boolean }>(
      `select rpc_anotar_impresion($1::text::uuid, $2, $3, '{cocina}', $4::text::boolean) as noted`,
      [order, till, error, String(doubt)],
    )
    return noted
  })

/** The half minute of a till, or of a pause, is over. */
const later = (order: string) =>
  sql(`update comandas set lock_expires_at = now() - interval '1 second' where id = $1::text::uuid`, order)

test('of three tills that ask at once one prints an order, and nobody after it', async () => {
  for (let round = 0; round < 5; round++) {
    const order = await sent()
    const answers = await Promise.all(['1', '2', '3'].map(till => take(order, till)))
    expect([...answers].sort()).toEqual(['no', 'no', 'taken'])
    await note(order, `${answers.indexOf('taken') + 1}`)
    expect(await take(order, '4')).toBe('no')
    expect(await take(order, '4', 'p_a_mano')).toBe('no')
  }
})

test('a till that died leaves its order to another, which knows that the ticket may be out', async () => {
  const order = await sent()
  expect(await take(order, '1')).toBe('taken')
  expect(await take(order, '1')).toBe('taken')
  expect(await take(order, '2', 'p_a_mano')).toBe('no')
  await later(order)
  expect(await take(order, '2')).toBe('maybe out')
  // the first one was only slow: what it says of a failure is not true any more
  expect(await note(order, '1', 'sin papel')).toBe(false)
  expect(await note(order, '2')).toBe(true)
})

test('what failed is tried again after a pause, by hand at once, and by hand alone when in doubt', async () => {
  const order = await sent()
  await take(order, '1')
  await note(order, '1', 'sin papel')
  expect(await take(order, '2')).toBe('no')
  expect(await take(order, '2', 'p_a_mano')).toBe('taken')
  await note(order, '2', 'sin papel')
  await later(order)
  expect(await take(order, '1')).toBe('taken')
  await note(order, '1', 'no ha contestado', true)
  await later(order)
  expect(await take(order, '1')).toBe('no')
  expect(await take(order, '1', 'p_a_mano')).toBe('maybe out')
  await note(order, '1')
  expect(await take(order, '2', 'p_otra_vez')).toBe('taken')
})

test('what is planned for later or cancelled is not printed', async () => {
  expect(await take(await sent({ tipo: 'Para Llevar', estado: 'pendiente_pago' }), '1', 'p_a_mano')).toBe(
    'no',
  )
  expect(await take(await sent({ tipo: 'Para Llevar' }), '1')).toBe('taken')
  expect(await take(await sent({ estado: 'cancelada' }), '1', 'p_otra_vez')).toBe('no')
})

test('a dish that is added while its order is being printed is still to be printed, on its own', async () => {
  const order = await sent()
  const printedUntil = async (until: number) => {
    await db.as(cashier, query =>
      query('select rpc_anotar_impresion($1::text::uuid, $2, p_hasta => $3::text::integer)', [
        order,
        '1',
        String(until),
      ]),
    )
    const [row] = await sql('select impresa, impresa_hasta from comandas where id = $1::text::uuid', order)
    return row
  }
  expect(await take(order, '1')).toBe('taken')
  await sql(
    `update comandas set items = '[{"nombre": "Flan", "anadido": 1}]' where id = $1::text::uuid`,
    order,
  )
  expect(await printedUntil(0)).toEqual({ impresa: false, impresa_hasta: 0 })
  expect(await take(order, '1')).toBe('taken')
  expect(await printedUntil(1)).toEqual({ impresa: true, impresa_hasta: 1 })
  expect(await take(order, '2')).toBe('no')
})
