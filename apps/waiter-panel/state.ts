/** Everything that the waiters' page remembers. Every screen is drawn from here, and handlers change only this. */
import type { UnfinishedMenu } from '../../domain/set-menus/index.ts'
import type { PaymentSettings, PrinterSettings, TicketDesign } from '../../domain/settings.ts'
import type { Checkout } from './checkout/payment.ts'
import { type Cart, type CartLine, newCart } from './order/cart-lines.ts'
import type { OptionChoice } from './order/modifiers.ts'
import type { SpecialDish } from './order/special-dish.ts'
import type { Weighing } from './order/weight.ts'
import type { Category, ModifierGroup, Product, Room, SetMenu, Station, Table } from './records.ts'
import type { MenuRun } from './set-menus/run.ts'
import type { ResumeQuestion } from './set-menus/unfinished.ts'

export const page = {
  /** The restaurant that every read, write and channel is limited to. */
  restaurantId: '',
  /** "none": the person signed in may read no restaurant, and nothing else happens. */
  start: 'loading' as 'loading' | 'none' | 'running',

  // ---- the restaurant's data, replaced by every load (data.ts)
  /** Rooms in the order of their tabs. */
  rooms: [] as Room[],
  /** Categories and sub-categories in their order. */
  categories: [] as Category[],
  /** Products by name, those not on offer included. */
  products: [] as Product[],
  modifiers: [] as ModifierGroup[],
  stations: [] as Station[],
  /** Set menus that are switched on… */
  activeMenus: [] as SetMenu[],
  /** …and those of them that are offered at this hour. */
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
  /** Set menus of the table at hand that still lack courses, as told when its order was opened. */
  unfinishedMenus: [] as UnfinishedMenu[],
  /** Whether the menu just tapped is continued or started anew; null while nothing is asked. */
  resumeQuestion: null as ResumeQuestion | null,
  /** The sheet or dialog that lies over everything else. What it shows stands in the file named after it. */
  dialog: null as Dialog | null,
  /** What has been sent off and not yet answered; its buttons wait. */
  underWay: new Set<Work>(),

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

  /** The last checkout of each table. */
  checkouts: new Map<string, Checkout>(),

  // ---- the order being taken
  /** The category shown: its id, or `setMenusCategory`. */
  categoryId: null as string | null,
  subcategoryId: null as string | null,
  /** The course that new lines go to: 1 to 3 dishes, 4 drinks, 5 desserts. */
  course: 1,
  /** What has been picked for the table at hand and not yet sent. */
  cart: newCart(),
  /** The carts of all tables at which something was picked, by table: a waiter who is called away finds them again. */
  carts: new Map<string, Cart>(),
  /** "PASES" holds back later courses until the waiter releases them. Stays as chosen from table to table. */
  sendMode: 'DIRECTO' as 'DIRECTO' | 'PASES',
  /** What is typed in the product search. */
  searchText: '',
  /** The name of a category that a swipe has just brought, shown for a moment. */
  categoryNotice: null as string | null,
  /** The line of the cart whose note is being written. */
  noteOf: null as CartLine | null,
  /** How many pixels a finger has pulled the order summary down. */
  summaryPull: 0,

  // ---- what the sheets over the order view ask for
  options: null as OptionChoice | null,
  weighing: null as Weighing | null,
  specialDish: null as SpecialDish | null,
}

export type Dialog =
  'modifiers' | 'weight' | 'special-dish' | 'move-table' | 'checkout' | 'unfinished-menus' | 'resume-menu'

export type Work = 'opening' | 'virtual-table' | 'moving' | 'freeing' | 'releasing' | 'printing'

export type MoveTarget = Pick<Table, 'id' | 'numero_mesa' | 'salon_id' | 'estado' | 'forma'>

/** The pseudo-category that holds the set menus. */
export const setMenusCategory = 'MENUS_CAT'
