/** The demo restaurant: filled once, and its figures and references hold together. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { type CostLine, costPerServing, marginOf } from '../../domain/costing.ts'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { totalOf } from '../../domain/orders/prices.ts'
import { dishListOf } from '../../domain/orders/readers.ts'
import { db, service, sql, startService } from '../../tests/support/site.ts'
import { fillDemo, leaveDemo } from './index.ts'
import { owner, pins, restaurantId } from './restaurant.ts'

startService()

// A restaurant added twice by the two fillings would show in the first test, which expects exactly
// one row in locales.
beforeAll(async () => {
  // as when several processes start on one empty database
  await Promise.all([fillDemo(db, { others: false }), fillDemo(db, { others: false })])
})

/** How the owner's sign-in is answered, and as what the PINs let people in. */
async function whoGetsIn() {
  const answer = await fetch(`${service.url}/auth/sign-in`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(owner),
  })
  // Promise.all answers in the order of pins, whichever query ends first, so the roles can be
  // compared by position with everybody. A PIN that finds no row gives undefined instead of an
  // error.
  const roles = await Promise.all(
    Object.values(pins).map(async pin => {
      const [person] = await sql<{ rol: string }>(
        'select rol from rpc_verificar_pin($1::text::uuid, $2)',
        restaurantId,
        pin,
      )
      return person?.rol
    }),
  )
  return [answer.status, ...roles]
}
const everybody = [200, 'Manager', 'Camarero', 'Cocina', 'Cajero', 'Repartidor']

test('the owner and the staff of the one demo restaurant get in, as long as there is a demo', async () => {
  expect(await sql('select id from locales')).toEqual([{ id: restaurantId }])
  expect(await whoGetsIn()).toEqual(everybody)
  await leaveDemo(db)
  expect(await whoGetsIn()).toEqual([400, ...Object.values(pins).map(() => undefined)])
  // Tests of one file run in order by default, so those below read the rows of this second
  // filling. If the test stops before it, they find the demo gone.
  await fillDemo(db)
  expect(await whoGetsIn()).toEqual(everybody)
})

test('orders cost what their lines say, and name dishes that exist', async () => {
  // Totals come as text and are turned into numbers below. An order without coste_envio counts a
  // fee of 0; lines worth 20 and a fee of 3.5 must give 23.5.
  const orders = await sql<{ items: OrderLine[]; total: string; fee: string }>(
    `select items, total::text, coalesce(datos_cliente ->> 'coste_envio', '0') as fee from comandas`,
  )
  // With no orders the loop below would check nothing and pass.
  expect(orders.length).toBeGreaterThan(30)
  for (const { items, total, fee } of orders)
    expect(Number(total)).toBeCloseTo(totalOf(items) + Number(fee), 5)

  const products = await sql<{ id: string; imagen_url: string; uses: string[] }>(
    'select id, imagen_url, modificadores_ids || productos_relacionados || estaciones_ids as uses from productos',
  )
  const known = await sql<{ id: string }>(
    'select id from productos union all select id from modificadores union all select id from kds_stations',
  )
  const ids = new Set(known.map(row => row.id))
  // A line that holds a list of dishes is replaced by that list, so that the dishes inside are
  // checked; where dishListOf gives nothing, the line stands for itself.
  const ordered = orders.flatMap(order => order.items.flatMap(line => dishListOf(line) ?? [line]))
  const named = [
    ...products.flatMap(product => product.uses),
    ...ordered.flatMap(line => [line.producto_id, line.estacion_id].filter(id => id != null)),
  ]
  expect(named.filter(id => !ids.has(id))).toEqual([])
  // What follows the question mark is cut off, as it is no part of the file name. The path is
  // relative, so the tests have to start from the folder that holds apps.
  const pictures = products.map(product => join('apps/public', product.imagen_url.split('?')[0]))
  expect(pictures.filter(file => !existsSync(file))).toEqual([])
})

test('every dish and drink costs what a restaurant can live on', async () => {
  // A base price of 0 becomes null and gives way to the price per kilo. The left joins keep a
  // recipe line that has only an ingredient or only a component recipe.
  const dishes = await sql<{ nombre: string; price: number; receta_raciones: number; lines: CostLine[] }>(
    `select nombre, coalesce(nullif(precio_base, 0), precio_por_kg)::float as price, receta_raciones, array(
       select jsonb_build_object('cantidad_necesaria', cantidad_necesaria, 'ingrediente', to_jsonb(i), 'receta', to_jsonb(r))
       from escandallos left join ingredientes i on i.id = ingrediente_id left join recetas_componente r on r.id = receta_id
       where producto_id = productos.id) as lines
     from productos`,
  )
  // A missing margin counts as 0 and so falls below the limit of 20: the dish is then listed by
  // name rather than passed over.
  const margins = dishes.map(({ nombre, price, lines, ...dish }) => ({
    nombre,
    margin: marginOf(price, costPerServing({ ...dish, precio_base: price }, lines)) ?? 0,
  }))
  expect(margins.filter(({ margin }) => margin < 20 || margin > 90)).toEqual([])
  const usual = margins.filter(({ margin }) => margin >= 60 && margin <= 78)
  expect(usual.length).toBeGreaterThan(margins.length / 2)
})

