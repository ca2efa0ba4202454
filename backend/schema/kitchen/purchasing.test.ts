/** The kitchen's purchases: one draft, whoever adds to it, and each step of an order once. */
import { randomUUID } from 'node:crypto'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import type { Rows } from '../../../domain/rows.ts'
import { aRestaurant, callOf, staff } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

type Line = Rows['pedidos_lineas']

let restaurant: string
let cook: Caller

startService()
beforeAll(async () => {
  restaurant = await aRestaurant(db)
  cook = await staff(db, restaurant, 'Cocina')
})
// stored reads the orders without a filter, so those of an earlier test would show up in the next
// one.
beforeEach(() => sql('delete from pedidos_cocina'))

/**
 * A function may answer with several rows, and each row's answer becomes one entry of the list.
 */
async function call<Answer>(name: string, given: object) {
  const rows = await db.as(cook, query => query<{ answer: Answer }>(callOf(name, given)))
  return rows.map(({ answer }) => answer)
}

/**
 * The id is made by whoever sends the line, not by the database. That is how a line that is sent
 * twice can be known as the same one.
 */
const line = (producto_manual: string, more: object = {}) => ({
  id: randomUUID(),
  producto_manual,
  cantidad: 1,
  ...more,
})
const add = (lines: object[], p_solo_si_falta = false) =>
  call<Line>('rpc_anadir_al_pedido_cocina', { p_local_id: restaurant, p_lineas: lines, p_solo_si_falta })
/**
 * p_vistas holds the ids of the lines the person had on the screen. Without them the key is left
 * out, and the step is taken without that comparison.
 */
const step = async (p_pedido_id: string, p_desde: string, p_hasta: string, seen?: string[]) => {
  const p_vistas = seen ? { p_vistas: `{${seen}}` } : {}
  const given = { p_pedido_id, p_desde, p_hasta, ...p_vistas }
  return (await call<Rows['pedidos_cocina']>('rpc_pasar_pedido_cocina', given))[0]
}
/**
 * p_estado is the state in which the person saw the order, which may be out of date.
 */
const remove = (p_linea_id: string, p_estado: string) =>
  call('rpc_quitar_linea_pedido_cocina', { p_linea_id, p_estado })
/**
 * Each order becomes one text, such as 'enviado: Pan 1, Sal 1'. The left join and the coalesce
 * keep an order without lines visible, as 'borrador: '.
 */
const stored = () =>
  sql<{ order: string }>(
    `select estado || ': ' || coalesce(string_agg(producto_manual || ' ' || cantidad, ', ' order by l.creado_el), '') as order
     from pedidos_cocina o left join pedidos_lineas l on pedido_id = o.id group by o.id order by estado`,
  ).then(orders => orders.map(({ order }) => order))

test('two who add at once fill one draft; a line that is sent again is the same one, as it is by now', async () => {
  const bread = line('Pan')
  // The same bread goes out twice at the same moment, beside two other lines: a race for the draft
  // and for one id.
  const added = await Promise.all([add([bread]), add([bread]), add([line('Sal'), line('Ajo')])])
  expect(new Set(added.flat().map(one => one.pedido_id)).size).toBe(1)
  await add([{ ...bread, cantidad: 3 }])
  const [draft, ...others] = await stored()
  expect(others).toEqual([])
  // Which request came first is open, so the lines are sorted before they are compared. Bread
  // stands there once, with the later quantity of 3.
  expect(draft.slice('borrador: '.length).split(', ').sort()).toEqual(['Ajo 1', 'Pan 3', 'Sal 1'])
})

test('what is missing is added once, also when two ask for it in the same second', async () => {
  const missing = () => add([line('Pan'), line('Sal')], true)
  const [one, other] = await Promise.all([missing(), missing()])
  // Whoever comes first adds the lines and the other finds them there: together two lines, not
  // four.
  expect(one.length + other.length).toBe(2)
  // Spaces and capitals do not make another product, so ' pan ' is found as Pan and only Ajo is
  // added.
  expect(await add([line(' pan '), line('Ajo')], true)).toHaveLength(1)
  expect(await stored()).toEqual(['borrador: Pan 1, Sal 1, Ajo 1'])
})

test('each step is done once, from what the person saw, and nothing is added to what was sent', async () => {
  const [{ id, pedido_id }] = await add([line('Pan')])
  const [late] = await add([line('Sal')])
  // The person saw bread alone while salt had come in since. The refusal leaves the order a draft,
  // which is why the next attempt, with both ids, can succeed.
  await expect(step(pedido_id, 'borrador', 'enviado', [id])).rejects.toThrow('ha añadido')
  const outcomes = await Promise.allSettled(
    [1, 2].map(() => step(pedido_id, 'borrador', 'enviado', [id, late.id])),
  )
  expect(outcomes.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  // The first order is gone, so wine opens a new draft. That draft then stands in the way when the
  // sent order wants to be one again.
  await add([line('Vino')])
  expect(await stored()).toEqual(['borrador: Vino 1', 'enviado: Pan 1, Sal 1'])
  await expect(step(pedido_id, 'borrador', 'recibido')).rejects.toThrow('ya enviado')
  await expect(step(pedido_id, 'enviado', 'borrador')).rejects.toThrow('otro pedido empezado')
})

test('a delivery is taken back beside the next draft; an empty one makes room', async () => {
  const [{ pedido_id }] = await add([line('Pan')])
  await step(pedido_id, 'borrador', 'enviado')
  await step(pedido_id, 'enviado', 'recibido')
  const [wine] = await add([line('Vino')])
  // Going back a step also clears the date that the step had set.
  expect(await step(pedido_id, 'recibido', 'enviado')).toMatchObject({ estado: 'enviado', recibido_el: null })
  expect(await stored()).toEqual(['borrador: Vino 1', 'enviado: Pan 1'])
  // whoever still sees it as a draft takes nothing out of what was ordered
  const [{ id: bread }] = await sql<{ id: string }>(
    `select id from pedidos_lineas where producto_manual = 'Pan'`,
  )
  await expect(remove(bread, 'borrador')).rejects.toThrow('ya enviado')
  // Wine was the only line of the draft. With it gone the sent order can become the draft again,
  // and one order is left in all.
  await remove(wine.id, 'borrador')
  expect(await step(pedido_id, 'enviado', 'borrador')).toMatchObject({ enviado_el: null })
  expect(await stored()).toEqual(['borrador: Pan 1'])
})

test('of what is ordered again and again the newest line counts', async () => {
  const again = { es_recurrente: true }
  const [{ pedido_id }] = await add([line('Pan', { ...again, cantidad: 2 }), line('Sal')])
  // The first order has to be sent, or the second bread would land in the same draft.
  await step(pedido_id, 'borrador', 'enviado')
  await add([line('PAN ', { ...again, cantidad: 5 })])
  // 'PAN ' and Pan count as one product, and its newer quantity 5 wins over 2. Salt is not marked
  // as recurring and is missing from the list.
  expect(await call('compras_recurrentes', { p_local_id: restaurant })).toMatchObject([{ cantidad: 5 }])
})
