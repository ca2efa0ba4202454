/** The evening under way: who sits where, what they have ordered and how far the kitchen is. */
import type { CustomerBag } from '../../domain/orders/order-line.ts'
import { isAllServed } from '../../domain/orders/states.ts'
import type { Query } from '../server/database/index.ts'
import type { Clock } from './clock.ts'
import { memberId } from './customers.ts'
import { channelOf, zoneId } from './deliveries.ts'
import { tableId } from './floor.ts'
import { some } from './orders.ts'
import { restaurantId } from './restaurant.ts'
import { add, idOf } from './rows.ts'
import { type Order, seatings, standing } from './seatings.ts'

/**
 * An order with no table, so it carries its own customer. What `orderRow` reads comes from
 * `Order`; `tipo` and `cliente` are added to the row by `addEvening`.
 */
interface Outside extends Order {
  tipo: 'Para Llevar' | 'Domicilio'
  cliente: CustomerBag
}

/**
 * `hace` counts the minutes since the order was sent. `estado` is written out where the lines
 * cannot yield it: `orderRow` derives only 'listo' or 'en_cocina', so 'en_reparto' has to stand
 * here.
 */
const outside: Outside[] = [
  {
    tipo: 'Para Llevar',
    hace: 6,
    items: [
      some(2, 'Hamburguesa', 'en_cocina', { opciones: ['Al punto', 'Beicon'] }),
      some(1, 'Patatas bravas', 'en_cocina'),
    ],
    cliente: { nombre: 'Marta Gil', telefono: '600 000 311' },
  },
  {
    tipo: 'Para Llevar',
    hace: 24,
    estado: 'listo',
    items: [some(1, 'Tortilla de patatas', 'servido', { opciones: ['Cuajada'] }), some(1, 'Ensaladilla')],
    cliente: { nombre: 'Óscar Luna', telefono: '600 000 312' },
  },
  {
    tipo: 'Domicilio',
    hace: 12,
    items: [
      some(2, 'Arroz negro', 'en_cocina'),
      some(1, 'Calamares a la andaluza', 'en_cocina', { opciones: ['Alioli'] }),
      some(2, 'Flan casero', 'en_pase'),
    ],
    cliente: {
      ...channelOf('Teléfono'),
      nombre: 'Familia Reyes',
      telefono: '600 000 313',
      direccion: 'Calle Ancha 41, 2.º B',
      direccion_lat: 36.7785,
      direccion_lng: -6.3532,
      direccion_km: 0.4,
      zona_reparto: zoneId('Centro'),
      coste_envio: 2,
      notas_reparto: 'El timbre no funciona: llamar al móvil',
      metodo_pago_cliente: 'Efectivo',
      cambio_de: 100,
    },
  },
  {
    tipo: 'Domicilio',
    hace: 38,
    estado: 'en_reparto',
    items: [
      some(2, 'Pollo de corral a la brasa', 'servido', { opciones: ['Patatas fritas'] }),
      some(1, 'Croquetas de jamón'),
    ],
    cliente: {
      ...channelOf('Plataforma'),
      nombre: 'Sara Costa',
      telefono: '600 000 314',
      codigo_pedido: 'R-7741',
      direccion: 'Avenida de la Playa 8, bajo',
      direccion_lat: 36.7843,
      direccion_lng: -6.3628,
      direccion_km: 1.3,
      zona_reparto: zoneId('Playa'),
      coste_envio: 3.5,
      repartidor_nombre: 'Iván Soto',
      repartidor_id: idOf('employee', 'Iván Soto'),
      estado_reparto: 'en_camino',
    },
  },
]

/**
 * Stands both as who created the order and as who serves it, for the orders at tables only; those
 * going out name others.
 */
const waiter = 'Lucía Romero'

/**
 * The columns that orders at tables and orders going out have in common. The callers spread the
 * result and add the type, the table and the customer themselves.
 */
function orderRow(order: Order, clock: Clock) {
  const sentAt = clock.ago(order.hace)
  // Each line is copied with the order's own time, which leaves the lines in the shared constants
  // as they were.
  const items = order.items.map(line => ({ ...line, creado_el: sentAt }))
  // Without `marchado` both parts are undefined and both columns become null. The minutes are
  // compared with undefined and not tested for truth, so a course sent 0 minutes ago still gets
  // its time.
  const [course, minutes] = order.marchado ?? []
  // A state written in the order wins over the one read from its lines. The order counts as
  // printed at the moment it was sent.
  return {
    local_id: restaurantId,
    items,
    estado: order.estado ?? (isAllServed(items) ? 'listo' : 'en_cocina'),
    urgente: order.urgente ?? false,
    notas_pedido: order.notas ?? null,
    creado_el: sentAt,
    ultimo_pase_marchado: course ?? null,
    ultimo_pase_marchado_el: minutes === undefined ? null : clock.ago(minutes),
    impresa: true,
    impresa_el: sentAt,
  }
}

