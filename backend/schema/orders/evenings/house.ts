/** The restaurant of an evening: its tables, its menu, those who work there, and what their screens show. */
import type { Rows } from '../../../../domain/rows.ts'
import type { SetMenu } from '../../../../domain/set-menus/index.ts'
import { aRestaurant, nobody, staff } from '../../../../tests/support/callers.ts'
import { service } from '../../../../tests/support/site.ts'
import type { CardAccount } from '../../../outside/card-account.ts'
import type { Caller } from '../../../server/database/index.ts'

export type House = Awaited<ReturnType<typeof openHouse>>

export type Order = Rows['comandas']

/** What all screens show when they have heard the latest news. */
export interface Shown {
  tables: Rows['mesas'][]
  orders: Order[]
  cart: Rows['carrito_compartido'][]
  /** Those that are open. */
  tills: Rows['apertura_caja'][]
  /** How many dishes are held for those who sit at a table, or sat there last, by their seating. */
  held: Record<string, number> | null
  /** Cashback that the member of the club has used. */
  spent: number
}

/** Guests pay as soon as they see the card page. */
const provider: CardAccount = {
  open: async ({ reference, paidUrl }) => ({ id: `prueba_${reference}`, url: paidUrl }),
  link: async ({ paidUrl }) => paidUrl,
  stateOf: async id => ({ state: 'paid', transaction: id }),
  close: async () => {
    throw new Error('It has been paid')
  },
  giveBack: async () => 'done',
}

/** The dishes with their course, by the name of their category. */
const card: Record<string, [dish: string, course: number]> = {
  Entrantes: ['Sopa', 1],
  Principales: ['Arroz', 2],
  Bebidas: ['Caña', 4],
  Postres: ['Flan', 5],
}

/** Where it stands when something has happened. */
const times = {
  comandas: [
    'creado_el',
    'en_cocina_el',
    'listo_el',
    'pagado_el',
    'entregado_el',
    'ultimo_pase_marchado_el',
    'ultimo_plato_el',
    'sin_papel_desde',
    'lock_expires_at',
    'impresa_el',
  ],
  mesa_sesiones: ['creado_el', 'pagada_el'],
  comensales: ['ultima_conexion'],
  carrito_compartido: ['created_at'],
  apertura_caja: ['abierto_el', 'cerrado_el'],
  pagos: ['creado_el', 'anulado_el'],
  'private.orders_for_later': ['due_at'],
}

