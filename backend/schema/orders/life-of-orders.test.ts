/** What each role may do to an order from its page, and by hand. What is not named is refused. */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { aRestaurant, staff } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

let restaurant: string
let table: string
let order: string
const callers: Record<string, Caller> = {}

startService()

beforeAll(async () => {
  restaurant = await aRestaurant(db)
  for (const role of ['Cocina', 'Camarero', 'Cajero']) callers[role] = await staff(db, restaurant, role)
})

const menu = { es_menu: true, menu_id: 'm', menu_nombre: 'Menú', parent_menu_id: 'm-1', precio_menu: 12 }
/** What a page writes on its lines besides must not pass for what is found out about them. */
const marks = { off: true, dishes: [] }
const lines: OrderLine[] = [
  { nombre: 'Paella', cantidad: 2, precio_unitario: 15, notas: '', ...marks },
  { nombre: 'Bravas', precio_unitario: 6, estado_item: 'en_cocina' },
  { ...menu, nombre: 'Sopa', id: 'a', menu_pase_id: 'p1' },
  { ...menu, nombre: 'Para más tarde', id: 'b', menu_pase_id: 'p2', estado_item: 'en_espera' },
]

beforeEach(async () => {
  ;[{ id: table }] = await sql<{ id: string }>(
    `insert into mesas (local_id) values ('${restaurant}') returning id`,
  )
  ;[{ id: order }] = await sql<{ id: string }>(
    `insert into comandas (local_id, mesa_id, items, datos_cliente)
     values ('${restaurant}', '${table}', '${JSON.stringify(lines)}', '{"telefono": "600", "comensales": 2}') returning id`,
  )
})

/** Who may do it. Nothing of it stays. */
async function whoMay(set: string) {
  const may: string[] = []
  for (const role of everybody) {
    const trying = db.as(callers[role], async query => {
      const changed = await query(`update comandas set ${set} where id = '${order}' returning id`)
      if (changed.length) may.push(role)
      throw new Error('undo')
    })
    await trying.catch(() => {})
  }
  return may
}

/** The first dish, which is paid in the order. */
const line = (more: object) => `items = jsonb_set(items, '{0}', items -> 0 || '${JSON.stringify(more)}')`
const without = (place: number) => `items = items - ${place}`
const invited = `items = jsonb_insert(jsonb_set(items, '{0}',
  items -> 0 || '{"cantidad": 1, "precio_unitario": 0, "es_regalo": true}'), '{1}', items -> 0 || '{"cantidad": 1}')`
const dessert = (more = {}) =>
  `items = jsonb_set(items, '{3}', items -> 3 || '${JSON.stringify({ nombre: 'Flan', id: 'x-b_resolved', suplemento: 1, estado_item: 'en_cocina', ...more })}')`

const floor = ['Camarero', 'Cajero']
const everybody = ['Cocina', ...floor]
test.each<[what: string, set: string, roles: string[], oncePaid: string[]]>([
  ['a step of a dish', line({ estado_item: 'en_pase', _paso: 'k' }), everybody, everybody],
  ['the kitchen is through', `estado = 'listo'`, everybody, everybody],
  ['"Sale Ya"', line({ urgente: true, urgente_marcado_el: '2027' }), floor, floor],
  ['an allergy', line({ notas: 'sin gluten' }), floor, floor],
  ['the number of diners', `datos_cliente = '{"comensales": 3}'`, floor, floor],
  ['a dish is deleted', without(0), floor, []],
  ['one of two is deleted', line({ cantidad: 1 }), floor, []],
  ['one of two is cancelled', line({ estado_item: 'cancelado' }), floor, []],
  ['the whole order is cancelled', `estado = 'cancelada'`, floor, []],
  ['the dessert is chosen', dessert(), floor, floor],
  ['a dessert that costs more', dessert({ precio_unitario: 2 }), floor, []],
  ['one is on the house', invited, ['Cajero'], []],
  ['a third one', line({ cantidad: 3 }), [], []],
  ['another name', line({ nombre: 'Agua' }), [], []],
  ['another price', line({ precio_unitario: 1 }), [], []],
  ['no price without being a gift', line({ precio_unitario: 0 }), [], []],
  ['a dish that was never sent', `items = items || '[{"nombre": "Vino", "precio_unitario": -20}]'`, [], []],
  ['a dessert of another menu', dessert({ parent_menu_id: 'm-2' }), [], []],
  ['a dish paid by hand', line({ pagado_el: '2027-01-01' }), [], []],
  ['an order paid by hand', 'pagado = true', [], []],
  ['another customer', `datos_cliente = '{"telefono": "666"}'`, [], []],
  ['another way of paying', `datos_cliente = '{"tipo_cobro": "plataforma"}'`, [], []],
])('%s', async (_what, set, roles, oncePaid) => {
  expect(await whoMay(set)).toEqual(roles)
  await sql(`update comandas set estado = 'pagada', pagado = true where id = '${order}'`)
  expect(await whoMay(set)).toEqual(oncePaid)
})

