/** Reads and checks what the web page sends of an order, and makes the order of it. */
import {
  type DeliveryZone,
  distanceKm,
  findZoneForDistance,
  type Place,
  pointOf,
  withHouse,
} from '../../domain/delivery.ts'
import { guestLine } from '../../domain/guest-lines.ts'
import type { BodyOf } from '../../domain/http-functions/index.ts'
import { roundMoney, sumMoney } from '../../domain/money.ts'
import type { CustomerBag, OrderLine } from '../../domain/orders/order-line.ts'
import type { FiscalSettings } from '../../domain/settings.ts'
import { momentOf } from '../../domain/wall-clock.ts'
import {
  closureOf,
  feeOf,
  isForSale,
  isServed,
  isSwitchedOn,
  leastOrderOf,
  mostCashback,
  opensAgain,
  type WebRules,
  wrongTime,
} from '../../domain/web-orders.ts'
import type { Query } from './database/index.ts'
import { RequestError } from './errors.ts'
import { inOneLine, readable } from './guest-texts.ts'
import { emailOf } from './sign-in/requests.ts'
import { patience, readProducts, readRules, serviceOf, type WebOrder } from './web-orders.ts'

/**
 * Turns what the web page sends into an order that the restaurant can work with, or into a refusal
 * the guest can read. `readOrder` comes first and looks at the texts alone; `workOut` takes its
 * result and checks it against the database. Prices, points, times and delivery fee are worked out
 * anew, and what the page claimed serves to notice that something has changed since. Such refusals
 * carry the code `changed`.
 */
export type AskedOrder = ReturnType<typeof readOrder>

export interface Member {
  id: string
  puntos: number
  saldo_cashback: number
}

/**
 * The most characters per field. `fecha` and `hora` have just the room for a date with dashes and
 * for hours and minutes.
 */
const longest = {
  nombre: 100,
  telefono: 40,
  email: 254,
  direccion: 200,
  cp: 10,
  numero: 10,
  piso: 20,
  notas_reparto: 240,
  fecha: 10,
  hora: 5,
}

/** `changed` tells the page that its menu or its hours are no longer the restaurant's. */
export const refused = (message: string, code: 'invalid_order' | 'changed' = 'invalid_order') =>
  new RequestError(409, code, message)

/** The order's texts as they may stand on the restaurant's screens. */
export function readOrder(asked: BodyOf<'create-order-payment'>) {
  // A missing field counts as empty; whether it is required is decided further down. Text that is
  // too long is refused rather than cut. Only the notes for the rider skip `inOneLine`.
  const text = (name: keyof typeof longest) => {
    const given = readable(asked[name] ?? '', longest[name])
    if (given === null) throw refused('Alguno de los datos es demasiado largo.')
    return name === 'notas_reparto' ? given : inOneLine(given)
  }
  // The spread comes first, so the cleaned texts replace the raw ones. A new text field of the
  // page would slip through as it was sent until it is listed here.
  const read = {
    ...asked,
    nombre: text('nombre'),
    telefono: text('telefono'),
    direccion: text('direccion'),
    cp: text('cp'),
    numero: text('numero'),
    piso: text('piso'),
    notas_reparto: text('notas_reparto'),
    fecha: text('fecha'),
    hora: text('hora'),
  }
  // A day that does not exist gives either an invalid date, whose `toJSON` is null, or another
  // day. Neither equals what was sent, so both are turned down. An empty date or time is fine:
  // that is an order for as soon as possible.
  const isUnderstood =
    (!read.hora || /^([01]\d|2[0-3]):[0-5]\d$/.test(read.hora)) &&
    (!read.fecha || new Date(read.fecha).toJSON()?.slice(0, 10) === read.fecha) &&
    (read.lugar?.length ?? 0) <= 300
  if (!isUnderstood) throw new RequestError(400, 'not_understood', 'El pedido no se entiende.')
  if (!read.items.length) throw refused('Tu carrito está vacío.')
  // Both limits are 100, for the lines and for the pieces within each line, not for the pieces of
  // the whole order.
  if (read.items.length > 100 || read.items.some(({ cantidad }) => cantidad > 100))
    throw refused('Es un pedido muy grande. Llama al restaurante, por favor.')
  if (!read.nombre || !read.telefono) throw refused('Nombre y telefono son obligatorios')
  return { ...read, email: emailOf(text('email')) }
}

/**
 * Looked up by whoever calls `workOut`; the page's own word is not taken for it.
 */
interface Known {
  /** The club member who is signed in. */
  member: Member | null
  /** The maps service's data of the chosen address. */
  place: Place | null
  takesTrialCards: boolean
}

