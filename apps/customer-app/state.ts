/** State of the diners' page. What must outlive it stands in the phone's storage. */
import type {
  CartRow,
  ClubRules,
  Diner,
  MenuCourse,
  MenuDish,
  OfferedMenu,
  TableNow,
} from '../../domain/diners.ts'
import type { Functions, Rows } from '../../domain/rows.ts'
import type { Read } from '../shared/backend/rows.ts'
import { keptDeviceId } from './device.ts'

export type { CartRow, ClubRules, Diner, MenuCourse, MenuDish, OfferedMenu, TableNow }

export type Restaurant = Functions['get_public_local']['answer'][number]

export type Category = Pick<Rows['categorias'], 'id' | 'nombre' | 'parent_id' | 'traducciones'>

export const productColumns =
  'id, nombre, activo, descripcion, precio_base, precio_tipo, precio_por_kg, unidad_peso, imagen_url, categoria_id, destacado, solo_menus, alergenos, es_vegano, es_vegetariano, modificadores_ids, productos_relacionados'
export type Product = Read<'productos', `${typeof productColumns}, traducciones`>

export type ModifierGroup = Pick<Rows['modificadores'], 'id' | 'nombre' | 'tipo' | 'opciones'>

export const page = {
  /** The screen that takes the whole page. The menu and everything over it are "open". */
  screen: 'starting' as 'starting' | 'no-table' | 'failed' | 'welcome' | 'open' | 'cancelled' | 'paid',
  /** Words while the page starts, or why it could not. */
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
  /** Products that have sold out since the page was opened keep their place, and are not `activo` any more. */
  products: [] as Product[],
  modifierGroups: [] as ModifierGroup[],
  /** Set menus for diners, at whatever hour they are offered. */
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

/** The product in the menu of an order's line or a set menu's dish. */
export const productOf = ({ producto_id }: { producto_id?: string | null }) =>
  page.products.find(({ id }) => id === producto_id)

/** This phone's diner; none before a name was given. */
export const me = () => page.now.comensales.find(({ id }) => id === page.now.yo)

export const isOnline = (diner: Diner) => diner.activo || page.present.has(diner.id)

/** "12" of a table that is called "Mesa 12". */
export const tableNumber = () => (page.table?.numero_mesa ?? '').replace(/^mesa\s*/i, '').trim()