export async function openHouse() {
  const { db, payments } = service.ground
  payments.accountOf = () => provider
  const restaurant = await aRestaurant(db)
  const all = <Row>(sql: string) =>
    db.withAllRights(query => query<Row>(sql.replaceAll('$here', `'${restaurant}'::uuid`)))
  await all(`update locales set nif_fiscal = 'B12345678', config_impresoras = '{"kitchen": "/impresora/cocina", "kitchen_epos": true}'
    where id = $here`)
  // what runs by itself does so when the evening says that time has passed
  await all(`insert into private.set_aside (job, subject, reason, again_at)
    select job, $here, 'an evening of its own', now() + interval '1 year'
    from unnest('{mesas pagadas,mesas olvidadas,cajas olvidadas}'::text[]) job`)
  await all(`insert into apertura_caja (local_id, terminal_id, fondo_caja) values ($here, 'Caja 1', 100)`)
  const dishes = await Promise.all(
    Object.entries(card).map(async ([category, [nombre, course]]) => {
      const [product] = await all<{ id: string; categoria_id: string }>(
        `with category as (insert into categorias (local_id, nombre) values ($here, '${category}') returning id)
         insert into productos (local_id, nombre, precio_base, categoria_id) select $here, '${nombre}', 5, id from category
         returning id::text, categoria_id::text`,
      )
      return { ...product, nombre, course }
    }),
  )
  const menu = await setMenu(all, dishes)
  const tables = await all<{ id: string; token: string }>(
    `insert into mesas (local_id, numero_mesa, qr_code_data) select $here, n, gen_random_uuid() from generate_series(1, 4) n
     returning id::text, qr_code_data as token`,
  )

  const [{ member }] = await all<{ member: string }>(
    `insert into clientes (local_id, nombre, saldo_cashback) values ($here, 'Eva', 10000) returning id::text as member`,
  )
  // whoever reads the screens sees that the kitchen marks what it has cooked
  await all(`insert into comandas (local_id, tipo, estado, pagado, creado_el, listo_el)
    values ($here, 'Mesa', 'pagada', true, now() + interval '1 day', now())`)
  const [{ platform }] = await all<{ platform: string }>(
    `insert into canales_reparto (local_id, nombre, comision_pct, tipo_cobro) values ($here, 'Moto', 30, 'plataforma')
     returning id::text as platform`,
  )

  /** All that has happened is longer ago, and the guests who are there still have their phones in hand. */
  async function wait(minutes: number, phones: string[]) {
    await db.withAllRights(async query => {
      // nobody is told of it
      await query(`set local session_replication_role = replica`)
      for (const [table, columns] of Object.entries(times)) {
        const earlier = columns.map(column => `${column} = ${column} - interval '${minutes} minutes'`)
        await query(`update ${table} set ${earlier} where local_id = $1::text::uuid`, [restaurant])
      }
      await query(
        `update comandas set datos_cliente = datos_cliente || jsonb_build_object('hora_recogida',
           to_char((datos_cliente ->> 'hora_recogida')::timestamp - interval '${minutes} minutes', 'YYYY-MM-DD"T"HH24:MI'))
         where local_id = $1::text::uuid and datos_cliente ? 'hora_recogida'`,
        [restaurant],
      )
      await query(
        'update comensales set ultima_conexion = now() where local_id = $1::text::uuid and device_id = any ($2::text::text[])',
        [restaurant, `{${phones.map(phone => JSON.stringify(phone))}}`],
      )
    })
    await all('select private.free_forgotten_tables($here)')
    await all('select private.free_paid_table($here) from generate_series(1, 4)')
    await all(
      'select private.send_due_order(comanda_id) from private.orders_for_later where local_id = $here and due_at <= now()',
    )
  }

  async function look() {
    const [shown] = await all<Shown>(`select
      (select jsonb_agg(m order by numero_mesa) from mesas m where local_id = $here) as tables,
      (select coalesce(jsonb_agg(o order by creado_el, id), '[]') from comandas o where local_id = $here) as orders,
      (select coalesce(jsonb_agg(c), '[]') from carrito_compartido c where local_id = $here) as cart,
      (select coalesce(jsonb_agg(a order by abierto_el), '[]') from apertura_caja a where local_id = $here and activa) as tills,
      (select jsonb_object_agg(s.id, (
          select coalesce(sum((dish -> 'linea' -> 'cantidad')::integer), 0)
          from jsonb_array_elements(private.still_to_come(s.id)) dish where dish ->> 'que' = 'en_espera'))
        from mesas m join mesa_sesiones s on s.id = ultima_sesion_id and s.mesa_id = m.id where m.local_id = $here) as held,
      (select (10000 - saldo_cashback)::float from clientes where id = '${member}') as spent`)
    return shown
  }

  return {
    restaurant,
    cook: await staff(db, restaurant, 'Cocina'),
    waiter: await staff(db, restaurant, 'Camarero'),
    cashier: await staff(db, restaurant, 'Cajero'),
    rider: await staff(db, restaurant, 'Repartidor'),
    dishes,
    menu,
    platform,
    member,
    wait,
    /** Whoever has scanned the code of a table. */
    scanned: (table: string): Caller => ({
      ...nobody,
      tableToken: tables.find(({ id }) => id === table)?.token,
    }),
    all,
    look,
  }
}

/** Two starters, two main dishes, and a dessert that may be left for later. */
async function setMenu(all: <Row>(sql: string) => Promise<Row[]>, dishes: { id: string }[]) {
  await all(
    `with menu as (insert into menus (local_id, nombre, precio_base) values ($here, 'del día', 12) returning id),
       courses as (insert into menu_pases (local_id, menu_id, nombre, orden)
         select $here, id, name, place from menu, unnest('{Primeros,Segundos,Postres}'::text[]) with ordinality c (name, place)
         returning id, orden, menu_id)
     insert into menu_items (local_id, pase_id, nombre_libre, producto_id)
     select $here, id, name, product::uuid from courses join (values (1, 'Gazpacho', null), (1, null, '${dishes[0].id}'),
       (2, 'Lomo', null), (2, null, '${dishes[1].id}'), (3, 'Fruta', null), (3, 'Para más tarde', null)) dish (course, name, product)
       on course = orden`,
  )
  const [{ menu }] = await all<{ menu: SetMenu }>(
    'select private.whole_menu(id) as menu from menus where local_id = $here',
  )
  return menu
}
