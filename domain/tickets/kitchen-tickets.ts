/** The tickets from which the kitchen cooks: one with all that is new, and one for each station with its dishes. */
import type { CustomerBag, OrderLine } from '../orders/order-line.ts'
import { notesOfOrder } from '../orders/readers.ts'
import { blank, cut, feed, line, type Part, rule, wrap } from './document.ts'
import {
  columns,
  dishesByCourse,
  dishesForCooks,
  doubt,
  large,
  type Rank,
  small,
  tall,
} from './kitchen-dishes.ts'
import { placeOf } from './pass-tickets.ts'
import { capitals, dayAndTime, hourAndMinutes } from './texts.ts'

export interface KitchenOrder {
  id: string
  tipo: string
  creado_el: string
  urgente: boolean
  notas_pedido: string | null
  datos_cliente: CustomerBag
}

export const newOrder = 'NUEVA COMANDA'

export interface KitchenTicket {
  /** `newOrder`, or what else the kitchen has to do: "AÑADIDO", "MARCHAR 2.º PASE". */
  title: string
  /** The orders of one table, or one that is taken along, each with what the ticket tells of it. */
  orders: { order: KitchenOrder; dishes: OrderLine[] }[]
  /** The table's number. */
  table: string
  /** Since when the kitchen should know. */
  since: Date
  /** Whose dishes these are; without it the ticket is for the whole kitchen. */
  station?: string
  rank: Rank
  mayBeOut: boolean
}

export const kitchenTicket = (ticket: KitchenTicket) =>
  written(ticket, '', dishes => dishesForCooks(dishes, ticket.rank))

/** The second copy, for whoever brings the courses together. */
export const kitchenTicketCopy = (ticket: KitchenTicket) => written(ticket, 'DOBLE COPIA ', dishesByCourse)

const written = (ticket: KitchenTicket, before: string, write: (dishes: OrderLine[]) => Part[]): Part[] => [
  ...head(ticket, before),
  ...ticket.orders.flatMap(({ order, dishes }) => [
    ...(ticket.orders.length > 1
      ? [line(` PEDIDO ${hourAndMinutes(new Date(order.creado_el))} `, tall)]
      : []),
    line(senderOf(order), { ...small, font: 'b' }),
    rule('-', columns, small),
    ...write(dishes),
    ...notes(order),
    ...(ticket.orders.length > 1 ? [rule('-', columns, small)] : []),
  ]),
  feed(5),
  cut(),
]

const senderOf = ({ datos_cliente }: KitchenOrder) =>
  (datos_cliente.creado_por || 'Cajero/Cliente').slice(0, 25)

function notes(order: KitchenOrder): Part[] {
  const note = notesOfOrder(order)
  return note
    ? [
        feed(1),
        line(' NOTAS DEL PEDIDO ', { align: 'left', reverse: true }),
        ...wrap(note, columns).map(text => line(text, { ...tall, reverse: false })),
      ]
    : []
}

// ---------------------------------------------------------------- whose they are

function head({ title, orders, table, since, station, mayBeOut }: KitchenTicket, before: string): Part[] {
  const [{ order }] = orders
  const isNew = title === newOrder
  const name = station ? capitals(station) : isNew ? title : ''
  return [
    ...(before || name ? [line(`  ${before}${name}  `, { align: 'center', reverse: true })] : []),
    blank({ reverse: false }),
    feed(1),
    ...(isNew ? [] : [line(` ${title} `, { ...large(2), reverse: true })]),
    ...doubt(mayBeOut),
    ...(orders.some(one => one.order.urgente) ? [line(' ¡URGENTE! ', { ...large(3), reverse: true })] : []),
    ...(placeOf(order) === 'table'
      ? [rule('-', columns, small), ...placeLines(order, table), line(hourAndMinutes(since), large(2, false))]
      : [...placeLines(order, table), ...customerLines(order)]),
  ]
}

/** By these words the cook knows a ticket among the others. */
export function placeLines(order: KitchenOrder, table: string): Part[] {
  if (placeOf(order) === 'table') return [line(`MESA ${table}`, large(3))]
  const { canal_nombre, codigo_pedido, nombre } = order.datos_cliente
  const code = codigo_pedido?.trim()
  const name = nombre?.trim()
  return [
    line(placeOf(order) === 'delivery' ? 'DOMICILIO' : 'PARA LLEVAR', large(3)),
    feed(1),
    ...(canal_nombre?.trim() ? [line(capitals(canal_nombre.trim()), large(2))] : []),
    ...(code
      ? [
          line('CÓDIGO PEDIDO', { ...small, align: 'center', font: 'b' }),
          line(capitals(code.slice(0, 14)), large(3)),
          feed(1),
        ]
      : []),
    ...(name && name !== code ? [line(capitals(name.slice(0, 18)), large(2)), feed(1)] : []),
    // nobody's name: as on the till's board and on the bag
    ...(name || code ? [] : [line(`#${capitals(order.id.slice(-4))}`, large(3)), feed(1)]),
  ]
}

function customerLines({ creado_el, datos_cliente: { telefono, hora_recogida } }: KitchenOrder): Part[] {
  return [
    ...(telefono?.trim() ? [line(`Tel: ${telefono.trim()}`, { ...tall, align: 'center' })] : []),
    ...(hora_recogida
      ? [line(`RECOGER: ${dayAndTime(hora_recogida)}`, { ...tall, align: 'center', em: true })]
      : []),
    rule('-', columns, small),
    line(`Hora pedido: ${hourAndMinutes(new Date(creado_el))}`, small),
  ]
}
