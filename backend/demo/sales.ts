/** Sales of the open till, each payment with its ticket. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import type { Query } from '../server/database/index.ts'
import { type Clock, tillOpen } from './clock.ts'
import { tableId } from './floor.ts'
import { setMenus, some } from './orders.ts'
import { restaurantId } from './restaurant.ts'
import { add, idOf } from './rows.ts'
import { menuOfTheDay } from './set-menus.ts'

/**
 * One finished sale, which sell turns into an order, a payment and a ticket. Both times count back
 * from now, so pedido must be the larger: 352 and 330 mean that the guests paid 22 minutes after
 * ordering.
 */
interface Sale {
  /** None for an order that was picked up. */
  mesa?: string
  /**
   * Stored as comensales for a table only; an order that was picked up does not keep it.
   */
  pax: number
  /** Minutes since it was ordered and since it was paid. */
  pedido: number
  /**
   * Falls from one sale to the next, from 330 down to 26, and has to go on doing so when a sale is
   * added, since the list is paid from top to bottom. The values of pedido need no such order.
   */
  cobrado: number
  /**
   * Handed to the payment function as it stands; the order later copies it back from the payment.
   */
  metodo: string
  /**
   * No total is given here: the payment takes it from the stored order.
   */
  items: OrderLine[]
}

const cash = 'Efectivo'
const card = 'Tarjeta (Datáfono Banco)'
const phone = 'Bizum'

/**
 * One state for each of the three courses of the menu of the day. It is read-only, so each use
 * spreads it into an array of its own.
 */
const served = ['servido', 'servido', 'servido'] as const

