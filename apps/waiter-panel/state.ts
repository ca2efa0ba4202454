/** Everything that the waiters' page remembers. Every screen is drawn from here, and handlers change only this. */
import type { ChosenOption, OrderLine } from '../../domain/orders/order-line.ts'
import { isLiveAtTable } from '../../domain/orders/states.ts'
import type { Bill } from './bill.ts'
import type {
  Category,
  ModifierGroup,
  Order,
  PaymentSettings,
  PrinterSettings,
  Product,
  Room,
  SetMenu,
  Station,
  Table,
  TicketDesign,
} from './records.ts'
import type { MenuRun } from './set-menus/run.ts'

export const page = {
  /** The restaurant that every read, write and channel is limited to. */
  restaurantId: '',
  /** "none": the person signed in may read no restaurant, and nothing else happens. */
  start: 'loading' as 'loading' | 'none' | 'running',

  // ---- the restaurant's data, replaced by every load (data.ts)
  /** Rooms in the order of their tabs. */
  rooms: [] as Room[],
  /** All tables, by number. */
  tables: [] as Table[],
  /** The orders that are live: those of seated tables, takeaway and deliveries. */
  orders: [] as Order[],
  /** Categories and sub-categories in their order. */
  categories: [] as Category[],
  /** Products by name, those not on offer included. */
  products: [] as Product[],
  modifiers: [] as ModifierGroup[],
  stations: [] as Station[],
  /** Set menus that are offered at this hour. */
  menus: [] as SetMenu[],
  /** Target spend of one diner, for the bar over the cart. */
  spendTarget: 25,
  printers: {} as PrinterSettings,
  ticketDesign: {} as TicketDesign,
  payments: { bank_enabled: true } as PaymentSettings,
  /** How the order view is laid out. */
  layout: 'visual' as 'visual' | 'compacto',

  // ---- what is on the screen
  screen: 'floor' as 'floor' | 'diners' | 'order',
  /** The product search lies over the order view. */
  searchOpen: false,
  /** The order summary lies over the order view. */
  summaryOpen: false,
  /** The set menus being put together; null while the builder is closed. */
  menuRun: null as MenuRun | null,
  /** The sheet or dialog that lies over everything else. What it shows stands in the file named after it. */
  dialog: null as Dialog | null,

  // ---- the map
  /** The room whose tables are shown. */
  roomId: null as string | null,
  /** Only busy tables are shown. */
  onlyBusy: false,
  /** The list of dishes at the pass is open. */
  passOpen: false,

  // ---- the table at hand
  /** The table of the diners keypad or of the order view. */
  tableId: null as string | null,
  /** What was typed on the diners keypad, at most two digits. */
  dinersText: '1',

  /** Where the table's guests can move: the other tables, or how reading them stands. */
  moveTargets: 'loading' as 'loading' | 'failed' | MoveTarget[],
  moveTargetId: '',

  /** What the table has to pay, as the checkout shows and charges it; null until it is read. */
  bill: null as Bill | null,

  // ---- the order being taken
  /** The category shown: its id, or `setMenusCategory`. */
  categoryId: null as string | null,
  subcategoryId: null as string | null,
  /** The course that new lines go to: 1 to 3 dishes, 4 drinks, 5 desserts. */
  course: 1,
  /** What has been picked and not yet sent. */
  cart: [] as CartLine[],
  /** "PASES" holds back later courses until the waiter releases them. Stays as chosen from table to table. */
  sendMode: 'DIRECTO' as 'DIRECTO' | 'PASES',
}

export type Dialog =
  'modifiers' | 'weight' | 'special-dish' | 'move-table' | 'checkout' | 'unfinished-menus' | 'resume-menu'

export type MoveTarget = Pick<Table, 'id' | 'numero_mesa' | 'salon_id' | 'estado'>

/** The pseudo-category that holds the set menus. */
export const setMenusCategory = 'MENUS_CAT'

// ---------------------------------------------------------------- the cart

export type CartLine = ProductLine | SpecialDishLine | MenuLine

interface AnyCartLine {
  productId: string
  quantity: number
  /** The course tab that was open when the line was made. */
  course: number
  /** The waiter's words for the kitchen. */
  note?: string
}

/** A product of the menu. Name and price are kept: the product may leave the menu before the order is sent. */
export interface ProductLine extends AnyCartLine {
  nombre: string
  precio_base: number
  /** The chosen options, in the order of the sheet. */
  modifiers: { nombre: string; precio: number }[]
  /** Sold by weight: the grams, and the price of that weight. */
  _esPeso?: true
  _pesoGramos?: number
  _precioOverride?: number
  _especial?: never
  isMenuHeader?: never
}

/** A dish that is not on the menu, typed by the waiter. */
export interface SpecialDishLine extends AnyCartLine {
  _especial: true
  _nombre: string
  _precio: number
  /** 0 goes to the kitchen directly; 1, 2, 3 or 5 is its course. */
  _pase: 0 | 1 | 2 | 3 | 5
  _estacion_id: string | null
  _estacion_nombre: string | null
  isMenuHeader?: never
}

/** One set menu with its chosen dishes. */
export interface MenuLine extends AnyCartLine {
  isMenuHeader: true
  nombre: string
  priceOverride: number
  subItems: MenuLineDish[]
  _menuId: string
  _estacion_id: string | null
  _especial?: never
}

export interface MenuLineDish extends OrderLine {
  id: string
  course: number
  modificaciones?: ChosenOption[]
}

// ---------------------------------------------------------------- look-ups

/** The table at hand, or undefined when it is not loaded. */
export const selectedTable = () => page.tables.find(table => table.id === page.tableId)

let grouped: { orders: Order[]; byTable: Map<string | null, Order[]> } | undefined

/** The live orders of a table. */
export function ordersOf(table: Table): Order[] {
  if (grouped?.orders !== page.orders) {
    grouped = { orders: page.orders, byTable: new Map() }
    for (const order of page.orders) {
      const others = grouped.byTable.get(order.mesa_id)
      if (others) others.push(order)
      else grouped.byTable.set(order.mesa_id, [order])
    }
  }
  const now = Date.now()
  return (grouped.byTable.get(table.id) ?? []).filter(order => isLiveAtTable(order, table, now))
}
