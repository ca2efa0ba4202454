/**
 * The restaurant that a visitor gets to try the service out: small, in the middle of an evening, and gone after a day. Its
 * dishes are some of the large demo's.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import type { Rows } from '../../domain/rows.ts'
import type { Database, Query } from '../server/database/index.ts'
import { clockFrom } from './clock.ts'
import { products as allProducts } from './menu.ts'
import { everyDay, fiscalSettings, issuer, noBreak } from './restaurant.ts'
import { add } from './rows.ts'
import {
  type Category,
  type Dishes,
  menu,
  type Seating,
  sales,
  seated,
  staff,
  tables,
} from './visitors-evening.ts'

const visitorsDemo = 'El Rincón Demo 🍽️'

/** Makes one, and answers it with the word that signs its visitor in as the manager. */
export async function openVisitorsDemo(query: Query, { trialPrinters }: { trialPrinters: boolean }) {
  const local_id = randomUUID()
  const { ago, today } = clockFrom(Date.now())

  // Goes into the stored row and also back to the caller; whatever is added below is only stored.
  const restaurante = {
    id: local_id,
    nombre: visitorsDemo,
    logo_url: null,
    color_primario: null,
    config_fiscal: fiscalSettings,
  }
  // Open the whole day for every service, so that a visitor can try orders and bookings at
  // whatever hour they come.
  const open = everyDay({ abierto: true, inicio: '00:00', fin: '23:59', turno2: noBreak })
  await add(query, 'locales', [
    {
      ...restaurante,
      es_demo: true,
      pais: 'España',
      nif_fiscal: issuer.emisor_nif,
      razon_social: 'El Rincón Demo',
      modo_verifactu: 'no_verifactu',
      datos_fiscales: {
        nif: issuer.emisor_nif,
        razon_social: 'El Rincón Demo',
        direccion: 'Calle de la Demostración 1',
      },
      horarios: open,
      horarios_servicios: { reservas: open, llevar: open, domicilio: open },
      config_servicio: { salon: true, takeaway: true, delivery: true, reservas: true },
      config_impresoras: {
        ...(trialPrinters && {
          kitchen: '/impresora/cocina',
          kitchen_epos: true,
          bar: '/impresora/barra',
          bar_epos: true,
        }),
        integraciones: { cash_enabled: true, bank_enabled: true },
      },
    },
  ])
  await query('insert into private.demos (local_id) values ($1::text::uuid)', [local_id])
  // The word returned is a renewal token, which the visitor's browser trades for an access token.
  const [{ entrada }] = await query<{ entrada: string }>(
    'select private.start_sign_in(null, $1::text::uuid) as entrada',
    [local_id],
  )
  // From here on the work runs under the new sign-in, found by the hash of its token. The last
  // argument, true, makes the setting end with the transaction, so the whole function needs a
  // query that stays within a single one.
  await query(
    `select set_config('request.claims', jsonb_build_object('session', sign_in_id)::text, true)
     from private.renewal_tokens where hash = private.hash($1)`,
    [entrada],
  )

  // The PINs are left out here. givePins sets them later in transactions of its own, so these rows
  // have to be committed before it runs.
  await add(
    query,
    'employees',
    staff.map(([nombre, rol, turno]) => ({ local_id, nombre, rol, turno })),
  )
  const dishes = await addMenu(query, local_id)
  const tableIds = await addTables(query, local_id)
  await add(query, 'terminales', [{ local_id, nombre: 'Caja 1' }])
  // Opened 200 minutes back, ahead of the earliest sale at 190, so that no order is older than the
  // till's opening.
  await add(query, 'apertura_caja', [
    {
      local_id,
      terminal_id: 'Caja 1',
      es_principal: true,
      cajero_nombre: 'Carmen Vidal',
      fondo_caja: 150,
      abierto_el: today(200),
    },
  ])

  // Dishes without a state count as served. Each name has to be in the menu: for an unknown one
  // the map gives undefined, the spread adds nothing, and the cast keeps the compiler quiet about
  // it.
  const lines = (platos: Dishes): OrderLine[] =>
    platos.map(([cantidad, nombre, estado_item = 'servido']) => ({
      ...(dishes.get(nombre) as Omit<OrderLine, 'cantidad' | 'estado_item'>),
      cantidad,
      estado_item,
    })) as OrderLine[]
  // An order is 'listo' only when all its lines are served. Table 4 is; table 2 has its drinks but
  // still waits for food, so it is 'en_cocina'.
  const orderOf = ({ mesa, pax, platos }: Seating, sentAt: string) => {
    const items = lines(platos).map(line => ({ ...line, creado_el: sentAt }))
    return {
      id: randomUUID(),
      local_id,
      tipo: 'Mesa',
      mesa_id: tableIds.get(mesa),
      items,
      estado: items.every(line => line.estado_item === 'servido') ? 'listo' : 'en_cocina',
      datos_cliente: { comensales: pax, creado_por: 'Lucía Romero', camarero: 'Lucía Romero' },
      creado_el: sentAt,
      impresa: true,
      impresa_el: sentAt,
    }
  }
  // Keeps each sale beside its order, as the loop below needs the id of the one and the method and
  // time of the other.
  const sold = sales.map(sale => ({ sale, order: orderOf(sale, today(sale.hace)) }))
  await add(
    query,
    'comandas',
    sold.map(({ order }) => order),
  )
  // Paid one by one, and before the present guests are added: table 3 is in both lists, and its
  // earlier party has to settle before the next one sits down.
  for (const { sale, order } of sold) await charge(query, order.id, sale.metodo, today(sale.cobrado))
  await add(
    query,
    'comandas',
    seated.map(seating => orderOf(seating, ago(seating.hace))),
  )
  return { restaurante, entrada }
}

