/** The other restaurants of the service, some thriving and some drifting away. Nobody signs in there, and nothing is sold. */
import type { Query } from '../../server/database/index.ts'
import { monthsAgo } from '../clock.ts'
import { fiscalSettings } from '../restaurant.ts'
import { add, idOf } from '../rows.ts'

interface Customer {
  nombre: string
  ciudad: string
  /** Whose it is, before "@<restaurant>.test". */
  owner: string
  /** Months since it signed up. */
  since: number
  /** Orders on a usual day. */
  orders: number
  /** Days since it worked last; null when it never has. */
  idle: number | null
  /** How much of that was left in the last seven days. */
  lately?: number
  /** Its till is opened once and never closed. */
  leavesTillOpen?: boolean
}

export const customers: Customer[] = [
  { nombre: 'Mesón del Olivar', ciudad: 'Jaén', owner: 'paco', since: 14, orders: 6, idle: 0 },
  { nombre: 'La Tasca de Amparo', ciudad: 'Valencia', owner: 'amparo', since: 11, orders: 5, idle: 0 },
  { nombre: 'Asador Tierra y Brasa', ciudad: 'Burgos', owner: 'gonzalo', since: 9, orders: 5, idle: 0 },
  { nombre: 'Café Bar Estación', ciudad: 'Zaragoza', owner: 'pilar', since: 8, orders: 6, idle: 0 },
  { nombre: 'Pizzería Da Nino', ciudad: 'Alicante', owner: 'nino', since: 7, orders: 4, idle: 0 },
  { nombre: 'Sidrería El Llagar', ciudad: 'Gijón', owner: 'covadonga', since: 6, orders: 4, idle: 0 },
  { nombre: 'Taberna Los Faroles', ciudad: 'Córdoba', owner: 'rafael', since: 5, orders: 5, idle: 1 },
  { nombre: 'Arrocería Mar de Fondo', ciudad: 'Castellón', owner: 'vicent', since: 4, orders: 4, idle: 0 },
  {
    nombre: 'Restaurante Marisquería Hermanos Fernández de la Torre e Hijos',
    ciudad: 'Santiago de Compostela',
    owner: 'administracion',
    since: 4,
    orders: 4,
    idle: 0,
  },
  { nombre: 'Gastrobar Nube', ciudad: 'Madrid', owner: 'irene', since: 3, orders: 4, idle: 0, lately: 0.7 },
  {
    nombre: 'Bar La Esquina',
    ciudad: 'Sevilla',
    owner: 'manolo',
    since: 10,
    orders: 5,
    idle: 0,
    lately: 0.2,
    leavesTillOpen: true,
  },
  {
    nombre: 'Hamburguesería Doble B',
    ciudad: 'Málaga',
    owner: 'bruno',
    since: 5,
    orders: 5,
    idle: 3,
    lately: 0.5,
    leavesTillOpen: true,
  },
  { nombre: 'Casa Remedios', ciudad: 'Granada', owner: 'remedios', since: 8, orders: 3, idle: 5 },
  { nombre: 'El Rincón Vegano', ciudad: 'Bilbao', owner: 'ane', since: 2, orders: 3, idle: 5, lately: 0.6 },
  { nombre: 'Cervecería Lúpulo', ciudad: 'Valladolid', owner: 'sergio', since: 6, orders: 4, idle: 7 },
  { nombre: 'Sushi Nami', ciudad: 'Barcelona', owner: 'laia', since: 7, orders: 4, idle: 8 },
  { nombre: 'Venta El Cruce', ciudad: 'Ciudad Real', owner: 'julian', since: 12, orders: 3, idle: 12 },
  { nombre: 'Chiringuito La Ola', ciudad: 'Cádiz', owner: 'rosario', since: 9, orders: 4, idle: 21 },
  { nombre: 'Brasería Don Simón', ciudad: 'Murcia', owner: 'simon', since: 3, orders: 0, idle: null },
  { nombre: 'Obrador Miga', ciudad: 'Pamplona', owner: 'leire', since: 0, orders: 0, idle: null },
]

export const customerId = (nombre: string) => idOf('restaurant', nombre)

/** "La Tasca de Amparo" → "la-tasca-de-amparo.test" */
const domainOf = (nombre: string) =>
  `${nombre
    .normalize('NFD')
    .replace(/[^\w ]/g, '')
    .toLowerCase()
    .replaceAll(' ', '-')
    .slice(0, 40)}.test`

const meals = [
  [
    ['Menú del día', 2, 13.5],
    ['Café solo', 2, 1.4],
  ],
  [
    ['Caña', 3, 1.8],
    ['Patatas bravas', 1, 6.5],
    ['Croquetas caseras', 1, 8.9],
  ],
  [
    ['Agua mineral', 1, 2],
    ['Ensalada mixta', 1, 8.5],
    ['Entrecot', 2, 19.5],
    ['Tarta de queso', 1, 5.5],
  ],
  [
    ['Vino de la casa', 1, 12],
    ['Pulpo a feira', 1, 17],
    ['Arroz del día', 2, 14],
  ],
  [
    ['Café con leche', 2, 1.6],
    ['Tostada con tomate', 2, 2.4],
  ],
] satisfies [nombre: string, cantidad: number, precio: number][][]