/** The order as the restaurant gets it, or a refusal in words for the guest. */
export async function workOut(
  query: Query,
  asked: AskedOrder,
  { member, place, takesTrialCards }: Known,
): Promise<WebOrder> {
  // Refusals come from the general to the particular: restaurant, opening, products, points,
  // cashback, and last time and address. The guest hears of the first that applies.
  const rules = await readRules(query, asked.local_id)
  if (!rules) throw refused('Este restaurante ya no acepta pedidos.')
  const service = serviceOf(asked.tipo)
  const now = momentOf(new Date(), rules.zona_horaria)
  const closure = closureOf(rules, service, { now, instant: Date.now(), takesTrialCards })
  if (closure) throw refused(closure)

  const { moneda: currency = 'EUR', moneda_decimales: decimals = 2 } = rules.config_fiscal as FiscalSettings
  const items = await linesOf(query, asked, decimals)
  const products = sumMoney(
    items.map(({ precio_unitario = 0, cantidad = 1 }) => precio_unitario * cantidad),
    decimals,
  )
  // Adds up the rewards of the whole order, as each line is only checked for its own cost. With
  // 100 points, two rewards of 60 pass one by one and fail here with 120. Without a member the
  // balance is 0.
  const points = items.reduce((sum, { puntos_canjeados = 0 }) => sum + puntos_canjeados, 0)
  if (points > (member?.puntos ?? 0))
    throw refused(
      `Te faltan puntos para canjear estos productos. Tienes ${member?.puntos ?? 0} y necesitas ${points}.`,
      'changed',
    )
  // Anything that is no number, and anything below zero, becomes 0. An amount above the limit is
  // refused and not lowered, since the guest would otherwise pay more than the page showed.
  const cashback = roundMoney(Math.max(0, Number(asked.cashback) || 0), decimals)
  if (cashback > mostCashback(member?.saldo_cashback ?? 0, products, currency))
    throw refused('Tu saldo de cashback ha cambiado. Elige otra vez cuánto usar.', 'changed')

  // A signed-in member goes first. Otherwise one is looked for only if the guest asked to collect
  // points; such a member earns, but points and cashback can be spent only when signed in.
  return {
    tipo: asked.tipo,
    items,
    cliente_id: member?.id ?? (asked.sumar_puntos ? await findMember(query, asked) : null),
    datos_cliente: {
      nombre: asked.nombre,
      telefono: asked.telefono,
      email: asked.email,
      canal_reparto: 'web',
      canal_nombre: 'Web',
      tiempo_preparacion_min: rules.tiempo_preparacion_min,
      ...timeOf(rules, asked),
      ...(points > 0 && { puntos_consumidos: points }),
      ...(cashback > 0 && { cashback_consumido: cashback }),
      ...(asked.tipo === 'Domicilio' && (await deliveryOf(query, rules, asked, place, products))),
    },
  }
}

/**
 * Makes each line from the product as the database has it now. The page gives product, quantity
 * and the state it showed; no price is taken from it.
 */
async function linesOf(query: Query, asked: AskedOrder, decimals: number): Promise<OrderLine[]> {
  const ids = asked.items.map(({ producto_id }) => producto_id)
  const products = await readProducts(query, asked.local_id, ids)
  const creado_el = new Date().toISOString()
  // Without `puntos` the limit is infinite, so a page that did not send the cost it showed accepts
  // the present one.
  return asked.items.map(({ producto_id, cantidad, es_canje, opciones, puntos = Infinity }) => {
    const product = products.find(({ id }) => id === producto_id)
    if (product && !product.is_offered) throw refused(`«${product.nombre}» se ha agotado.`, 'changed')
    const choice = { producto_id, opciones: [], nota: '', cantidad }
    const line = guestLine(choice, product, product?.groups ?? [], decimals)
    if (line.refusal !== null || !product) throw refused(line.refusal ?? '', 'changed')
    const { notas, precio_unitario = 0 } = line.ordered
    // Compared only if the page sent the options: two of them, A and B, have to match the notes "A
    // | B".
    if (opciones && opciones.join(' | ') !== notas)
      throw refused(`«${product.nombre}» ha cambiado. Mira cómo viene ahora.`, 'changed')
    if (es_canje !== true) {
      if (!isForSale({ precio_base: precio_unitario }))
        throw refused(`«${product.nombre}» ya no se vende aquí.`, 'changed')
      return { ...line.ordered, creado_el }
    }
    const { es_premio, puntos_coste } = product
    if (!es_premio || !puntos_coste) throw refused(`«${product.nombre}» ya no es un premio.`, 'changed')
    // Only a higher cost is refused. If the page showed 100 and it is 80 now, the line passes and
    // takes 80.
    if (puntos_coste > puntos)
      throw refused(`«${product.nombre}» cuesta ahora ${puntos_coste} puntos.`, 'changed')
    // The reward costs no money, so it adds nothing to the sum or towards the minimum for
    // delivery. Its points count per piece: 2 pieces at 50 are 100.
    return {
      ...line.ordered,
      creado_el,
      nombre: `${product.nombre} 🎁`,
      precio_unitario: 0,
      notas: [`🎁 Canjeado por ${puntos_coste} puntos`, notas].filter(Boolean).join(' | '),
      es_canje: true,
      puntos_canjeados: puntos_coste * cantidad,
    }
  })
}