test('a page that has read a part of the customer’s data takes nothing of the rest away', async () => {
  await db.as(callers.Camarero, query =>
    query(`update comandas set datos_cliente = '{"comensales": 4}' where id = '${order}'`),
  )
  expect(await sql(`select datos_cliente from comandas where id = '${order}'`)).toEqual([
    { datos_cliente: { telefono: '600', comensales: 4 } },
  ])
})

test.each([
  ['a discount', `'[{"nombre": "Descuento", "precio_unitario": -79.99, "es_descuento": true}]'`, `'{}'`],
  ['a price below 0', `'[{"nombre": "Paella", "precio_unitario": -79.99}]'`, `'{}'`],
  ['a dish that is paid', `'[{"nombre": "Paella", "pagado_el": "2027-01-01"}]'`, `'{}'`],
  ['the benefit of a member', `'[{"nombre": "Paella", "club_meta": {"clave": "x"}}]'`, `'{}'`],
  ['another payer', `'[]'`, `'{"socio_id": "x"}'`],
])('no page sends %s', async (_what, items, bag) => {
  for (const role of everybody)
    await expect(
      db.as(callers[role], query =>
        query(`insert into comandas (local_id, mesa_id, items, datos_cliente)
          values ('${restaurant}', '${table}', ${items}, ${bag})`),
      ),
    ).rejects.toThrow()
})

test.each([
  ['bill is closed', `rpc_cobrar_mesa(id, sesion_actual_id, array[$order], 48, $method, 'k')`],
  ['gift card is sold', 'rpc_vender_tarjeta_regalo(local_id, gen_random_uuid(), 50, $method)'],
])('no %s with the name of a gift card, a phone or a platform', async (_what, call) => {
  for (const method of ['Tarjeta Regalo', 'Tarjeta (QR)', 'Tarjeta (Web)', 'Plataforma']) {
    const asked = call.replace('$order', `'${order}'::uuid`).replace('$method', `'${method}'`)
    await expect(
      db.as(callers.Cajero, query => query(`select ${asked} from mesas where id = '${table}'`)),
    ).rejects.toThrow('no se apunta a mano')
  }
})

test('no waiter earns the club’s points with the tables of others, nor with a tip that nobody gave', async () => {
  const [{ waiter }] = await sql<{ waiter: string }>(
    `insert into clientes (local_id, nombre) values ('${restaurant}', 'Camarera') returning id as waiter`,
  )
  const charge = (tip: number) =>
    db.as(callers.Camarero, query =>
      query(`select rpc_cobrar_mesa(id, sesion_actual_id, array['${order}'::uuid], 48, 'Tarjeta', '${order}',
        p_propina => ${tip}, p_socio_id => '${waiter}') from mesas where id = '${table}'`),
    )
  await expect(charge(90_000)).rejects.toMatchObject({ code: '42501' })
  await charge(0)
  expect(await sql(`select puntos, saldo_cashback from clientes where id = '${waiter}'`)).toEqual([
    { puntos: 0, saldo_cashback: '0' },
  ])
})
