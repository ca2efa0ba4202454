/** The dishes that wait at the pass in the whole restaurant, by the table or customer they are for. */
import { groupBy } from '../group-by.ts'
import type { CustomerBag, OrderLine } from './order-line.ts'
import { quantityOf } from './prices.ts'
import { isToBeChosen } from './readers.ts'
import { type SeenLine, seenDishes } from './seen-line.ts'
import { stateOf } from './states.ts'

export interface WaitingDish extends SeenLine {
  orderId: string
  /** The table's number, or who takes the order along. */
  label: string
}

interface PassOrder {
  id: string
  mesa_id: string | null
  tipo?: string | null
  datos_cliente?: CustomerBag | null
  items: OrderLine[]
}

interface PassTable {
  id: string
  numero_mesa: string | null
}

/** Paid dishes are carried out as well, also when others sit at their table by now. */
export function dishesAtPass(orders: PassOrder[], tables: PassTable[]): WaitingDish[] {
  const waiting = orders.flatMap(order => {
    const dishes = seenDishes(order.items).filter(
      ({ line }) => stateOf(line) === 'en_pase' && !isToBeChosen(line),
    )
    const table = tables.find(one => one.id === order.mesa_id)
    return dishes.length
      ? { order, dishes, isAtTable: !!table?.numero_mesa, label: labelOf(order, table) }
      : []
  })
  const isAlone = (label: string) => waiting.filter(other => other.label === label).length === 1
  return waiting.flatMap(({ order: { id }, dishes, isAtTable, label }) => {
    // two customers of one name have a bag each: by this number the kitchen knows them, too
    const whose = isAtTable || isAlone(label) ? label : `${label} #${id.slice(-4)}`
    return dishes.map(seen => ({ ...seen, orderId: id, label: whose }))
  })
}

/** How many plates are to be carried: a line may stand for several. */
export const platesOf = (dishes: WaitingDish[]) =>
  dishes.reduce((plates, { line }) => plates + quantityOf(line), 0)

function labelOf(order: PassOrder, table?: PassTable) {
  if (table?.numero_mesa) return table.numero_mesa
  const name = order.datos_cliente?.nombre
  if (order.tipo === 'Domicilio') return name ? `Domicilio (${name})` : 'Domicilio'
  if (order.tipo === 'Para Llevar') return name ? `Llevar (${name})` : 'Para Llevar'
  return name || '?'
}

export interface WaitingGroup {
  label: string
  dishes: WaitingDish[]
}

type ByLabel = (one: string, other: string) => number

/** One group a table or customer: tables by their number, the others by name. */
export function groupsAtPass(dishes: WaitingDish[], inOrder: ByLabel = byTableNumber): WaitingGroup[] {
  return [...groupBy(dishes, ({ label }) => label)]
    .map(([label, ofLabel]) => ({ label, dishes: ofLabel }))
    .sort((a, b) => inOrder(a.label, b.label))
}

const byTableNumber: ByLabel = (a, b) => {
  const numbers = [Number.parseInt(a, 10), Number.parseInt(b, 10)]
  return numbers.some(Number.isNaN) ? a.localeCompare(b, 'es') : numbers[0] - numbers[1]
}

/** Tables by their number, then the others as they have ordered. */
export const numbersFirst: ByLabel = (a, b) => placeOf(a) - placeOf(b)

const placeOf = (label: string) => (/^\d+$/.test(label) ? Number(label) : Number.MAX_SAFE_INTEGER)
