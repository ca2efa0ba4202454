/** The restaurant's records, as far as the kitchen display reads them. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import type { Rows } from '../../domain/rows.ts'
import type { Read } from '../shared/backend/rows.ts'

export const tableColumns = 'id, numero_mesa, version'
export type Table = Read<'mesas', typeof tableColumns>

/** An order with the number of its table; takeaway orders and deliveries have none. */
export type Order = Rows['comandas'] &
  TableNumber & {
    /** A line of it makes no sense, so it comes without lines. */
    unreadable?: boolean
  }

export interface TableNumber {
  mesas: Pick<Table, 'numero_mesa'> | null
}

export type Station = Rows['kds_stations']

export const categoryColumns = 'id, nombre, prioridad'
export type Category = Read<'categorias', typeof categoryColumns>

export const productColumns = 'id, nombre, estacion_id, estaciones_ids, categoria_id'
export type Product = Read<'productos', typeof productColumns>

export const slotColumns = 'id, estacion_id, producto_id, nombre_libre'
/** A dish of a set menu's course, by which the menu's lines find their station. */
export type MenuSlot = Read<'menu_items', typeof slotColumns>

/** Dishes that the kitchen must stop cooking: a whole order, or one dish taken off an order that goes on. */
export interface CancelledCard {
  /** The order's id; for one dish with the dish behind it. */
  id: string
  title: string
  /** The dishes that the kitchen still had to make. */
  items: OrderLine[]
  /** When it was cancelled, in milliseconds. */
  _cancelledAt: number
}
