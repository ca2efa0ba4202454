/** Tables and rooms on the map, at a glance. */
import type { Currency } from '../../../domain/countries.ts'
import { roundMoney } from '../../../domain/money.ts'
import { isOwed, unitPrice } from '../../../domain/orders/prices.ts'
import { isToBeChosen } from '../../../domain/orders/readers.ts'
import { isDone } from '../../../domain/orders/states.ts'
import { percentageOff } from '../../../domain/orders/table-bill.ts'
import { tableLabel } from '../../../domain/tables.ts'
import type { Order, Room, Table } from './records.ts'

/** A tile is drawn again only when some of this has changed. */
export interface Tile {
  id: string
  label: string
  seats: number
  state: 'calling' | 'paying' | 'busy' | 'free'
  /** Still owed by the table for what it has ordered so far. */
  amount: number
  discounted: boolean
  /** How long its guests have been served: "35m", "1h5m"; empty without orders. */
  seatedFor: string
  /** A set menu of the table still lacks its dessert. */
  dessertPending: boolean
}

/** `orders` are the table's own live orders. */
export function tileOf(table: Table, orders: Order[], money: Money, now: number): Tile {
  const state = table.llamada_camarero
    ? 'calling'
    : orders.some(order => order.estado === 'pendiente_pago')
      ? 'paying'
      : table.estado === 'ocupada'
        ? 'busy'
        : 'free'
  return {
    id: table.id,
    label: tableLabel(table),
    seats: table.capacidad || 1,
    state,
    discounted: state !== 'free' && table.descuento_aplicado === true,
    amount: owedOf(table, orders, money),
    seatedFor: orders.length && state !== 'free' ? elapsed(earliest(orders), now) : '',
    dessertPending: lacksDessert(orders),
  }
}

type Money = Pick<Currency, 'symbol' | 'decimals'>

/** Still owed by the table for these orders, as its bill says: its discount and the parts that were paid are off. */
export function owedOf(table: Table, orders: Order[], money: Money) {
  const ordered = orders.reduce((sum, order) => sum + (Number(order.total) || 0), 0)
  const off = table.descuento_aplicado
    ? discountOn(ordered + cashbackOn(orders), table.valor_descuento_actual, money)
    : 0
  return Math.max(0, roundMoney(ordered - off - table.pagado_en_partes, 3))
}

/** Cashback pays like money: the table's discount is reckoned without it. */
const cashbackOn = (orders: Order[]) =>
  -orders
    .flatMap(({ items }) => items)
    .filter(line => line.club_meta?.type === 'cashback' && isOwed(line))
    .reduce((sum, line) => sum + unitPrice(line), 0)

/** Guests of a set menu have still to choose their dessert. */
export const lacksDessert = (orders: Order[]) =>
  orders.some(order => order.items.some(line => isToBeChosen(line) && !isDone(line)))

export const isBusyTable = (table: Table, orders: Order[]) =>
  table.estado !== 'libre' ||
  table.llamada_camarero === true ||
  orders.some(order => order.estado === 'pendiente_pago')

/** The bar's room shows only while somebody stands there. */
export function visibleRooms(rooms: Room[], tables: Table[]) {
  const bar = rooms.find(room => room.es_virtual)
  return rooms.filter(room => room !== bar || tables.some(table => isOpenIn(room, table)))
}

export const isOpenIn = (room: Room, table: Table) => table.salon_id === room.id && table.estado !== 'libre'

/** `discount` is "-10%" or "-5€"; any other text takes nothing off. */
function discountOn(amount: number, discount: string | null, { symbol, decimals }: Money) {
  const text = (discount ?? '').trim()
  const percentage = percentageOff(text)
  const fixed = text.endsWith(symbol) && /^-?(\d+(?:[.,]\d+)?)$/.exec(text.slice(0, -symbol.length))
  const figure = fixed ? Number(fixed[1].replace(',', '.')) : 0
  return Math.min(amount, roundMoney(percentage === null ? figure : (amount * percentage) / 100, decimals))
}

const earliest = (orders: Order[]) => Math.min(...orders.map(order => Date.parse(order.creado_el)))

function elapsed(since: number, now: number) {
  const minutes = Math.max(0, Math.floor((now - since) / 60_000))
  return minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h${minutes % 60}m`
}