/** With `hora_recogida` it waits for its time, like every order that is taken for later. */
function timeOf(rules: WebRules, { tipo, fecha, hora, abre }: AskedOrder): CustomerBag {
  const service = serviceOf(tipo)
  // Times are measured from a little while ago, so an order that was still possible when the guest
  // began is not lost on the way.
  const lately = momentOf(new Date(Date.now() - patience), rules.zona_horaria)
  if (!fecha && !hora) {
    const next = opensAgain(rules, service, momentOf(new Date(), rules.zona_horaria))
    // with the last till closed nobody is there any more
    const isStillThere = !rules.caja_cerrada && !opensAgain(rules, service, lately)
    // An order for now stands if the kitchen is open, or if it closed within that while and the
    // page had announced no later day.
    if (!next || (!abre && isStillThere)) return { franja_horaria: 'asap' }
    // The guest must have seen the day on which the kitchen opens next. If it is the one the page
    // sent, the order waits until then; a missing or different day is refused.
    if (next.fecha !== abre)
      throw refused('La cocina ha cerrado. Mira para cuándo sería tu pedido.', 'changed')
    return { franja_horaria: 'asap', hora_recogida: `${next.fecha}T${next.hora}` }
  }
  // One of the two may be missing; it is then empty, and `wrongTime` gets to judge the pair.
  const chosen = { fecha: fecha ?? '', hora: hora ?? '' }
  const wrong = wrongTime(rules, service, chosen, lately)
  if (wrong) throw refused(wrong, 'changed')
  return {
    franja_horaria: 'programada',
    fecha_programada: chosen.fecha,
    hora_programada: chosen.hora,
    hora_recogida: `${chosen.fecha}T${chosen.hora}`,
  }
}

interface DeliveryConfig {
  delivery_lat: number | null
  delivery_lng: number | null
  zonas: DeliveryZone[]
}

/**
 * There are two ways: a restaurant with a position delivers by distance and zone, one without it
 * by postcode. The choice hangs on `from` throughout.
 */
async function deliveryOf(
  query: Query,
  rules: WebRules,
  asked: AskedOrder,
  place: Place | null,
  products: number,
): Promise<CustomerBag> {
  const { local_id, cp, numero, piso, notas_reparto } = asked
  const [config] = await query<DeliveryConfig>('select * from public.get_delivery_config($1::text::uuid)', [
    local_id,
  ])
  const from = config && pointOf(config)
  // it goes where the fee was worked out for, whatever else the page says
  const direccion = from ? place && withHouse(place.formatted, numero) : asked.direccion
  if (!direccion)
    throw refused(from ? 'Elige una dirección del desplegable de Google' : 'Falta la dirección de entrega')
  // Stays null without a position or a chosen address, and then the data on distance and zone is
  // left out below.
  const km = from && place ? distanceKm(from, place) : null
  const zone = findZoneForDistance(km, config?.zonas)
  if (from && !zone)
    throw refused(
      `Lo sentimos, no llegamos a esa dirección.${isSwitchedOn(rules, 'llevar') ? ' Prueba "Para Llevar" en su lugar.' : ''}`,
    )
  if (!from && !cp) throw refused('Introduce el código postal')
  if (!from && !isServed(rules, cp)) throw refused('No servimos en esa zona')
  const least = leastOrderOf(rules, 'domicilio', zone)
  const { moneda_simbolo: symbol, moneda_decimales: decimals } = rules.config_fiscal as FiscalSettings
  const money = (amount: number) => `${amount.toFixed(decimals ?? 2)}${symbol || '€'}`
  // The minimum is for the products alone, before the fee and before cashback. With 12 of 15 the
  // guest reads that 3.00 are missing.
  if (products < least)
    throw refused(`Faltan ${money(least - products)} para el mínimo (${money(least)})`, 'changed')
  // The distance is kept to the metre: 2.34567 km becomes 2.346. The postcode joins the address
  // only where no map service has written it.
  return {
    // riders and tickets show this one text
    direccion: [direccion, piso, from ? '' : cp].filter(Boolean).join(', '),
    cp,
    coste_envio: feeOf(rules, 'domicilio', zone, products),
    ...(piso && { piso }),
    ...(notas_reparto && { notas_reparto }),
    ...(zone &&
      place &&
      km !== null && {
        direccion_lat: place.lat,
        direccion_lng: place.lng,
        direccion_formato: direccion,
        direccion_km: Math.round(km * 1000) / 1000,
        zona_reparto: zone.id,
      }),
  }
}

/**
 * The guest is not told whether there is one. By telephone it is only whom the restaurant has entered: members with an account
 * write what they like on their card, and would earn with the orders of others.
 */
async function findMember(query: Query, { local_id, email, telefono }: AskedOrder) {
  // A match by email goes before one by telephone, and among equals the oldest entry wins. `nulls
  // last` is needed because PostgreSQL would put a comparison with a missing email first in
  // descending order. Numbers of four digits or fewer match nobody.
  const [member] = await query<{ id: string }>(
    `select id::text from public.clientes, private.phones_of($1::text::uuid) as phones, private.dialled($2, phones) as phone
     where local_id = $1::text::uuid
       and (email = $3 or auth_user_id is null and length(phone) > 4 and private.dialled(telefono, phones) = phone)
     order by email = $3 desc nulls last, creado_el limit 1`,
    [local_id, telefono, email],
  )
  return member?.id ?? null
}
