/** The demo restaurant: filled once, and its figures and references hold together. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { totalOf } from '../../domain/orders/prices.ts'
import { dishListOf } from '../../domain/orders/readers.ts'
import { testService } from '../../tests/support/service.ts'
import { fillDemo } from './index.ts'
import { owner, pins, restaurantId } from './restaurant.ts'

let service: Awaited<ReturnType<typeof testService>>
beforeAll(async () => {
  service = await testService()
  // as when several processes start on one empty database
  await Promise.all([fillDemo(service.ground.db), fillDemo(service.ground.db)])
})
afterAll(() => service.close())

const all = <Row = Record<string, unknown>>(sql: string, values: string[] = []) =>
  service.ground.db.withAllRights(query => query<Row>(sql, values))

test('the owner and the staff of the one demo restaurant get in', async () => {
  expect(await all('select id from locales')).toEqual([{ id: restaurantId }])
  const answer = await fetch(`${service.url}/auth/sign-in`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(owner),
  })
  expect(answer.status).toBe(200)
  const roles = await Promise.all(
    Object.values(pins).map(async pin => {
      const [person] = await all<{ rol: string }>('select rol from rpc_verificar_pin($1::text::uuid, $2)', [
        restaurantId,
        pin,
      ])
      return person?.rol
    }),
  )
  expect(roles).toEqual(['Manager', 'Camarero', 'Cocina', 'Cajero', 'Repartidor'])
})

test('orders cost what their lines say, and name dishes that exist', async () => {
  const orders = await all<{ items: OrderLine[]; total: string; fee: string }>(
    `select items, total::text, coalesce(datos_cliente ->> 'coste_envio', '0') as fee from comandas`,
  )
  expect(orders.length).toBeGreaterThan(30)
  for (const { items, total, fee } of orders)
    expect(Number(total)).toBeCloseTo(totalOf(items) + Number(fee), 5)

  const products = await all<{ id: string; imagen_url: string; uses: string[] }>(
    'select id, imagen_url, modificadores_ids || productos_relacionados || estaciones_ids as uses from productos',
  )
  const known = await all<{ id: string }>(
    'select id from productos union all select id from modificadores union all select id from kds_stations',
  )
  const ids = new Set(known.map(row => row.id))
  const ordered = orders.flatMap(order => order.items.flatMap(line => dishListOf(line) ?? [line]))
  const named = [
    ...products.flatMap(product => product.uses),
    ...ordered.flatMap(line => [line.producto_id, line.estacion_id].filter(id => id != null)),
  ]
  expect(named.filter(id => !ids.has(id))).toEqual([])
  const pictures = products.map(product => join('apps/public', product.imagen_url.split('?')[0]))
  expect(pictures.filter(file => !existsSync(file))).toEqual([])
})

test('every table of the evening is charged what its orders cost, and its ticket says the same', async () => {
  const [{ session }] = await all<{ session: string }>(
    'insert into private.sign_ins (local_id) values ($1::text::uuid) returning id as session',
    [restaurantId],
  )
  const undo = new Error('taken back')
  const charging = service.ground.db.as({ role: 'staff', claims: { session } }, async query => {
    const bills = await query<{ owed: string; ticket: string }>(
      `select owed::text, ticket_fiscal_id as ticket from (
         select mesa_id, sesion_id, array_agg(id) as orders, (rpc_cuenta_mesa(mesa_id) ->> 'pendiente')::numeric as owed
         from comandas where mesa_id is not null and not pagado group by mesa_id, sesion_id
       ) bills, rpc_cobrar_mesa(mesa_id, sesion_id, orders, owed, 'Efectivo', mesa_id::text)`,
    )
    const tickets = await query<{ id: string; total: string; items: OrderLine[] }>(
      'select id, total::text, items from tickets_fiscales',
    )
    expect(bills.length).toBeGreaterThan(10)
    for (const { owed, ticket } of bills) {
      const { total, items } = tickets.find(({ id }) => id === ticket) ?? {}
      expect([total, totalOf(items ?? [])]).toEqual([owed, Number(owed)])
    }
    throw undo
  })
  await expect(charging).rejects.toBe(undo)
})

test('tables are busy where orders are unpaid; what was paid has its ticket, numbered and chained', async () => {
  const wrong = await all(
    `select numero_mesa from mesas m where (estado = 'ocupada') <> exists (
       select from comandas o where o.mesa_id = m.id and o.sesion_id = m.sesion_actual_id and not o.pagado)`,
  )
  expect(wrong).toEqual([])

  const payments = await all<Record<string, string>>(
    `select p.numero_ticket as number, p.importe::text as paid, o.total::text as ordered, o.numero_ticket as shown,
       t.total::text as ticket, t.hash_actual = private.fingerprint(t) as genuine,
       t.hash_anterior = coalesce(lag(t.hash_actual) over (order by t.numero_ticket), '') as chained,
       p.creado_el > coalesce(lag(p.creado_el) over (order by t.numero_ticket), '-infinity') as in_order
     from pagos p join comandas o on o.id = p.comanda_id join tickets_fiscales t on t.id = p.ticket_fiscal_id
     order by t.numero_ticket`,
  )
  const series = `001-${payments[0].number.slice(4, 8)}`
  expect(payments.length).toBeGreaterThan(10)
  for (const [place, payment] of payments.entries()) {
    const number = `${series}/${String(place + 1).padStart(4, '0')}`
    expect(payment).toMatchObject({ number, shown: number, genuine: true, chained: true, in_order: true })
    expect([payment.ordered, payment.ticket].map(Number)).toEqual([
      Number(payment.paid),
      Number(payment.paid),
    ])
  }
})
