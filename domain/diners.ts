/** The backend's answers to the phones of guests at a table. */
import type { Issuer, PaidTicket } from './invoices/issuer.ts'
import type { OrderLine } from './orders/order-line.ts'
import type { StillToCome, TableBill } from './orders/table-bill.ts'
import type {
  SetMenu,
  MenuCourse as SetMenuCourse,
  MenuDish as SetMenuDish,
  TimeBand,
} from './set-menus/menu.ts'

interface Translated {
  /** The texts of the row by language, then by field. */
  traducciones: unknown
}

export interface MenuDish extends SetMenuDish, Translated {
  posicion: number
}

export interface MenuCourse extends SetMenuCourse, Translated {
  permite_postre_pendiente: boolean | null
  menu_items?: MenuDish[]
}

export interface OfferedMenu extends SetMenu, Translated {
  descripcion: string | null
  franjas_horarias: TimeBand[] | null
  incluye_bebida: boolean | null
  menu_pases: MenuCourse[]
}

/** The set menu of a dessert that was left for later. */
export interface DessertMenu extends OfferedMenu {
  /** The other dishes of this one. */
  con: Pick<OrderLine, 'id' | 'nombre' | 'menu_id' | 'producto_id'>[]
}

export interface Diner {
  id: string
  nombre: string
  listo: boolean
  color_asignado: string | null
  /** The phone was heard of within the last half minute. */
  activo: boolean
  /** Has paid something of the bill with this phone. */
  ha_pagado: boolean
}

/** A line of the cart that the diners share. */
export interface CartRow {
  id: string
  comensal_id: string
  cantidad: number
  item_data: OrderLine
}

/** The table as it stands now, for one of its phones. */
export interface TableNow {
  /** By which the backend knows whether this is still all. */
  marca?: string
  /** Another number once the restaurant has changed its settings. */
  ajustes?: number
  estado: string
  /** No till is open: the menu can be read, and that is all. */
  cerrado: boolean
  llamada_camarero: boolean
  cliente_id: string | null
  /** The table's own discount, as the bill words it. */
  beneficio: string | null
  sesion: { id: string; estado: string; num_comensales_pago: number | null } | null
  /** This phone's diner. */
  yo: string | null
  /** Nobody can tell whether those who sat there last have left: who joins says it. */
  quiza_otros?: boolean
  comensales: Diner[]
  carrito: CartRow[]
  /** The bill as it will be once the cart has been ordered. */
  con_carrito: { subtotal: number; descuento: number; pagado_en_partes: number; total: number }
  /** None at a free table. */
  cuenta: TableBill | null
}

export interface ClubRules {
  puntos_por_euro: number | null
  porcentaje_cashback: number | null
  puntos_meta: number | null
  permitir_acumulacion: boolean
}

/** How a visit has ended. */
export interface Farewell {
  /** Null while the guests are still there. */
  estado: 'pagada' | 'cancelada' | null
  /** This phone's diner. */
  yo: string
  /** With this phone. */
  pagado: number
  /** Paid dishes that have not been brought yet. */
  por_llegar: StillToCome[]
  /** Tickets paid with this phone, and those of the till. `factura` leads to the invoice, for who has paid. */
  tickets: (PaidTicket & { factura: string | null; mio: boolean })[]
  vendedor: Issuer
  /** Of a club member who paid. `premio_desde`: so many points buy the cheapest prize; null where there is none. */
  ganado: { puntos: number; cashback: number; total_puntos: number; premio_desde: number | null } | null
  /** A part of a bill earns its points when the others have paid theirs. */
  por_ganar: boolean
}

/** The waiter has given the guests another table. */
export interface Moved {
  estado: 'movida'
  token: string
}
