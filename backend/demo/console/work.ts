/** The last weeks' work of the other restaurants. It is stored as it ended: nobody follows it. */
import { totalOf } from '../../../domain/orders/prices.ts'
import type { Query } from '../../server/database/index.ts'

/** How busy a restaurant is. */
export interface Pace {
  /** Orders on a usual day. */
  orders: number
  /** Days since it worked last; null when it never has. */
  idle: number | null
  /** How much of the usual was left in the last seven days. */
  lately?: number
  /** Its till was opened once, and never closed. */
  leavesTillOpen?: boolean
}

/**
 * The price is for one unit; the quantity stands apart.
 */
type Line = [nombre: string, cantidad: number, precio: number]

/**
 * The total comes from the domain's own totalOf, so it follows the same rules as elsewhere in the
 * program. Items and total are then copied as they are into both the order and its payment.
 */
const meal = (...lines: Line[]) => {
  const items = lines.map(([nombre, cantidad, precio_unitario], place) => ({
    id: String(place + 1),
    nombre,
    cantidad,
    precio_unitario,
    estado_item: 'servido' as const,
  }))
  return { items, total: totalOf(items) }
}

/**
 * The guests query picks one by `(n * 3 + day) % 5`, so the 5 there has to follow the length of
 * this list; a sixth meal would never be served. The first guest of today gets index 3, the second
 * index 1.
 */
const meals = [
  meal(['Menú del día', 2, 13.5], ['Café solo', 2, 1.4]),
  meal(['Caña', 3, 1.8], ['Patatas bravas', 1, 6.5], ['Croquetas caseras', 1, 8.9]),
  meal(['Agua mineral', 1, 2], ['Ensalada mixta', 1, 8.5], ['Entrecot', 2, 19.5], ['Tarta de queso', 1, 5.5]),
  meal(['Vino de la casa', 1, 12], ['Pulpo a feira', 1, 17], ['Arroz del día', 2, 14]),
  meal(['Café con leche', 2, 1.6], ['Tostada con tomate', 2, 2.4]),
]

/**
 * The name under which card payments are stored and under which the closing lists them. Both
 * queries receive it from here, so the two agree.
 */
const card = 'Tarjeta (Datáfono Banco)'

/**
 * Needs an open transaction: the temporary table is dropped on commit, and without one it would be
 * gone before the next query. The guests are worked out once, and every later query reads them
 * from that table, so order, payment and till share ids, times and amounts.
 */
export async function addWork(query: Query, houses: (Pace & { id: string })[]) {
  const tables = ['apertura_caja', 'comandas', 'pagos', 'cierre_caja']
  // Rows arrive already finished, so the tables' own triggers are kept from reacting to them;
  // addConsole counts the days afterwards for that reason. `trigger user` leaves the internal
  // triggers of foreign keys on, so the order of the inserts still matters.
  for (const table of tables) await query(`alter table public.${table} disable trigger user`)
  // Days run from `idle` back to 30: 21 gives ten days, null gives none. `lately` applies to days
  // 0 to 6 and rounds up, so 4 orders at 0.7 make 3. Odd guests come from 14:00 and even ones from
  // 21:00, Madrid time; the first of today at 14:17. Every third pays in cash. Guests of the last
  // two hours are left out, which keeps payment and closing in the past.
  await query(guests, [JSON.stringify(houses), JSON.stringify(meals), card])
  await query(tills)
  await query(orders)
  await query(payments)
  await query(closings, [card])
  // Receipts are numbered from 1 for each restaurant and year, so the count of guests in that year
  // is also the last number given.
  await query(receipts)
  // Not reached if a query above fails; the rollback of the transaction then brings the triggers
  // back.
  for (const table of tables) await query(`alter table public.${table} enable trigger user`)
}