/** In the order in which they were paid: so their tickets are numbered. */
const sales: Sale[] = [
  {
    mesa: '25',
    pax: 2,
    pedido: 352,
    cobrado: 330,
    metodo: cash,
    items: [
      some(2, 'Café con leche', 'servido', { opciones: ['Entera'] }),
      some(2, 'Pan con tomate'),
      some(1, 'Zumo de naranja'),
    ],
  },
  {
    mesa: '21',
    pax: 3,
    pedido: 335,
    cobrado: 306,
    metodo: card,
    items: [some(3, 'Caña'), some(1, 'Boquerones en vinagre'), some(1, 'Ensaladilla')],
  },
  {
    mesa: '5',
    pax: 2,
    pedido: 322,
    cobrado: 268,
    metodo: card,
    items: setMenus(
      menuOfTheDay,
      [
        ['Lentejas estofadas', 'Pollo de corral a la brasa', 'Flan casero'],
        ['Gazpacho', 'Dorada a la plancha', 'Tarta de queso'],
      ],
      [...served],
    ),
  },
  {
    pax: 1,
    pedido: 290,
    cobrado: 266,
    metodo: cash,
    items: [some(2, 'Hamburguesa', 'servido', { opciones: ['Hecho'] }), some(1, 'Patatas bravas')],
  },
  {
    mesa: '8',
    pax: 4,
    pedido: 318,
    cobrado: 251,
    metodo: card,
    items: [
      some(1, 'Rioja crianza (botella)'),
      some(2, 'Agua mineral'),
      some(1, 'Pulpo a la brasa'),
      some(2, 'Croquetas de jamón'),
      some(2, 'Paella de marisco'),
      some(2, 'Solomillo', 'servido', { opciones: ['Al punto', 'Patatas fritas'] }),
      some(3, 'Tarta de queso'),
      some(2, 'Café solo'),
    ],
  },
  {
    mesa: '22',
    pax: 2,
    pedido: 300,
    cobrado: 243,
    metodo: phone,
    items: [some(2, 'Tinto de verano'), some(2, 'Fideuá'), some(1, 'Crema catalana')],
  },
  {
    mesa: '11',
    pax: 6,
    pedido: 292,
    cobrado: 208,
    metodo: card,
    items: [
      some(2, 'Albariño (botella)'),
      some(2, 'Langostinos de Sanlúcar'),
      some(2, 'Calamares a la andaluza'),
      some(1, 'Almejas a la marinera'),
      some(3, 'Arroz negro'),
      some(3, 'Paella de marisco'),
      some(2, 'Fruta de temporada'),
      some(4, 'Cortado'),
    ],
  },
  {
    mesa: '6',
    pax: 3,
    pedido: 271,
    cobrado: 199,
    metodo: cash,
    items: setMenus(
      menuOfTheDay,
      [
        ['Gazpacho', 'Bacalao con tomate', 'Fruta de temporada'],
        ['Crema de calabaza', 'Dorada a la plancha', 'Flan casero'],
        ['Ensaladilla', 'Secreto ibérico', 'Flan casero'],
      ],
      [...served],
    ),
  },
  {
    mesa: '1',
    pax: 2,
    pedido: 262,
    cobrado: 190,
    metodo: card,
    items: [
      some(1, 'Tomate con ventresca'),
      some(1, 'Rodaballo salvaje', 'servido', { gramos: 880 }),
      some(2, 'Albariño (copa)'),
      some(1, 'Coulant'),
    ],
  },
  {
    mesa: '28',
    pax: 3,
    pedido: 186,
    cobrado: 158,
    metodo: cash,
    items: [
      some(2, 'Helado artesano', 'servido', { opciones: ['Vainilla', 'Limón'] }),
      some(1, 'Tarta de queso'),
      some(2, 'Café solo'),
      some(1, 'Infusión', 'servido', { opciones: ['Té verde'] }),
    ],
  },
  {
    mesa: '24',
    pax: 4,
    pedido: 151,
    cobrado: 112,
    metodo: card,
    items: [
      some(4, 'Clara con limón'),
      some(1, 'Jamón ibérico'),
      some(1, 'Patatas bravas'),
      some(1, 'Pimientos de Padrón'),
    ],
  },
  {
    pax: 1,
    pedido: 118,
    cobrado: 95,
    metodo: phone,
    items: [some(2, 'Arroz de verduras'), some(1, 'Ensalada de la huerta')],
  },
  {
    mesa: '9',
    pax: 2,
    pedido: 126,
    cobrado: 64,
    metodo: card,
    items: [
      some(2, 'Manzanilla (copa)'),
      some(1, 'Gambas al ajillo'),
      some(1, 'Entrecot de vaca madurada', 'servido', { opciones: ['Poco hecho', 'Ensalada'] }),
      some(1, 'Merluza en salsa verde'),
      some(1, 'Flan casero'),
    ],
  },
  {
    mesa: '26',
    pax: 2,
    pedido: 58,
    cobrado: 26,
    metodo: cash,
    items: [some(2, 'Jarra'), some(1, 'Calamares a la andaluza', 'servido', { opciones: ['Alioli'] })],
  },
]

/**
 * Opens the till with its terminal, books a withdrawal and then makes the sales. The name 'Caja 1'
 * ties the terminal, the till and the payments together, so it must be the same in all of them,
 * also in the text of the queries in sell.
 */
export async function addSales(query: Query, clock: Clock) {
  const till = idOf('till', 'today')
  await add(query, 'terminales', [
    { local_id: restaurantId, nombre: 'Caja 1', impresora_ip: '/impresora/barra', impresora_epos: true },
  ])
  // The count gives the number of pieces for each value and must add up to fondo_caja: 4 × 20 + 6
  // × 10 + 8 × 5 + 5 × 2 + 10 × 1 = 200.
  await add(query, 'apertura_caja', [
    {
      id: till,
      local_id: restaurantId,
      terminal_id: 'Caja 1',
      es_principal: true,
      cajero_nombre: 'Carmen Vidal',
      fondo_caja: 200,
      conteo_apertura: { 20: 4, 10: 6, 5: 8, 2: 5, 1: 10 },
      abierto_el: clock.today(tillOpen),
    },
  ])
  // Falls between the sales paid 243 and 208 minutes ago, and belongs to the opening above through
  // its id.
  await add(query, 'retiradas_caja', [
    {
      local_id: restaurantId,
      apertura_id: till,
      importe: 38.5,
      motivo: 'Hielo y limones',
      creado_el: clock.today(230),
    },
  ])

  // tickets never change: only these, which nobody has seen yet, are set back to the time of their sale
  await query('alter table public.tickets_fiscales disable trigger tickets_stay')
  // One sale at a time, because tickets get their numbers in the order of payment. The order's id
  // comes from its place in the list, so a sale put in the middle changes the ids of those after
  // it. The trigger stays off for the whole loop, as sell rewrites the date and hash of each
  // ticket.
  for (const [place, sale] of sales.entries()) await sell(query, clock, sale, idOf('sale', String(place)))
  await query('alter table public.tickets_fiscales enable trigger tickets_stay')
}