test('every table of the evening is charged what its orders cost, and its ticket says the same', async () => {
  const [{ session }] = await sql<{ session: string }>(
    'insert into private.sign_ins (local_id) values ($1::text::uuid) returning id as session',
    restaurantId,
  )
  // Thrown once the checks are through, so charging ends in an error instead of a result. The last
  // line compares by identity, so a failed check inside, which throws another error, still fails
  // the test.
  const undo = new Error('taken back')
  const charging = db.as({ role: 'staff', claims: { session } }, async query => {
    // Unpaid orders are gathered by table and session. rpc_cobrar_mesa then runs for each of these
    // bills with exactly the amount that rpc_cuenta_mesa calls pending.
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

test('tables are busy where orders are unpaid', async () => {
  // Two booleans are unequal when just one is true. So a busy table without unpaid orders in its
  // current session is listed, and so is a table that has them but is not busy.
  const wrong = await sql(
    `select numero_mesa from mesas m where (estado = 'ocupada') <> exists (
       select from comandas o where o.mesa_id = m.id and o.sesion_id = m.sesion_actual_id and not o.pagado)`,
  )
  expect(wrong).toEqual([])
})

test('the books of the last weeks and of today agree: orders, payments, tickets and closings', async () => {
  // Numbers run 1, 2, 3 within a year, and each hash ties to the one before by time of issue. The
  // day is Madrid's: a ticket issued at 23:30 UTC on 31 December belongs to 00:30 on 1 January,
  // and so to the next year's series.
  const tickets = await sql(
    `select private.ticket_number(codigo_serie, ejercicio, numero_ticket) as number,
       numero_ticket = row_number() over years and hash_actual = private.fingerprint(t)
         and hash_anterior = coalesce(lag(hash_actual) over years, '') and fecha_emision > coalesce(lag(fecha_emision) over years, '-infinity')
         and fecha = (fecha_emision at time zone 'Europe/Madrid')::date and ejercicio = extract(year from fecha) as holds
     from tickets_fiscales t window years as (partition by ejercicio order by fecha_emision)`,
  )
  expect(tickets.length).toBeGreaterThan(300)
  expect(tickets.filter(ticket => !ticket.holds)).toEqual([])

  // A payment holds in one of two ways: voided, with a rectifying ticket of the opposite total at
  // the same moment (42 and -42), or tied to a paid order with the same total, number and payment
  // id. A missing ticket makes holds null, which the strict comparison below also catches.
  const payments = await sql(
    `select p.numero_ticket, p.importe = t.total and private.total_of(p.items, 2) = p.importe
       and private.ticket_number(codigo_serie, ejercicio, t.numero_ticket) = p.numero_ticket
       and (p.estado = 'anulado' and exists (select from tickets_fiscales where rectifica_id = t.id and total = -t.total
           and fecha_emision = p.anulado_el)
         or o.pagado and o.total = p.importe and o.numero_ticket = p.numero_ticket and o.datos_cliente ->> 'pago_id' = p.id::text
       ) as holds
     from pagos p left join tickets_fiscales t on t.id = p.ticket_fiscal_id left join comandas o on o.id = p.comanda_id`,
  )
  expect(payments.filter(payment => payment.holds !== true)).toEqual([])
  expect(
    await sql('select id from comandas where pagado and id not in (select comanda_id from pagos)'),
  ).toEqual([])

  // what the next till has counted as well comes off
  const closings = await sql(
    `with tills as (
       select a.*, private.takings(a) as since, lead(a.abierto_el) over dates as next_day,
         lead(private.takings(a)) over dates as later
       from apertura_caja a window dates as (order by abierto_el)
     ), counted as (
       select id, key, (since ->> key)::numeric - (later ->> key)::numeric as amount
       from tills, unnest(array['total_ventas', 'total_mesa', 'total_takeaway', 'total_domicilio', 'base_imponible_total',
         'cuota_iva_total']) key
     )
     select c.fecha::text, c.cerrado_el < next_day and c.efectivo_contado - c.total_efectivo = c.diferencia
       and total_ventas = (select sum(total) from tickets_fiscales where fecha_emision between abierto_el and c.cerrado_el)
       and (since ->> 'efectivo_teorico')::numeric = c.total_efectivo
       and total_ventas = (select sum((share ->> 'importe')::numeric) from jsonb_array_elements(por_metodo) share)
       and not exists (select from counted where counted.id = a.id and amount <> (to_jsonb(c) ->> key)::numeric) as holds
     from cierre_caja c left join tills a on a.id = c.apertura_id`,
  )
  // A closing reports its till's takings less those of the next: 1000 since its opening and 400
  // since the next one leave 600. Without a later opening next_day is null and holds cannot be
  // true, so the last closing needs a till opened after it.
  expect(closings).toHaveLength(35)
  expect(closings.filter(closing => closing.holds !== true)).toEqual([])
})