/** Guests of lunch and dinner. The till of today is closed by now. */
const guests = `
  create temporary table demo_guests on commit drop as
  select house.id as local_id, at, items, total, gen_random_uuid() as order_id, gen_random_uuid() as payment_id,
    case n % 3 when 0 then 'Efectivo' else $3 end as method,
    private.ticket_number('RECIBO', year, row_number() over (partition by house.id, year order by at)::integer) as receipt,
    "leavesTillOpen" is true as is_open,
    md5(house.id::text || case when "leavesTillOpen" then '' else day::text end)::uuid as till
  from jsonb_to_recordset($1::text::jsonb)
      as house (id uuid, orders integer, idle integer, lately numeric, "leavesTillOpen" boolean),
    generate_series(idle, 30) day,
    generate_series(1, ceil(orders * case when day < 7 then coalesce(lately, 1) else 1 end)::integer) n,
    lateral (select (date_trunc('day', now() at time zone 'Europe/Madrid') + make_interval(days => -day,
      hours => case when n % 2 = 0 then 21 else 14 end, mins => (n * 17 + day * 7) % 60)) at time zone 'Europe/Madrid' as at) clock,
    lateral (select extract(year from at)::integer as year) calendar,
    jsonb_to_record($2::text::jsonb -> (n * 3 + day) % 5) as meal (items jsonb, total numeric)
  where at < now() - interval '2 hours'`

/**
 * The till's id is a hash of restaurant and day, which makes one till a day. Where the till is
 * left open the day is left out of the hash, so all guests fall into a single one that has no
 * closing time. Others close 90 minutes after their last guest, within the two hours that the
 * guests query keeps free.
 */
const tills = `
  insert into public.apertura_caja (id, local_id, activa, es_principal, cajero_nombre, fondo_caja, abierto_el, cerrado_el)
  select till, local_id, is_open, true, 'Caja', 150, min(at) - interval '1 hour',
    case when not is_open then max(at) + interval '90 minutes' end
  from demo_guests group by till, local_id, is_open`

/**
 * Each order is paid 50 minutes after it was placed, and datos_cliente already holds the id of the
 * payment that the next query inserts.
 */
const orders = `
  insert into public.comandas (id, local_id, estado, pagado, total, items, datos_cliente, creado_el, pagado_el, metodo_pago,
    numero_ticket, kds_archivada, impresa)
  select order_id, local_id, 'pagada', true, total, items, jsonb_build_object('comensales', 2, 'pago_id', payment_id), at,
    at + interval '50 minutes', method, receipt, true, true
  from demo_guests`

/**
 * Repeats the order's time of payment, method, total and receipt number, and ties them to the
 * till. The ids were drawn in the guests query, so nothing has to be looked up.
 */
const payments = `
  insert into public.pagos (id, local_id, tipo_pago, metodo_pago, importe, items, comanda_id, apertura_id, numero_ticket,
    creado_el)
  select payment_id, local_id, 'completo', method, total, items, order_id, till, receipt, at + interval '50 minutes'
  from demo_guests`

/**
 * Only tills that are closed, read back from apertura_caja for their float and hour. Cash counted
 * is the float plus the cash taken, so the difference is 0: with 60 in cash, 150 + 60 = 210. A sum
 * over no rows is null, hence the coalesce for a day without cash or without cards.
 */
const closings = `
  insert into public.cierre_caja (local_id, apertura_id, cajero_nombre, terminal_id, fecha, cerrado_el, total_ventas,
    total_efectivo, total_tarjeta, total_bizum, total_mesa, total_takeaway, total_domicilio, fondo_apertura, efectivo_contado,
    diferencia, total_retiradas, retiradas, num_comandas, por_metodo)
  select a.local_id, a.id, cajero_nombre, terminal_id, (cerrado_el at time zone 'Europe/Madrid')::date, cerrado_el,
    cash + card, fondo_caja + cash, card, 0, cash + card, 0, 0, fondo_caja, fondo_caja + cash, 0, 0, '[]', bills,
    jsonb_build_array(jsonb_build_object('nombre', 'Efectivo', 'importe', cash),
      jsonb_build_object('nombre', $1::text, 'importe', card))
  from (
    select till, count(*) as bills, coalesce(sum(total) filter (where method = 'Efectivo'), 0) as cash,
      coalesce(sum(total) filter (where method <> 'Efectivo'), 0) as card
    from demo_guests group by till
  ) taken join public.apertura_caja a on a.id = till and not activa`

/** The next payment goes on counting from here. */
const receipts = `
  insert into private.receipt_numbers (local_id, year, last)
  select local_id, extract(year from at), count(*) from demo_guests group by 1, 2`
