/** Whether a restaurant can make what somebody orders on its web page: asked as the order comes, and until it is paid. */
import { minutesOf } from '../../domain/bookings.ts'
import type { CustomerBag, OrderLine } from '../../domain/orders/order-line.ts'
import type { Rows } from '../../domain/rows.ts'
import { momentOf } from '../../domain/wall-clock.ts'
import {
  closureOf,
  isServedAt,
  opensAgain,
  type WebRules,
  type WebService,
  windowOn,
} from '../../domain/web-orders.ts'
import type { Query } from './database/index.ts'

/** The order as it waits under its checkout, in the columns of `comandas`. */
export interface WebOrder {
  tipo: 'Domicilio' | 'Para Llevar'
  items: OrderLine[]
  datos_cliente: CustomerBag
  cliente_id: string | null
}

export type Product = Rows['productos'] & {
  /** The web page offers the product now. */
  is_offered: boolean
  /** Nobody chooses: of each group that asks for one option it is the first. */
  groups: Pick<Rows['modificadores'], 'id' | 'tipo' | 'opciones'>[]
}

/** Customers who take long over the last page or the card are still served. */
export const patience = 10 * 60_000

/** After so long nobody waits for a dinner any more: the card provider, or this service, could not be reached meanwhile. */
const forgiven = 60 * 60_000

/** As `hora_recogida` writes it. */
function clockAt(instant: Date, { zona_horaria }: WebRules) {
  const { date, time } = momentOf(instant, zona_horaria)
  return `${date}T${time}`
}

export const serviceOf = (tipo: WebOrder['tipo']): WebService =>
  tipo === 'Domicilio' ? 'domicilio' : 'llevar'

export const readRules = async (query: Query, restaurant: string): Promise<WebRules | undefined> =>
  (await query<WebRules>('select * from public.get_public_local($1::text::uuid)', [restaurant]))[0]

export const readProducts = (query: Query, restaurant: string, ids: unknown[]) =>
  query<Product>(
    `select p.*, p.id::text, p.precio_base::float, p.categoria_id::text, p.estacion_id::text,
       id in (select id from public.get_public_products($1::text::uuid)) as is_offered,
       (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'tipo', tipo, 'opciones', jsonb_build_array(opciones -> 0))), '[]')
         from private.options_of(p) where tipo = 'radio' and opciones <> '[]') as groups
     from public.productos p
     where local_id = $1::text::uuid and id::text in (select jsonb_array_elements_text($2::text::jsonb))`,
    [restaurant, JSON.stringify(ids)],
  )

/** Why an order cannot be made any more, in words for its customer; null when it can. */
export async function obstacleTo(
  query: Query,
  restaurant: string,
  { tipo, items, datos_cliente }: WebOrder,
): Promise<string | null> {
  const rules = await readRules(query, restaurant)
  if (!rules) return 'Este restaurante ya no acepta pedidos.'
  const service = serviceOf(tipo)
  const now = momentOf(new Date(), rules.zona_horaria)
  const wanted = datos_cliente.hora_recogida ?? clockAt(new Date(items[0].creado_el ?? Date.now()), rules)
  if (wanted < clockAt(new Date(Date.now() - forgiven), rules)) return 'El pago ha llegado demasiado tarde.'
  const [day, time] = wanted.split('T')
  if (day > now.date) {
    if (!windowOn(rules, service, day, now)) return 'El restaurante cierra ese día.'
  } else {
    // a pause may be over by then
    const ahead = day < now.date ? 0 : Math.max(0, minutesOf(time) - minutesOf(now.time))
    // whether cards are taken is no longer the question: this one has been, or will be
    const closure = closureOf({ ...rules, config_impresoras: {}, es_demo: true }, service, {
      now: ahead ? { ...now, time } : now,
      instant: Date.now() + ahead * 60_000,
      takesTrialCards: true,
    })
    if (closure) return closure
    const lately = momentOf(new Date(Date.now() - patience), rules.zona_horaria)
    if (!datos_cliente.hora_recogida && opensAgain(rules, service, now) && opensAgain(rules, service, lately))
      return 'La cocina ha cerrado.'
  }
  // the hours may have changed, or the last till been closed early
  if (datos_cliente.hora_recogida && !isServedAt(rules, service, day, time))
    return `A las ${time} el restaurante ya no sirve pedidos.`
  const ids = items.map(({ producto_id }) => producto_id)
  const products = await readProducts(query, restaurant, ids)
  const gone = items.find(
    ({ producto_id }) => !products.some(({ id, is_offered }) => is_offered && id === producto_id),
  )
  return gone ? `«${gone.nombre}» se ha agotado.` : null
}
