/** A table's code is printed: what somebody at home does with a photograph of it, beside what a large party does. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { aRestaurant, callFunction, nobody, sendCart } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'

startService()

let restaurant: string

beforeEach(async () => {
  restaurant = await aRestaurant(db)
})

/** What a phone asks at a table whose code it has; all phones of the house share an address. */
async function aTable() {
  const token = randomUUID()
  const [{ id }] = await sql<{ id: string }>(
    `insert into mesas (local_id, numero_mesa, qr_code_data) values ('${restaurant}', '1', '${token}') returning id`,
  )
  const caller = { ...nobody, tableToken: token, address: '203.0.113.7' }
  const call = <Answer = unknown>(name: string, given: object) =>
    callFunction<Answer>(db, caller, name, given)
  return {
    call,
    join: (p_device_id: string) => call<string>('rpc_unirse_mesa', { p_nombre: 'Ana', p_device_id }),
    order: () => sendCart(db, id, caller),
  }
}

/**
 * Puts one row straight into the cart, under the diner's own table and sitting. The units stand in
 * cantidad and again in the line, because dishesOrdered adds up the lines of the orders while the
 * banquet test reads cantidad.
 */
const choose = (diner: string, units: number) =>
  sql(`insert into carrito_compartido (local_id, mesa_id, sesion_id, comensal_id, cantidad, item_data, lineas)
    select c.local_id, s.mesa_id, s.id, c.id, ${units}, '{}', '[{"nombre": "Arroz", "cantidad": ${units}}]'
    from comensales c join mesa_sesiones s on s.id = c.sesion_id where c.id = '${diner}'`)

const dishesOrdered = async () => {
  const [{ units }] = await sql(`select coalesce(sum((line ->> 'cantidad')::int), 0)::int as units
    from comandas, jsonb_array_elements(items) line where local_id = '${restaurant}'`)
  return units
}

test('a banquet orders from sixty phones, whoever sends; beyond a party’s measure the dishes stay in the cart', async () => {
  const { join, order } = await aTable()
  const diners = await Promise.all(Array.from({ length: 60 }, (_, place) => join(`movil-n${place}`)))
  await Promise.all(diners.map(diner => choose(diner, 4)))
  expect(await order()).toBe('OK')
  // 60 phones with 4 units each have ordered 240, and 61 more would make 301. The refusal must
  // change neither side: 240 stay ordered and the row of 61 is still in the cart.
  await choose(diners[0], 61)
  await expect(order()).rejects.toThrow('pídeselos al camarero')
  expect(await dishesOrdered()).toBe(240)
  expect(await sql(`select cantidad from carrito_compartido where local_id = '${restaurant}'`)).toEqual([
    { cantidad: 61 },
  ])
})

test('one phone does not order at all tables, nor do many that are made up at one address', async () => {
  const tables = await Promise.all(Array.from({ length: 7 }, aTable))
  const wherever = tables.slice(0, 6)
  // The same phone orders 99 at each of two tables, 198 together, so 3 more at the third would
  // make 201 and are refused.
  for (const { join, order } of wherever.slice(0, 2)) {
    await choose(await join('movil-de-casa'), 99)
    await order()
  }
  const [, , third, ...others] = wherever
  await choose(await third.join('movil-de-casa'), 3)
  await expect(third.order()).rejects.toThrow('pídeselos al camarero')
  // With the three remaining tables the phone has joined six, and the seventh refuses it at
  // joining, before a dish is chosen.
  for (const { join } of others) await join('movil-de-casa')
  await expect(tables[6].join('movil-de-casa')).rejects.toThrow('muchas mesas')

  // Three new device ids ask for 150 each from the shared address. A refusal is swallowed here
  // because the sum below decides: 198 + 150 + 150 = 498, so exactly two of the three went
  // through.
  for (const [place, { join, order }] of others.entries()) {
    await choose(await join(`inventado-${place}`), 150)
    await order().catch(() => {})
  }
  expect(await dishesOrdered()).toBe(498)
})

test('a call that is on is no new one, and a table that calls without end is not heard any more', async () => {
  const { call } = await aTable()
  const ring = (p_llamar: boolean, p_device_id: string) =>
    call('rpc_llamar_camarero', { p_llamar, p_device_id })
  // The first ring is a new call and the other 29 find it on. Nine times off and on make nine
  // more, ten together, so the next one after switching off is refused. A second phone at the same
  // table still gets through.
  for (let times = 0; times < 30; times++) await ring(true, 'movil-uno')
  for (let times = 0; times < 9; times++) for (const on of [false, true]) await ring(on, 'movil-uno')
  await ring(false, 'movil-uno')
  await expect(ring(true, 'movil-uno')).rejects.toThrow('Pregunta al camarero')
  await ring(true, 'movil-dos')
})
