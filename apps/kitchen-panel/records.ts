/** The restaurant's records, as far as the kitchen display reads them. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import type { Rows } from '../../domain/rows.ts'

export type Table = Pick<Rows['mesas'], 'id' | 'numero_mesa' | 'version'>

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

export type Category = Pick<Rows['categorias'], 'id' | 'nombre' | 'prioridad'>

export type Product = Pick<
  Rows['productos'],
  'id' | 'nombre' | 'estacion_id' | 'estaciones_ids' | 'categoria_id'
>

/** A dish of a set menu's course, by which the menu's lines find their station. */
export type MenuSlot = Pick<Rows['menu_items'], 'id' | 'estacion_id' | 'producto_id' | 'nombre_libre'>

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
