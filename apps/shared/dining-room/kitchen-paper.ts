/** Which printers of the kitchen have something to say of these orders, and what. */
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import type { Rows } from '../../../domain/rows.ts'
import { tableLabel } from '../../../domain/tables.ts'
import type { Part } from '../../../domain/tickets/document.ts'
import { kitchenNews } from '../../../domain/tickets/kitchen-news.ts'
import { serviceTime } from '../clock.ts'
import { tables } from './live.ts'
import { barPrinter, kitchenPrinter, printerStations, printersOf } from './printers.ts'
import { categoryOf, productWith, restaurant } from './restaurant.ts'

interface Addressed {
  /** "cocina", or the id of a station. */
  key: string
  address: string
  ticket: Part[]
}

/**
 * The kitchen's printer gets all of it, and each station that has a printer gets its dishes. The bar's printer stands in for the
 * kitchen's where there is no other. What has come out of one of them is not said there again.
 */
export function ticketsFor(orders: Rows['comandas'][], isAgain: boolean): Addressed[] {
  const stations = printerStations()
  const whole = kitchenPrinter() ?? (stations.length ? undefined : barPrinter())
  const printers = [
    ...(whole ? [{ key: 'cocina', address: whole, station: undefined, isFor: () => true }] : []),
    ...stations.map(({ id, address, nombre }) => ({
      key: id,
      address,
      station: nombre,
      isFor: (dish: OrderLine) => printersOf(dish).some(station => station.id === id),
    })),
  ]
  return printers.flatMap(({ key, address, ...printer }) => {
    const ticket = kitchenNews(
      orders.filter(({ impresa_en }) => !impresa_en.includes(key)),
      { ...printer, key, rank, numberOf, hasCopy: restaurant.printers.double_copy === true },
      new Date(serviceTime()),
      isAgain,
    )
    return ticket.length ? { key, address, ticket } : []
  })
}

function numberOf(id = '') {
  const table = tables.get(id)
  return table ? tableLabel(table) : '—'
}

const rank = (dish: OrderLine) =>
  categoryOf(productWith(dish.producto_id)?.categoria_id ?? dish.categoria_id ?? null)?.orden_impresion ?? 99
