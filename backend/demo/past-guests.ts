/** The guests of a day that is over: what they had, when they paid and how. */
import { sumMoney } from '../../domain/money.ts'
import type { CustomerBag, OrderLine } from '../../domain/orders/order-line.ts'
import { totalOf } from '../../domain/orders/prices.ts'
import type { Day } from './clock.ts'
import { channelOf, zoneId } from './deliveries.ts'
import type { Dice } from './dice.ts'
import { tables } from './floor.ts'
import { aMeal, aMealToCarry, menusOfTheDay, someTapas } from './meals.ts'
import { some } from './orders.ts'
import { idOf } from './rows.ts'

/** One order with its payment. Hours are minutes after midnight. */
export interface Bill {
  /**
   * Decides which other fields are filled: `mesa` belongs to 'Mesa', and the address and rider in
   * `cliente` to 'Domicilio'.
   */
  tipo: 'Mesa' | 'Para Llevar' | 'Domicilio'
  mesa?: string
  /**
   * Hours are written as fractions and multiplied by 60, so 13.25 is minute 795, a quarter past
   * one.
   */
  pedido: number
  /**
   * Later than `pedido` in every kind of bill; for a table it is also the minute until which the
   * table is taken.
   */
  cobrado: number
  metodo: string
  items: OrderLine[]
  cliente: CustomerBag
  /** Left on the table. */
  propina?: number
  /** Paid, then changed: what is left of it is charged anew, and nothing is left of a cancelled one. */
  cambio?: { hora: number; motivo: string; items: OrderLine[] }
}

/** How many are paid on each day from Sunday to Saturday. */
const billsOn = [15, 7, 7, 8, 11, 16, 19]

const hour = 60
/**
 * Weekdays count from Sunday as 0, the same order as `billsOn`.
 */
const monday = 1
const sunday = 0

export const cashierOn = ({ weekday }: Day) =>
  weekday === sunday || weekday === monday ? 'Álvaro Prieto' : 'Carmen Vidal'

/**
 * `roll(n)` has to give a whole number from 0 to n - 1, as its results are used directly as places
 * in lists. The number of bills is an upper limit: a party that finds no table comes back as null
 * and is filtered out.
 */
export function guestsOf(day: Day, roll: Dice): Bill[] {
  // For each table, the minute when its last bill was paid. It is made anew for each day and
  // shared by all calls of `atTable`, which read and update it.
  const takenUntil = new Map<string, number>()
  return Array.from({ length: billsOn[day.weekday] }, () => {
    // 0 is a pick-up, 1 a delivery, and the other six results are guests at a table.
    const kind = roll(8)
    const isLunch = roll(9) < 4
    if (kind === 0) return pickUp(roll, isLunch)
    if (kind === 1) return delivery(day, roll, isLunch)
    return atTable(day, roll, isLunch, takenUntil)
  }).filter(bill => bill !== null)
}

/**
 * 0 to 2 pay in cash and 3 with Bizum; 4 to 9 fall outside the list and so pay by card.
 */
const method = (roll: Dice) =>
  ['Efectivo', 'Efectivo', 'Efectivo', 'Bizum'][roll(10)] ?? 'Tarjeta (Datáfono Banco)'

function atTable(day: Day, roll: Dice, isLunch: boolean, takenUntil: Map<string, number>): Bill | null {
  const guests = [2, 2, 2, 3, 4, 4, 5, 6][roll(8)]
  const isQuick = roll(4) === 0
  // A quick visit starts from 12:00 or 19:00 with up to 69 minutes added; a full meal from 13:15
  // up to 15:24, or from 20:30 up to 22:14.
  const pedido = isQuick
    ? (isLunch ? 12 : 19) * hour + roll(70)
    : (isLunch ? 13.25 : 20.5) * hour + roll(isLunch ? 130 : 105)
  const cobrado = pedido + (isQuick ? 25 + roll(25) : 58 + roll(35))
  // A table must be big enough and paid for before the new order. Bills are not made in order of
  // time, so a table that already has a dinner is refused for lunch too; in return, two bills of
  // one table never overlap.
  const free = tables.filter(({ number, seats }) => seats >= guests && (takenUntil.get(number) ?? 0) < pedido)
  if (!free.length) return null
  const mesa = free[roll(free.length)].number
  takenUntil.set(mesa, cobrado)

  // Monday to Friday. Set menus of the day are served just then, at lunch, and to about half of
  // the parties that do not come for tapas.
  const isWorkday = day.weekday !== sunday && day.weekday < 6
  const items = isQuick
    ? someTapas(roll, guests)
    : isLunch && isWorkday && roll(2)
      ? menusOfTheDay(roll, guests)
      : aMeal(roll, guests)
  // A roll of 0 out of 20 adds the discount line, and 0 out of 5 leaves a tip of 1 to 5.
  return {
    tipo: 'Mesa',
    mesa,
    pedido,
    cobrado,
    metodo: method(roll),
    items: roll(20) ? items : [...items, discount(items)],
    cliente: { comensales: guests, creado_por: isLunch ? 'Nadia Benali' : 'Lucía Romero' },
    propina: roll(5) ? undefined : 1 + roll(5),
  }
}

