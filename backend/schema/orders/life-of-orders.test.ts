/** What each role may do to an order from its page, and by hand. What is not named is refused. */
import { randomUUID } from 'node:crypto'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import type { Step } from '../../../domain/orders/steps.ts'
import type { Rows } from '../../../domain/rows.ts'
import { aRestaurant, nobody, staff } from '../../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../../tests/support/site.ts'
import { take } from '../../../tests/support/steps.ts'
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
const lines: OrderLine[] = [
  { nombre: 'Paella', cantidad: 2, precio_unitario: 15, notas: '' },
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
async function whoMay(step: Step) {
  const may: string[] = []
  for (const role of everybody) {
    const [before] = await sql<Rows['comandas']>(`select * from comandas where id = '${order}'`)
    const { hecho } = await take(service, callers[role], [order], step).catch(() => ({ hecho: false }))
    if (hecho) may.push(role)
    const { estado, urgente, datos_cliente, items } = before
    await sql(
      `update comandas o set (estado, urgente, datos_cliente, items) = (select estado, urgente, datos_cliente, items
         from jsonb_populate_record(o, $1::text::jsonb)) where id = '${order}'`,
      JSON.stringify({ estado, urgente, datos_cliente, items }),
    )
  }
  return may
}

const seen = (place: number) => ({ comanda_id: order, position: place, line: lines[place] })

const floor = ['Camarero', 'Cajero']
const everybody = ['Cocina', ...floor]
test.each<[what: string, step: () => Step, roles: string[], oncePaid: string[]]>([
  [
    'a dish goes on',
    () => ({ que: 'mover', platos: [{ ...seen(0), de: 'en_cocina', a: 'en_pase' }] }),
    everybody,
    everybody,
  ],
  ['"Sale Ya"', () => ({ que: 'urgente', urgente: true, plato: seen(0) }), floor, floor],
  ['the order is urgent', () => ({ que: 'urgente', urgente: true }), floor, floor],
  ['the number of diners', () => ({ que: 'comensales', comensales: 3 }), floor, floor],
  ['a dish is deleted', () => ({ que: 'quitar', platos: [seen(0)], menus_enteros: false }), floor, []],
  ['one is on the house', () => ({ que: 'invitar', plato: seen(0) }), ['Cajero'], []],
])('%s', async (_what, step, roles, oncePaid) => {
  expect(await whoMay(step())).toEqual(roles)
  await sql(`update comandas set estado = 'pagada', pagado = true where id = '${order}'`)
  expect(await whoMay(step())).toEqual(oncePaid)
})

test('one press counts once, however often it is sent, and tells nobody what the customer has left', async () => {
  const step: Step = { que: 'quitar', platos: [seen(0)], menus_enteros: false }
  const press = randomUUID()
  const answers = await Promise.all(
    [1, 2, 3].map(() => take(service, callers.Camarero, [order], step, press)),
  )
  for (const { hecho, comandas } of answers) {
    expect([hecho, comandas[0].items[0].cantidad]).toEqual([true, 1])
    expect(JSON.stringify(comandas)).not.toContain('600')
  }
})

test('nobody writes an order by hand, nor takes a step in another house or with keys that there are not', async () => {
  for (const caller of Object.values(callers))
    await expect(
      db.as(caller, query => query(`update comandas set estado = 'cancelada' where id = '${order}'`)),
    ).rejects.toMatchObject({ code: '42501' })
  const other = await staff(db, await aRestaurant(db), 'Manager')
  const step: Step = { que: 'urgente', urgente: true }
  await expect(take(service, other, [order], step)).rejects.toMatchObject({ code: '42501' })
  await expect(take(service, nobody, [order], step)).rejects.toMatchObject({ code: '42501' })
  for (const paso of [
    { ...step, total: 0 },
    { que: 'cobrar' },
    { que: 'quitar', platos: [{ ...seen(0), line: { pagado_el: '' } }] },
  ])
    await expect(take(service, callers.Cajero, [order], paso as Step)).rejects.toMatchObject({
      code: 'not_understood',
    })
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
