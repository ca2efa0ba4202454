/** Which tickets the kitchen gets of an order, and at which printers: what its paper does not say yet. */

import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { newsBetween, type PaperNews } from '../../../domain/orders/paper.ts'
import { courseOf } from '../../../domain/orders/readers.ts'
import type { Rows } from '../../../domain/rows.ts'
import { tableLabel } from '../../../domain/tables.ts'
import { cancelTicket, movedTicket } from '../../../domain/tickets/cancel-ticket.ts'
import type { Part } from '../../../domain/tickets/document.ts'
import {
  dishesOfOrder,
  type KitchenTicket,
  kitchenTicket,
  kitchenTicketCopy,
} from '../../../domain/tickets/kitchen-tickets.ts'
import { serviceTime } from '../clock.ts'
import { tables } from './live.ts'
import { barPrinter, kitchenPrinter, printerStations, printersOf } from './printers.ts'
import { categoryOf, productWith, restaurant } from './restaurant.ts'

type Order = Rows['comandas']

interface Addressed {
  /** "cocina", or the id of a station. */
  key: string
  address: string
  ticket: Part[]
}

/**
 * The kitchen's printer gets all of it, and each station that has a printer gets its dishes. The bar's printer stands in for the
 * kitchen's where there is no other. With `isAgain` all that is still to be cooked of a table stands on one ticket.
 */
export function ticketsFor(orders: Order[], isAgain: boolean): Addressed[] {
  const stations = printerStations()
  const whole = kitchenPrinter() ?? (stations.length ? undefined : barPrinter())
  const out = orders.flatMap(({ impresa_en }) => impresa_en)
  const places = [
    ...(whole ? [{ key: 'cocina', address: whole, station: undefined, isFor: () => true }] : []),
    ...stations.map(station => ({
      key: station.id,
      address: station.address,
      station: station.nombre,
      isFor: (dish: OrderLine) => printersOf(dish).some(({ id }) => id === station.id),
    })),
  ]
  return places
    .filter(({ key }) => !out.includes(key))
    .map(({ key, address, station, isFor }) => ({
      key,
      address,
      ticket: isAgain
        ? onceMore(orders, station, isFor)
        : orders.flatMap(order => newsOf(order, station, isFor)),
    }))
    .filter(({ ticket }) => ticket.length)
}

type IsFor = (dish: OrderLine) => boolean

/** The dishes as the ticket is to tell of them, whatever has become of them since. */
const told = (lines: OrderLine[], news?: PaperNews) =>
  lines.flatMap(line => {
    const said = line.en_impresora
    const isMeant = said && (!news || newsBetween(line.papel, said).includes(news))
    return isMeant ? { ...line, estado_item: said.dice } : []
  })

function newsOf(order: Order, station: string | undefined, isFor: IsFor): Part[] {
  const now = new Date(serviceTime())
  const of = (news: PaperNews) => told(order.items, news).filter(isFor)
  const [gone, moved, started, fresh] = [of('cancelado'), of('otra_mesa'), of('marcha'), of('nuevo')]
  const common = {
    order,
    station,
    table: labelOf(order.mesa_id),
    rank: rankOf,
    mayBeOut: order.impresion_dudosa,
  }
  const from = moved[0]?.papel?.mesa ?? null
  return [
    ...(gone.length ? cancelTicket(placeOf(order), gone, now) : []),
    ...(moved.length ? movedTicket(labelOf(from), common.table, moved, now) : []),
    ...(started.length ? withCopy({ ...common, dishes: started, banner: startsOf(started) }) : []),
    ...(fresh.length
      ? withCopy({
          ...common,
          dishes: dishesOfOrder(fresh),
          ...(order.items.some(({ papel }) => papel) && { banner: 'AÑADIDO' }),
        })
      : []),
  ]
}

function onceMore(orders: Order[], station: string | undefined, isFor: IsFor): Part[] {
  const [order] = orders
  const dishes = dishesOfOrder(orders.flatMap(({ items }) => told(items))).filter(isFor)
  if (!dishes.length) return []
  const title = 'REENVIO COMANDA'
  return kitchenTicket({
    ...{ order, station, title, dishes, table: labelOf(order.mesa_id), rank: rankOf },
    ...(station && { banner: title }),
  })
}

function startsOf(dishes: OrderLine[]) {
  const courses = [...new Set(dishes.map(courseOf))]
  return courses.length === 1 && courses[0] ? `MARCHAR ${courses[0]}.º PASE` : 'MARCHAR'
}

const withCopy = (ticket: KitchenTicket) => [
  ...kitchenTicket(ticket),
  ...(restaurant.printers.double_copy === true ? kitchenTicketCopy(ticket) : []),
]

function labelOf(table: string | null) {
  const known = tables.get(table)
  return known ? tableLabel(known) : '—'
}

const placeOf = ({ id, tipo, mesa_id }: Order) =>
  tipo === 'Mesa'
    ? `MESA ${labelOf(mesa_id)}`
    : `${tipo === 'Domicilio' ? 'DOMICILIO' : 'LLEVAR'} #${id.slice(-4).toUpperCase()}`

const rankOf: KitchenTicket['rank'] = dish =>
  categoryOf(productWith(dish.producto_id)?.categoria_id ?? dish.categoria_id ?? null)?.orden_impresion ?? 99
