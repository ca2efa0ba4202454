/** The restaurant of an evening: its tables, its menu, those who work there, and what their screens show. */
import { randomUUID } from 'node:crypto'
import type { OrderLine } from '../../../../domain/orders/order-line.ts'
import type { Step } from '../../../../domain/orders/steps.ts'
import { aRestaurant, callFunction, nobody, staff } from '../../../../tests/support/callers.ts'
import { service } from '../../../../tests/support/site.ts'
import { take } from '../../../../tests/support/steps.ts'
import addToCart from '../../../functions/add-to-cart.ts'
import confirmTablePayment from '../../../functions/confirm-table-payment.ts'
import createTablePayment from '../../../functions/create-table-payment.ts'
import type { CardAccount } from '../../../outside/card-account.ts'
import type { Caller } from '../../../server/database/index.ts'

export type House = Awaited<ReturnType<typeof openHouse>>

interface Table {
  id: string
  numero_mesa: string
  estado: 'libre' | 'ocupada'
  sesion_actual_id: string | null
  pax: number | null
}

export interface Order {
  id: string
  tipo: string
  estado: string
  pagado: boolean
  mesa_id: string | null
  sesion_id: string | null
  items: OrderLine[]
  kds_archivada: boolean
  creado_el: string
  datos_cliente: { consolidada_en_master?: string }
}

interface CartLine {
  sesion_id: string
  item_data: OrderLine
  cantidad: number
}

/** What all screens show when they have heard the latest news. */
export interface Shown {
  tables: Table[]
  orders: Order[]
  cart: CartLine[]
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

/** By the name of their category: starters, main dishes, drinks and desserts. */
const menu = { Entrantes: ['Sopa'], Principales: ['Arroz'], Bebidas: ['Caña'], Postres: ['Flan'] }

export async function openHouse() {
  const { ground } = service
  const { db } = ground
  ground.payments.accountOf = () => provider
  const restaurant = await aRestaurant(db)
  const all = <Row>(sql: string) =>
    db.withAllRights(query => query<Row>(sql.replaceAll('$here', `'${restaurant}'::uuid`)))
  await all(`update locales set nif_fiscal = 'B12345678' where id = $here`)
  // what runs by itself does so when the evening says that time has passed
  await all(`insert into private.set_aside (job, subject, reason, again_at)
    select job, $here, 'an evening of its own', now() + interval '1 year'
    from unnest('{mesas pagadas,mesas olvidadas,cajas olvidadas}'::text[]) job`)
  await all(`insert into apertura_caja (local_id, terminal_id, fondo_caja) values ($here, 'Caja 1', 0)`)
  const products = await all<{ id: string; nombre: string; precio_base: number; categoria_id: string }>(
    `with courses as (insert into categorias (local_id, nombre) select $here, jsonb_object_keys('${JSON.stringify(menu)}') returning id, nombre)
     insert into productos (local_id, nombre, precio_base, categoria_id)
     select $here, dish, 5, id from courses, jsonb_array_elements_text('${JSON.stringify(menu)}'::jsonb -> nombre) dish
     returning id::text, nombre, precio_base::float, categoria_id::text`,
  )
  const tables = await all<{ id: string; token: string }>(
    `insert into mesas (local_id, numero_mesa, qr_code_data) select $here, n, gen_random_uuid() from generate_series(1, 4) n
     returning id::text, qr_code_data as token`,
  )
  const people = {
    cook: await staff(db, restaurant, 'Cocina'),
    waiter: await staff(db, restaurant, 'Camarero'),
    cashier: await staff(db, restaurant, 'Cajero'),
  }

  async function look(): Promise<Shown> {
    const [shown] = await all<Shown>(`select
      (select jsonb_agg(m order by numero_mesa) from mesas m where local_id = $here) as tables,
      (select coalesce(jsonb_agg(o order by creado_el, id), '[]') from (select id, tipo, estado, pagado, mesa_id, sesion_id, items,
        kds_archivada, creado_el, datos_cliente from comandas where local_id = $here) o) as orders,
      (select coalesce(jsonb_agg(c), '[]') from carrito_compartido c where local_id = $here) as cart`)
    return shown
  }

  return {
    restaurant,
    ...people,
    products,
    tables: tables.map(({ id }) => id),
    /** Whoever has scanned the code of a table. */
    scanned: (table: string): Caller => ({
      ...nobody,
      tableToken: tables.find(({ id }) => id === table)?.token,
    }),
    call: <Answer>(caller: Caller, name: string, given: object) =>
      callFunction<Answer>(db, caller, name, given),
    take: (caller: Caller, ids: string[], step: Step) => take(service, caller, ids, step),
    /** As the pages of the staff store an order. */
    send: (caller: Caller, table: string, items: OrderLine[], key: string) =>
      db.as(caller, query =>
        query(
          `insert into comandas (local_id, mesa_id, estado, items, datos_cliente, idempotency_key)
           values ($1::text::uuid, $2::text::uuid, 'en_cocina', $3::text::jsonb, '{"creado_por": "Eva"}', $4)`,
          [restaurant, table, JSON.stringify(items), key],
        ),
      ),
    addToCart: (asked: object, guest: Caller) => addToCart(asked, guest, ground),
    async payByPhone(wish: object, guest: Caller) {
      const asked = { id: randomUUID(), return_url: 'http://paca.test/', ...wish }
      const answer = await createTablePayment(asked, guest, ground)
      if ('session_id' in answer) await confirmTablePayment({ session_id: answer.session_id }, nobody, ground)
    },
    all,
    look,
  }
}