/**
 * Takes table, session and total from the stored order, since orderOf sets neither session nor
 * total and the database fills them in.
 */
async function charge(query: Query, order: string, method: string, at: string) {
  const [payment] = await query<{ id: string }>(
    `select payment.id from public.comandas o, public.rpc_cobrar_mesa(o.mesa_id, o.sesion_id, array[o.id], o.total,
       $2, $1, 'Caja 1') payment where o.id = $1::text::uuid`,
    [order, method],
  )
  // The call above takes no time of payment, so it is set afterwards: 140 minutes ago for the sale
  // at table 1, for example.
  await query('update public.pagos set creado_el = $2::text::timestamptz where id = $1::text::uuid', [
    payment.id,
    at,
  ])
}

const minute = 60_000

/** Notes once a minute that a demo is in use: while all are taken, one that nobody uses makes room. */
export function followDemos({ withAllRights }: Pick<Database, 'withAllRights'>) {
  // Holds when each restaurant was last noted, in milliseconds, ordered from the longest ago to
  // the latest.
  const noted = new Map<string, number>()
  return (restaurant: string) => {
    const now = Date.now()
    // An unknown restaurant counts as noted at 0 and so passes. After that, a request 59,999 ms
    // later is skipped and one 60,000 ms later is noted.
    if (now - (noted.get(restaurant) ?? 0) < minute) return
    // Setting an existing key would leave it in its old place in the map. Deleting it first moves
    // it to the end, which keeps the order by time.
    noted.delete(restaurant)
    noted.set(restaurant, now)
    // The first key is the one noted longest ago. Forgetting it costs at most one extra update
    // when that demo is used again.
    if (noted.size > 1000) noted.delete(noted.keys().next().value as string)
    // Nobody waits for the update, so requests aren't slowed by it. The time is already set, which
    // keeps simultaneous requests from writing too; if the update fails, it is dropped and the
    // next request tries again.
    withAllRights(query =>
      query('update private.demos set used_at = now() where local_id = $1::text::uuid', [restaurant]),
    ).catch(() => noted.delete(restaurant))
  }
}