/**
 * Tables, members, zones and employees are referred to by ids derived from their names, so
 * `fillDemo` adds the floor, the deliveries and the customers first. The steps here build on each
 * other too: orders, then their amounts, then payment by platforms, then the tables and their
 * sessions.
 */
export async function addEvening(query: Query, clock: Clock) {
  // the bar has a table for whoever stands there
  const [{ id: bar }] = await query<{ id: string }>(
    'select id from public.rpc_crear_mesa_virtual($1::text::uuid)',
    [restaurantId],
  )
  // A seating without `mesa` belongs to the bar. The id found here serves twice, for the orders
  // and for the update of the tables, so both reach the same table.
  const all = [...seatings, standing].map(seating => ({
    ...seating,
    id: seating.mesa ? tableId(seating.mesa) : bar,
  }))
  // One row per order, not per table: a seating with two `pedidos` gives two rows with the same
  // `mesa_id`, guests and member.
  const atTables = all.flatMap(({ id, pax, socio, pedidos }) =>
    pedidos.map(order => ({
      ...orderRow(order, clock),
      tipo: 'Mesa',
      mesa_id: id,
      cliente_id: socio ? memberId(socio) : null,
      nombre_cliente: null,
      datos_cliente: { comensales: pax, creado_por: waiter, camarero: waiter },
    })),
  )
  // The customer's bag is spread last, so a key it brings replaces the default above it.
  // `metodo_pago_cliente` is a key of its own and leaves `metodo_pago` at 'Efectivo'. The name
  // goes both into its column and into the bag.
  const goingOut = outside.map(order => {
    return {
      ...orderRow(order, clock),
      tipo: order.tipo,
      mesa_id: null,
      cliente_id: null,
      nombre_cliente: order.cliente.nombre,
      datos_cliente: {
        creado_por: 'Caja',
        camarero: 'Carmen Vidal',
        metodo_pago: 'Efectivo',
        ...order.cliente,
      },
    }
  })
  // an order opens its table
  await add(query, 'comandas', [...atTables, ...goingOut])
  // Works on whatever the table holds, not just on the rows added above. The filter on `pagado`
  // keeps it off orders that are already paid, such as those of earlier sales.
  await query(
    `update public.comandas o set datos_cliente = private.with_amounts(o, null) where tipo <> 'Mesa' and not pagado`,
  )
  // Comes after the amounts, because it is handed the whole row and should find them in
  // `datos_cliente`.
  await query(
    `select private.pay_by_platform(o) from public.comandas o where not pagado and private.is_of_platform(o)`,
  )
  // One entry per seating. A discount of 0 still counts as applied, with the value 0, since only
  // undefined means none.
  const guests = all.map(({ id, pax, llama, descuento, socio }) => ({
    id,
    pax,
    llamada_camarero: llama ?? false,
    cliente_id: socio ? memberId(socio) : null,
    descuento_aplicado: descuento !== undefined,
    valor_descuento_actual: descuento ?? null,
  }))
  // `jsonb_populate_recordset` matches keys to columns of `mesas` by name and leaves the others
  // null, so only the columns listed after `set` may be copied. A new key in `guests` has no
  // effect until it is listed there too. Nulls are written as well: a seating without a member
  // clears `cliente_id`.
  await query(
    `update public.mesas m set pax = g.pax, llamada_camarero = g.llamada_camarero, cliente_id = g.cliente_id,
       descuento_aplicado = g.descuento_aplicado, valor_descuento_actual = g.valor_descuento_actual
     from jsonb_populate_recordset(null::public.mesas, $1::text::jsonb) g where m.id = g.id`,
    [JSON.stringify(guests)],
  )
  // Guests sit down a little before they order: if a session's first order was sent 24 minutes
  // ago, the session starts 27 minutes ago. This needs the orders in place, as `min` over no rows
  // is null.
  await query(
    `update public.mesa_sesiones s set creado_el =
       (select min(creado_el) - interval '3 minutes' from public.comandas where sesion_id = s.id)`,
  )
}