export async function addCustomers(query: Query) {
  await query(
    `insert into private.accounts (email, confirmed_at) select jsonb_array_elements_text($1::text::jsonb), now()`,
    [JSON.stringify(customers.map(emailOf))],
  )
  await add(
    query,
    'locales',
    customers.map((customer, place) => ({
      id: customerId(customer.nombre),
      nombre: customer.nombre,
      ciudad: customer.ciudad,
      pais: 'España',
      owner_email: emailOf(customer),
      telefono: `600 000 ${301 + place}`,
      es_demo: true,
      creado_el: monthsAgo(customer.since),
      config_fiscal: fiscalSettings,
    })),
  )
  await addWork(query)
}

export const emailOf = ({ owner, nombre }: Customer) => `${owner}@${domainOf(nombre)}`

/** What the last weeks have left behind. It is stored as it ended: nobody follows it. */
async function addWork(query: Query) {
  const tables = ['comandas', 'pagos', 'apertura_caja', 'cierre_caja']
  for (const table of tables) await query(`alter table public.${table} disable trigger user`)
  await query(
    `create temporary table demo_work on commit drop as
     with menu as (
       select place, items, (select sum((line ->> 'cantidad')::numeric * (line ->> 'precio_unitario')::numeric)
         from jsonb_array_elements(items) line) as total
       from jsonb_array_elements($2::text::jsonb) with ordinality all_meals (items, place)
     ), today as (select date_trunc('day', now() at time zone 'Europe/Madrid') as midnight)
     select id, at, items, total, gen_random_uuid() as order_id, gen_random_uuid() as payment_id, leaves_open,
       case n % 3 when 0 then 'Efectivo' else 'Tarjeta (Datáfono Banco)' end as method,
       'RECIBO-' || to_char(at, 'YYYY') || '/' || lpad((row_number() over (partition by id, to_char(at, 'YYYY') order by at))::text, 4, '0') as number,
       md5(id::text || case when leaves_open then '' else day::text end)::uuid as till_id
     from jsonb_to_recordset($1::text::jsonb)
         as house (id uuid, orders numeric, idle integer, lately numeric, leaves_open boolean),
       today, generate_series(idle, 30) day,
       generate_series(1, ceil(orders * case when day < 7 then lately else 1 end)::integer) n,
       -- lunch and dinner
       lateral (select (midnight - make_interval(days => day) + make_interval(hours => case when n % 2 = 0 then 21 else 14 end,
         mins => (n * 17 + day * 7) % 60)) at time zone 'Europe/Madrid' as at) clock,
       menu
     -- the till of today is closed by now
     where place = 1 + (n * 3 + day) % 5 and at < now() - interval '2 hours'`,
    [
      JSON.stringify(
        customers
          .filter(({ idle }) => idle !== null)
          .map(({ nombre, orders, idle, lately = 1, leavesTillOpen: leaves_open = false }) => ({
            id: customerId(nombre),
            orders,
            idle,
            lately,
            leaves_open,
          })),
      ),
      JSON.stringify(
        meals.map(meal =>
          meal.map(([nombre, cantidad, precio_unitario], place) => ({
            id: String(place + 1),
            nombre,
            cantidad,
            precio_unitario,
            estado_item: 'servido',
          })),
        ),
      ),
    ],
  )
  await query(
    `insert into public.apertura_caja (id, local_id, activa, es_principal, cajero_nombre, fondo_caja, abierto_el, cerrado_el)
     select till_id, id, leaves_open, true, 'Caja', 150, min(at) - interval '1 hour',
       case when not leaves_open then max(at) + interval '90 minutes' end
     from demo_work group by id, till_id, leaves_open`,
  )
  await query(
    `insert into public.comandas (id, local_id, estado, pagado, total, items, datos_cliente, creado_el, pagado_el, metodo_pago,
       numero_ticket, kds_archivada, impresa)
     select order_id, id, 'pagada', true, total, items, jsonb_build_object('comensales', 2, 'pago_id', payment_id), at,
       at + interval '50 minutes', method, number, true, true
     from demo_work`,
  )
  await query(
    `insert into public.pagos (id, local_id, tipo_pago, metodo_pago, importe, items, comanda_id, apertura_id, numero_ticket, creado_el)
     select payment_id, id, 'completo', method, total, items, order_id, till_id, number, at + interval '50 minutes' from demo_work`,
  )
  await query(
    `insert into public.cierre_caja (local_id, apertura_id, cajero_nombre, terminal_id, fecha, cerrado_el, total_ventas,
       total_efectivo, total_tarjeta, total_bizum, total_mesa, total_takeaway, total_domicilio, fondo_apertura, efectivo_contado,
       diferencia, total_retiradas, retiradas, num_comandas, por_metodo)
     select local_id, till_id, cajero_nombre, terminal_id, (cerrado_el at time zone 'Europe/Madrid')::date, cerrado_el,
       cash + card, fondo_caja + cash, card, 0, cash + card, 0, 0, fondo_caja, fondo_caja + cash, 0, 0, '[]', orders,
       jsonb_build_array(jsonb_build_object('nombre', 'Efectivo', 'importe', cash),
         jsonb_build_object('nombre', 'Tarjeta (Datáfono Banco)', 'importe', card))
     from (
       select till_id, count(*) as orders, coalesce(sum(total) filter (where method = 'Efectivo'), 0) as cash,
         coalesce(sum(total) filter (where method <> 'Efectivo'), 0) as card
       from demo_work group by till_id
     ) taken join public.apertura_caja a on a.id = till_id and not activa`,
  )
  await query(
    `insert into private.receipt_numbers
     select id, to_char(at, 'YYYY')::integer, count(*) from demo_work group by 1, 2`,
  )
  for (const table of tables) await query(`alter table public.${table} enable trigger user`)
}