/**
 * Works in three steps: it stores the order with its time in the past, has a database function
 * take the payment, and then moves payment and ticket back to the time of the sale and closes the
 * order. Without a table the order is a takeaway, with a customer's name in place of the number of
 * guests.
 */
async function sell(query: Query, clock: Clock, sale: Sale, order: string) {
  await add(query, 'comandas', [
    {
      id: order,
      local_id: restaurantId,
      mesa_id: sale.mesa ? tableId(sale.mesa) : null,
      tipo: sale.mesa ? 'Mesa' : 'Para Llevar',
      items: sale.items,
      datos_cliente: sale.mesa
        ? { comensales: sale.pax, creado_por: 'Nadia Benali' }
        : { nombre: 'Cliente', creado_por: 'Caja' },
      creado_el: clock.today(sale.pedido),
      impresa: true,
    },
  ])
  // Both queries read the total and the other arguments from the order just stored, so nothing is
  // worked out twice. The order's id finds the row and is also passed on as plain text, for a
  // pickup as the idempotency key.
  const [payment] = await query<{ id: string }>(
    sale.mesa
      ? `select payment.id from public.comandas o, public.rpc_cobrar_mesa(o.mesa_id, o.sesion_id, array[o.id], o.total,
           $2, $1, 'Caja 1') payment where o.id = $1::text::uuid`
      : `select payment.id from public.comandas o, public.rpc_registrar_pago(o.local_id, 'takeaway', o.total, $2,
           o.items, p_comanda_id => o.id, p_idempotency_key => $1) payment where o.id = $1::text::uuid`,
    [order, sale.metodo],
  )
  // A single statement in which each step takes the changed rows from "returning", because its
  // parts would not see each other's changes in the tables. The ticket's fingerprint is made from
  // the row with the new date laid over it, since t still holds the old one. The order counts as
  // ready after a third of the time until payment: with 22 minutes, after 7 minutes and 20
  // seconds. The customer's data is extended, not replaced.
  await query(
    `with payment as (
      update public.pagos set creado_el = $2::text::timestamptz where id = $1::text::uuid returning *
    ), ticket as (
      update public.tickets_fiscales t set fecha_emision = creado_el, hash_actual =
        private.fingerprint(jsonb_populate_record(t, jsonb_build_object('fecha_emision', creado_el)))
      from payment where t.id = ticket_fiscal_id
    )
    update public.comandas o set estado = 'pagada', pagado = true, pagado_el = p.creado_el,
      listo_el = o.creado_el + (p.creado_el - o.creado_el) / 3,
      metodo_pago = p.metodo_pago, numero_ticket = p.numero_ticket, cobrado_por_terminal = 'Caja 1',
      datos_cliente = o.datos_cliente || jsonb_build_object('metodo_pago', p.metodo_pago, 'pagado_en', p.creado_el,
        'pagado_el', p.creado_el, 'numero_ticket', p.numero_ticket, 'pago_id', p.id)
    from payment p where o.id = p.comanda_id`,
    [payment.id, clock.today(sale.cobrado)],
  )
}