/** Each in a transaction of its own: hashing takes its time, in which all others wait. */
export async function givePins({ withAllRights }: Pick<Database, 'withAllRights'>, restaurant: string) {
  // Employees are found by name within the restaurant, so the names in staff have to differ.
  for (const [name, , , pin] of staff)
    await withAllRights(query =>
      query(
        'select private.set_pin(local_id, id, $3) from public.employees where local_id = $1::text::uuid and nombre = $2',
        [restaurant, name, pin],
      ),
    )
}

/** Adds the menu; answers each dish as an order's line begins. */
async function addMenu(query: Query, local_id: string) {
  // The ids are made here, so stations and dishes can refer to the categories without reading them
  // back.
  const categories = menu.map(category => ({ ...category, id: randomUUID() }))
  const [kitchen, bar] = [randomUUID(), randomUUID()]
  // The place in the menu and the order of printing differ: desserts come before drinks in the
  // list (3 and 4), but are printed after them (5 and 4).
  await add(
    query,
    'categorias',
    categories.map(({ id, nombre, icono, color, pase }, orden) => ({
      id,
      local_id,
      nombre,
      icono,
      color,
      orden,
      orden_impresion: pase,
    })),
  )
  // Both the stations' categories and the dishes' stations come from this one rule, so they can't
  // disagree: drinks go to the bar, the other four categories to the kitchen.
  const stationOf = (category: Category) => (category.nombre === 'Bebidas' ? bar : kitchen)
  await add(
    query,
    'kds_stations',
    [
      {
        id: kitchen,
        nombre: 'Cocina',
        icono: 'soup_kitchen',
        color: '#f97316',
        modo_flujo: 'two_tap' as const,
      },
      { id: bar, nombre: 'Barra', icono: 'local_bar', color: '#8b5cf6', modo_flujo: 'one_tap' as const },
    ].map((station, orden) => ({
      ...station,
      local_id,
      orden,
      categorias_asignadas: categories.filter(one => stationOf(one) === station.id).map(({ id }) => id),
    })),
  )
  const products = categories.flatMap(category =>
    category.platos.map((name, orden) => {
      // Copies the large demo's dish, then overrides what ties it to that restaurant; the
      // overrides have to follow the spread. Every name in the evening's menu needs its match
      // there, or the dish would lack name and price.
      const product = allProducts.find(({ nombre }) => nombre === name) as (typeof allProducts)[number]
      return {
        ...product,
        id: randomUUID(),
        local_id,
        orden,
        categoria_id: category.id,
        // one tap is enough to order it
        modificadores_ids: [],
        productos_relacionados: [],
        es_premio: false,
        estacion_id: stationOf(category),
        estaciones_ids: [stationOf(category)],
        pase: category.pase,
      }
    }),
  )
  // The course is taken out before storing; it was carried along only for the order lines below.
  await add(
    query,
    'productos',
    products.map(({ pase, ...product }) => product as Partial<Rows['productos']>),
  )
  // Keyed by name, so no two dishes may share one. The base price becomes the line's unit price.
  return new Map(
    products.map(({ id, nombre, precio_base, categoria_id, estacion_id, estaciones_ids, pase }) => [
      nombre,
      {
        producto_id: id,
        nombre,
        precio_unitario: precio_base,
        categoria_id,
        estacion_id,
        estaciones_ids,
        pase,
        notas: '',
      },
    ]),
  )
}

async function addTables(query: Query, local_id: string) {
  const salon_id = randomUUID()
  await add(query, 'salones', [{ id: salon_id, local_id, nombre: 'Comedor', orden: 0 }])
  // Each table gets a code of its own from 16 random bytes, which make 22 characters that can
  // stand in a web address.
  const rows = tables.map(([numero_mesa, capacidad, pos_x, pos_y, forma]) => ({
    id: randomUUID(),
    local_id,
    salon_id,
    numero_mesa,
    capacidad,
    pos_x,
    pos_y,
    forma,
    qr_code_data: randomBytes(16).toString('base64url'),
  }))
  await add(query, 'mesas', rows)
  // Lets orders name a table by its number, as the evening does: '2' gives the id made above.
  return new Map(rows.map(({ numero_mesa, id }) => [numero_mesa, id]))
}
