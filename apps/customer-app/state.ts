/** What the diners' page remembers. What must outlive it stands in the phone's storage. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import type { TableBill } from '../../domain/orders/table-bill.ts'
import type { Functions, Rows } from '../../domain/rows.ts'
import type {
  SetMenu,
  MenuCourse as SetMenuCourse,
  MenuDish as SetMenuDish,
  TimeBand,
} from '../../domain/set-menus/index.ts'
import { keptDeviceId } from './device.ts'

export type Restaurant = Functions['get_public_local']['answer'][number]

export type Category = Pick<Rows['categorias'], 'id' | 'nombre' | 'parent_id' | 'traducciones'>

export type Product = Pick<
  Rows['productos'],
  | 'id'
  | 'nombre'
  | 'activo'
  | 'descripcion'
  | 'precio_base'
  | 'precio_tipo'
  | 'precio_por_kg'
  | 'unidad_peso'
  | 'imagen_url'
  | 'categoria_id'
  | 'destacado'
  | 'solo_menus'
  | 'alergenos'
  | 'es_vegano'
  | 'es_vegetariano'
  | 'modificadores_ids'
  | 'productos_relacionados'
  | 'traducciones'
>

export type ModifierGroup = Pick<Rows['modificadores'], 'id' | 'nombre' | 'tipo' | 'opciones'>

interface Translated {
  /** The texts of the row by language, then by field. */
  traducciones: Rows['menus']['traducciones']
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

/** The table as `rpc_mi_mesa` answers it. */
export interface TableNow {
  /** By which the backend knows whether this is still all. */
  marca?: string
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
  comensales: Diner[]
  carrito: CartRow[]
  /** What the bill will come to once the cart has been ordered. */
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

export const page = {
  /** What takes the whole page. The menu and everything over it are "open". */
  screen: 'starting' as 'starting' | 'no-table' | 'failed' | 'welcome' | 'open' | 'cancelled' | 'paid',
  /** What stands there while the page starts, or why it could not. */
  words: 'Iniciando Zantivo...',
  /** By which the table knows this phone. Nobody else learns it. */
  deviceId: keptDeviceId(),
  table: null as { id: string; numero_mesa: string } | null,
  restaurant: null as Restaurant | null,
  clubRules: null as ClubRules | null,
  /** None: nothing would answer. */
  assistantName: null as string | null,

  /** The language in which the menu is read. */
  language: 'es',
  categories: [] as Category[],
  /** What has sold out since the page was opened keeps its place, and is not `activo` any more. */
  products: [] as Product[],
  modifierGroups: [] as ModifierGroup[],
  /** Those for diners, at whatever hour they are offered. */
  setMenus: [] as OfferedMenu[],

  /** The table as it was last heard of. */
  now: {
    estado: 'libre',
    cerrado: false,
    llamada_camarero: false,
    cliente_id: null,
    beneficio: null,
    sesion: null,
    yo: null,
    comensales: [],
    carrito: [],
    con_carrito: { subtotal: 0, descuento: 0, pagado_en_partes: 0, total: 0 },
    cuenta: null,
  } as TableNow,
  /** Diners whose phones show the page now. */
  present: new Set<string>(),
}

/** What a line of an order or a dish of a set menu is in the menu. */
export const productOf = ({ producto_id }: { producto_id?: string | null }) =>
  page.products.find(({ id }) => id === producto_id)

/** This phone's diner; none before a name was given. */
export const me = () => page.now.comensales.find(({ id }) => id === page.now.yo)

export const isOnline = (diner: Diner) => diner.activo || page.present.has(diner.id)

/** "12" of a table that is called "Mesa 12". */
export const tableNumber = () => (page.table?.numero_mesa ?? '').replace(/^mesa\s*/i, '').trim()
