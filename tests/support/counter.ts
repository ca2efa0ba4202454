/** The counter of a restaurant as the database sees it: orders for outside are taken, paid, handed over and delivered. */
import { randomUUID } from 'node:crypto'
import { beforeEach } from 'vitest'
import type { Caller } from '../../backend/server/database/index.ts'
import type { CustomerBag, OrderLine } from '../../domain/orders/order-line.ts'
import type { Functions, Rows } from '../../domain/rows.ts'
import { aRestaurant, callFunction, staff } from './callers.ts'
import { db, startService } from './site.ts'

export type Order = Rows['comandas']

/**
 * These three are set again before each test. Read them inside a test or hook: at the top level of
 * a file they are still undefined.
 */
export let restaurant: string
export let cashier: Caller
export let rider: Caller

/** Said once at the top of a file: each of its tests has a restaurant of its own. */
export function openCounter() {
  startService()
  beforeEach(async () => {
    // The restaurant comes first, as both employees are inserted with its id.
    restaurant = await aRestaurant(db)
    cashier = await staff(db, restaurant, 'Cajero')
    rider = await staff(db, restaurant, 'Repartidor')
  })
}

/** `$here` is the restaurant. */
export const sql = <Row = Record<string, unknown>>(text: string) =>
  db.withAllRights(query => query<Row>(text.replaceAll('$here', `'${restaurant}'::uuid`)))

/**
 * The name decides the types of both the parameters and the answer. The default caller is looked
 * up at each call, so it is the cashier of the test that is running.
 */
export const call = <Name extends keyof Functions>(
  name: Name,
  given: Functions[Name]['args'],
  caller = cashier,
) => callFunction<Functions[Name]['answer']>(db, caller, name, given)

// ---------------------------------------------------------------- orders

export const dish = (nombre: string, precio_unitario: number, more: Partial<OrderLine> = {}) => ({
  nombre,
  precio_unitario,
  cantidad: 1,
  estado_item: 'en_cocina' as const,
  ...more,
})

/**
 * `save` lays a wish over its defaults one level deep: `items` replaces the paella instead of
 * joining it, and a `datos_cliente` without a name leaves Marta out.
 */
interface Wish extends Partial<Pick<Order, 'id' | 'tipo' | 'estado' | 'cliente_id'>> {
  items?: Partial<OrderLine>[]
  datos_cliente?: CustomerBag
  visto?: Partial<OrderLine>[]
}

/** One paella for 20 €, unless something else is wanted. */
export const save = (wish: Wish, key: string = randomUUID()) =>
  call('rpc_guardar_pedido', {
    p_pedido: {
      local_id: restaurant,
      tipo: 'Para Llevar',
      items: [dish('Paella', 20)],
      datos_cliente: { nombre: 'Marta' },
      ...wish,
    },
    p_clave: key,
  })

/**
 * Here the bag is merged with the default, so Marta stays unless it brings its own `nombre`.
 */
export const aDelivery = async (bag: CustomerBag = {}) =>
  (await save({ tipo: 'Domicilio', datos_cliente: { nombre: 'Marta', ...bag } })).comanda

/**
 * Each call has a fresh key. To send the same payment twice, pass the same `p_clave` in `more`,
 * which is spread last and wins over the amount and method as well.
 */
export const pay = (
  order: Order,
  amount: number,
  more: Partial<Functions['rpc_cobrar_pedido']['args']> = {},
) =>
  call('rpc_cobrar_pedido', {
    p_comanda_id: order.id,
    p_importe: amount,
    p_metodo_pago: 'Efectivo',
    p_clave: randomUUID(),
    ...more,
  })

/**
 * The starting state is the one in the object handed over, not what the database holds now. After
 * one step the old object is out of date: use a newer one, or name `p_desde`.
 */
export const step = (order: Order, p_hasta: string, p_desde = order.estado) =>
  call('rpc_pasar_pedido', { p_comanda_id: order.id, p_desde, p_hasta })

/**
 * `aceptar` becomes `rpc_aceptar_reparto`, the only one of the three that is sent the name; for
 * the others `p_nombre` has no effect. The cast is there because the parameters vary with a name
 * built at run time.
 */
export const ride = (
  name: 'aceptar' | 'recoger' | 'entregar',
  order: Order,
  caller = rider,
  p_nombre = 'Iván',
) =>
  call(
    `rpc_${name}_reparto`,
    {
      p_comanda_id: order.id,
      ...(name === 'aceptar' && { p_nombre }),
    } as Functions['rpc_aceptar_reparto']['args'],
    caller,
  )

/**
 * Oldest first, and read with all rights, so what the cashier or rider may see does not narrow the
 * list.
 */
export const payments = (order: Pick<Order, 'id'>) =>
  sql(`select importe::float as importe, metodo_pago as metodo, tipo_pago as tipo, estado from pagos
    where comanda_id = '${order.id}' order by creado_el`)

/** Gives the channel's id. */
export async function aPlatform(commission = 30) {
  const [{ id }] = await sql<{ id: string }>(
    `insert into canales_reparto (local_id, nombre, comision_pct, tipo_cobro) values ($here, 'Moto', ${commission}, 'plataforma')
    returning id`,
  )
  return id
}

// ---------------------------------------------------------------- tills

export async function openTill(terminal = 'Caja 1') {
  // `sql` passes no parameters, so the terminal's name stands in the text itself, between quotes.
  const [{ id }] = await sql<{ id: string }>(
    `insert into apertura_caja (local_id, terminal_id, fondo_caja) values ($here, '${terminal}', 100) returning id`,
  )
  return id
}

export const register = (till: string, caller = cashier) =>
  call('rpc_resumen_caja', { p_apertura_id: till }, caller)

export async function close(till: string, caller = cashier) {
  // The expected sums are asked for first and handed back as the counted ones, so the till closes
  // without a difference as long as nothing is paid in between. Card and other takings are given
  // as 0. The same caller does both, and if the summary fails, nothing is closed.
  const { total_ventas: p_ventas, efectivo_teorico: p_efectivo } = await register(till, caller)
  const counted = { p_conteo: {}, p_tarjeta: 0, p_otros: 0, p_ventas, p_efectivo }
  return call('rpc_cerrar_caja', { p_id: randomUUID(), p_apertura_id: till, ...counted }, caller)
}
