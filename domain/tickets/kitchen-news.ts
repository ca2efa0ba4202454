/**
 * The ticket of one kitchen printer for the orders of a table, or for one that is taken along: each dish that is marked for it
 * (`en_impresora`), beside what paper has said of it. First what is to be stopped, then where the rest goes, then what to cook.
 */
import { groupBy } from '../group-by.ts'
import type { OrderLine } from '../orders/order-line.ts'
import { newsBetween, type PaperNews, toldAt } from '../orders/paper.ts'
import { courseOf, dishesOf } from '../orders/readers.ts'
import { cancelTicket, movedTicket, notesTicket } from './changed-dishes.ts'
import type { Part } from './document.ts'
import { dishesOfOrder, type Rank } from './kitchen-dishes.ts'
import {
  type KitchenOrder,
  type KitchenTicket,
  kitchenTicket,
  kitchenTicketCopy,
  newOrder,
  placeLines,
} from './kitchen-tickets.ts'

export interface PrintedOrder extends KitchenOrder {
  items: OrderLine[]
  sin_papel_desde: string | null
  impresion_dudosa: boolean
}

export interface KitchenPrinter {
  /** "cocina", or the id of a station. */
  key: string
  station?: string
  /** Whether the dish is cooked where it prints. */
  isFor: (dish: OrderLine) => boolean
  rank: Rank
  /** A table's number. */
  numberOf: (table: string | undefined) => string
  /** Tickets from which dishes are cooked come twice. */
  hasCopy: boolean
}

/** With `isAgain` all that is to be cooked stands on one ticket, whatever paper has said of it. */
export function kitchenNews(
  orders: PrintedOrder[],
  printer: KitchenPrinter,
  now: Date,
  isAgain: boolean,
): Part[] {
  const told = orders.flatMap(order => toldOf(order, printer.key)).filter(({ dish }) => printer.isFor(dish))
  const having = (news: PaperNews) => told.filter(one => one.news.includes(news))
  const ticket = (title: string, dishes: Told[], since = now) =>
    dishes.length ? toCook(title, dishes, since, printer) : []
  const open = told.filter(({ dish }) => dish.estado_item !== 'cancelado')
  const started = having('marcha')
  // the ticket of a course that starts says them, too
  const noted = having('notas').filter(one => !started.includes(one))
  const fresh = (order: PrintedOrder) =>
    ticket(
      order.items.some(({ papel }) => toldAt(printer.key, papel)) ? 'AÑADIDO' : newOrder,
      having('nuevo').filter(one => one.order === order),
      new Date(order.sin_papel_desde ?? order.creado_el),
    )
  return [
    ...cancellations(having('cancelado'), printer, now),
    ...moves(having('otra_mesa'), printer, now),
    ...(isAgain
      ? ticket('REENVIO COMANDA', open)
      : [...newNotes(noted, printer, now), ...ticket(startOf(started), started), ...orders.flatMap(fresh)]),
  ]
}

interface Told {
  order: PrintedOrder
  /** As the ticket says it, whatever has become of it since. */
  dish: OrderLine
  news: PaperNews[]
  /** The table for which paper knows it, and the one for which it is told now. */
  from?: string
  to?: string
}

const toldOf = (order: PrintedOrder, printer: string): Told[] =>
  order.items.flatMap(line => {
    const said = line.en_impresora
    if (!said) return []
    const before = toldAt(printer, line.papel)
    const news = newsBetween(before, said)
    const dishes = said.dice === 'cancelado' ? dishesOf(line) : dishesOfOrder([line])
    return dishes.map(dish => ({
      order,
      dish: { ...dish, estado_item: said.dice },
      news,
      from: before?.mesa,
      to: said.mesa,
    }))
  })

const mayBeOut = (told: Told[]) => told.some(({ order }) => order.impresion_dudosa)

const dishesIn = (told: Told[]) => told.map(({ dish }) => dish)

/** The cook looks for the table that stands on the ticket of the dish. */
const byTable = (told: Told[]) => [...groupBy(told, ({ from = '' }) => from).values()]

const cancellations = (gone: Told[], { numberOf }: KitchenPrinter, now: Date) =>
  byTable(gone).flatMap(ofTable => {
    const [{ order, from }] = ofTable
    return cancelTicket(placeLines(order, numberOf(from)), dishesIn(ofTable), now, mayBeOut(ofTable))
  })

const moves = (moved: Told[], { numberOf }: KitchenPrinter, now: Date) =>
  byTable(moved).flatMap(ofTable => {
    const [{ from, to }] = ofTable
    return movedTicket(numberOf(from), numberOf(to), dishesIn(ofTable), now, mayBeOut(ofTable))
  })

const newNotes = (noted: Told[], { numberOf }: KitchenPrinter, now: Date) =>
  [...groupBy(noted, ({ order }) => order)].flatMap(([order, ofOrder]) =>
    notesTicket(order, numberOf(ofOrder[0].to), dishesIn(ofOrder), now, mayBeOut(ofOrder)),
  )

function startOf(started: Told[]) {
  const courses = [...new Set(dishesIn(started).map(courseOf))]
  return courses.length === 1 && courses[0] ? `MARCHAR ${courses[0]}.º PASE` : 'MARCHAR'
}

function toCook(title: string, told: Told[], since: Date, printer: KitchenPrinter): Part[] {
  const ticket: KitchenTicket = {
    title,
    since,
    station: printer.station,
    rank: printer.rank,
    table: printer.numberOf(told[0].to),
    orders: [...groupBy(told, ({ order }) => order)].map(([order, ofOrder]) => ({
      order,
      dishes: dishesIn(ofOrder),
    })),
    mayBeOut: mayBeOut(told),
  }
  return [...kitchenTicket(ticket), ...(printer.hasCopy ? kitchenTicketCopy(ticket) : [])]
}
