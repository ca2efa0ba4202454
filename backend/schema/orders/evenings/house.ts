/** The restaurant of an evening: its tables, its menu, those who work there, and what their screens show. */
import type { Rows } from '../../../../domain/rows.ts'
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
const menu: Record<string, [dish: string, course: number]> = {
  Entrantes: ['Sopa', 1],
  Principales: ['Arroz', 2],
  Bebidas: ['Caña', 4],
  Postres: ['Flan', 5],
}

export async function openHouse() {
  const { db, payments } = service.ground
  payments.accountOf = () => provider
  const restaurant = await aRestaurant(db)
  const all = <Row>(sql: string) =>
    db.withAllRights(query => query<Row>(sql.replaceAll('$here', `'${restaurant}'::uuid`)))
  await all(`update locales set nif_fiscal = 'B12345678' where id = $here`)
  // what runs by itself does so when the evening says that time has passed
  await all(`insert into private.set_aside (job, subject, reason, again_at)
    select job, $here, 'an evening of its own', now() + interval '1 year'
    from unnest('{mesas pagadas,mesas olvidadas,cajas olvidadas}'::text[]) job`)
  const dishes = await Promise.all(
    Object.entries(menu).map(async ([category, [nombre, course]]) => {
      const [product] = await all<{ id: string; categoria_id: string }>(
        `with category as (insert into categorias (local_id, nombre) values ($here, '${category}') returning id)
         insert into productos (local_id, nombre, precio_base, categoria_id) select $here, '${nombre}', 5, id from category
         returning id::text, categoria_id::text`,
      )
      return { ...product, nombre, course }
    }),
  )
  const tables = await all<{ id: string; token: string }>(
    `insert into mesas (local_id, numero_mesa, qr_code_data) select $here, n, gen_random_uuid() from generate_series(1, 4) n
     returning id::text, qr_code_data as token`,
  )

  async function look() {
    const [shown] = await all<Shown>(`select
      (select jsonb_agg(m order by numero_mesa) from mesas m where local_id = $here) as tables,
      (select coalesce(jsonb_agg(o order by creado_el, id), '[]') from comandas o where local_id = $here) as orders,
      (select coalesce(jsonb_agg(c), '[]') from carrito_compartido c where local_id = $here) as cart,
      (select coalesce(jsonb_agg(a order by abierto_el), '[]') from apertura_caja a where local_id = $here and activa) as tills`)
    return shown
  }

  return {
    restaurant,
    cook: await staff(db, restaurant, 'Cocina'),
    waiter: await staff(db, restaurant, 'Camarero'),
    cashier: await staff(db, restaurant, 'Cajero'),
    rider: await staff(db, restaurant, 'Repartidor'),
    dishes,
    /** Whoever has scanned the code of a table. */
    scanned: (table: string): Caller => ({
      ...nobody,
      tableToken: tables.find(({ id }) => id === table)?.token,
    }),
    all,
    look,
  }
}