/**
 * A discount is a line with a negative price, so the total needs no special case: on items worth
 * 60 it is -6. It has no product, category or station.
 */
const discount = (items: OrderLine[]): OrderLine => ({
  nombre: 'Descuento: -10%',
  cantidad: 1,
  precio_unitario: sumMoney([-totalOf(items) / 10]),
  es_descuento: true,
  estado_item: 'servido',
})

const customers = [
  ['Marta Gil', '600 000 311'],
  ['Óscar Luna', '600 000 312'],
  ['Inés Robles', '600 000 321'],
  ['Pablo Cano', '600 000 322'],
  ['Teresa Vidal', '600 000 323'],
]

function pickUp(roll: Dice, isLunch: boolean): Bill {
  const pedido = (isLunch ? 13 : 20.25) * hour + roll(120)
  const [nombre, telefono] = customers[roll(customers.length)]
  return {
    tipo: 'Para Llevar',
    pedido,
    cobrado: pedido + 18 + roll(15),
    metodo: method(roll),
    items: aMealToCarry(roll),
    cliente: { nombre, telefono, creado_por: 'Caja' },
  }
}

const streets = [
  { direccion: 'Calle Ancha 41, 2.º B', direccion_km: 0.4, zona: 'Centro', coste_envio: 2 },
  { direccion: 'Plaza del Cabildo 5, 1.º', direccion_km: 0.6, zona: 'Centro', coste_envio: 2 },
  { direccion: 'Avenida de la Playa 8, bajo', direccion_km: 1.3, zona: 'Playa', coste_envio: 3.5 },
]

function delivery(day: Day, roll: Dice, isLunch: boolean): Bill {
  const pedido = (isLunch ? 13 : 20.25) * hour + roll(120)
  const handedOver = pedido + 32 + roll(18)
  const [nombre, telefono] = customers[roll(customers.length)]
  // `zona` is kept out of the address because the bag carries the zone's id instead of its name.
  const { zona, ...address } = streets[roll(streets.length)]
  const items = aMealToCarry(roll)
  const channel = channelOf(roll(3) ? 'Teléfono' : 'Plataforma')
  // Cash is possible just where the restaurant itself collects the money; a platform order is paid
  // to the platform.
  const isCash = channel.tipo_cobro === 'directo' && roll(2) === 0
  // the manager takes the bike on the rider's day off
  const rider = day.weekday === monday ? 'Rocío Benítez' : 'Iván Soto'
  // A channel without a commission counts as 0 per cent. On items worth 40, 15 per cent gives a
  // fee of 6 and 34 for the restaurant. The delivery charge is in neither figure.
  const fee = sumMoney([(totalOf(items) * (channel.comision_pct ?? 0)) / 100])
  // The times follow one another: accepted after 6 minutes, collected after 21, and handed over
  // after 32 at the earliest.
  return {
    tipo: 'Domicilio',
    pedido,
    // the rider brings the cash back
    cobrado: isCash ? handedOver + 12 : handedOver,
    metodo: channel.tipo_cobro === 'plataforma' ? 'Plataforma' : isCash ? 'Efectivo' : 'Bizum',
    items,
    cliente: {
      nombre,
      telefono,
      creado_por: 'Caja',
      ...address,
      zona_reparto: zoneId(zona),
      ...channel,
      comision_importe: fee,
      neto_restaurante: sumMoney([totalOf(items), -fee]),
      repartidor_nombre: rider,
      repartidor_id: idOf('employee', rider),
      estado_reparto: 'en_camino',
      hora_aceptacion: day.at(pedido + 6),
      recogido_el: day.at(pedido + 21),
      entregado_el: day.at(handedOver),
      cobrado_por_rider: isCash,
    },
  }
}

/**
 * Ordered at 20:30 and paid at 20:33, so that both changes below, at 21:00 and at 20:45, come
 * after the payment.
 */
const paidAtOnce = {
  tipo: 'Para Llevar' as const,
  pedido: 20.5 * hour,
  cobrado: 20.5 * hour + 3,
  metodo: 'Tarjeta (Datáfono Banco)',
  cliente: { nombre: 'Inés Robles', telefono: '600 000 321', creado_por: 'Caja' },
}
/**
 * Both bills share these line objects, and `rice` stands in the corrected items too, so they must
 * not be changed in place. They are made as the module loads, and a dish renamed in the menu makes
 * that load throw.
 */
const [rice, croquettes] = [some(2, 'Arroz negro'), some(1, 'Croquetas de jamón')]

/** The money went back: the customer did not come. */
export const regretted: Bill = {
  ...paidAtOnce,
  items: [rice, croquettes],
  cambio: { hora: 21 * hour, motivo: 'Pedido cancelado', items: [] },
}

/** The croquettes were sold out: the ticket was corrected. */
export const corrected: Bill = {
  ...paidAtOnce,
  items: [rice, croquettes],
  cambio: { hora: 20.75 * hour, motivo: 'Cambio del pedido', items: [rice] },
}
