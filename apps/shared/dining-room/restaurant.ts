/**
 * The restaurant as its dining room works with it: rooms, menu and settings, replaced when they change (data.ts). Its tables
 * and orders, which change all the time, are in live.ts.
 */
import { countryOf } from '../../../domain/countries.ts'
import { groupBy } from '../../../domain/group-by.ts'
import { asAsked } from '../../../domain/options.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { stationRule } from '../../../domain/orders/stations.ts'
import type {
  BusinessData,
  PaymentSettings,
  PrinterSettings,
  ServiceSettings,
  TicketDesign,
} from '../../../domain/settings.ts'
import { derived } from '../derived.ts'
import type { Category, ModifierGroup, Product, Room, SetMenu, Station, Table } from './records.ts'

export const restaurant = {
  /** Every read, write and channel is limited to it. */
  id: '',
  name: '',
  isDemo: false,
  logoUrl: '',
  /** Its clock; until it is read, the device's. */
  timeZone: undefined as string | undefined,
  /** By whose rules its tickets go. */
  country: countryOf(null),
  /** Rooms in the order of their tabs. */
  rooms: [] as Room[],
  /** Categories and sub-categories in their order. */
  categories: [] as Category[],
  /** Products by name, those not on offer included. */
  products: [] as Product[],
  modifiers: [] as ModifierGroup[],
  stations: [] as Station[],
  /** Set menus that are switched on, whatever the hour. */
  menus: [] as SetMenu[],
  business: {} as BusinessData,
  printers: {} as PrinterSettings,
  ticketDesign: {} as TicketDesign,
  payments: { bank_enabled: true } as PaymentSettings,
  services: {} as ServiceSettings,
  /** How the handsets' order view is laid out. */
  layout: 'visual' as 'visual' | 'compacto',
}

/** Made on the fly for guests who stand. */
export const isVirtual = ({ salon_id }: Pick<Table, 'salon_id'>) =>
  restaurant.rooms.some(room => room.es_virtual && room.id === salon_id)

interface MenuTree {
  roots: Category[]
  /** Sub-categories by their category. */
  children: Map<string, Category[]>
  /** Products that can be ordered on their own, by category. */
  offered: Map<string, Product[]>
}

/** The menu as whoever takes an order walks through it. */
export const menuTree = derived(
  () => [restaurant.categories, restaurant.products],
  (categories, products): MenuTree => ({
    roots: categories.filter(category => !category.parent_id),
    children: groupBy(categories, category => category.parent_id),
    offered: groupBy(products, product =>
      product.activo === false || product.solo_menus ? null : product.categoria_id,
    ),
  }),
)

export const categoryOf = (id: string | null) => restaurant.categories.find(category => category.id === id)

export const productWith = (id: string | null | undefined) =>
  restaurant.products.find(product => product.id === id)

/** The groups of options that a product has. A deleted group is still named there. */
export const optionsOf = (product: Pick<Product, 'modificadores_ids'> | undefined): ModifierGroup[] =>
  asAsked(
    (product?.modificadores_ids ?? []).flatMap(
      group => restaurant.modifiers.find(({ id }) => id === group) ?? [],
    ),
  )

const whoCooks = derived(
  () => [restaurant.stations, restaurant.products, restaurant.menus],
  (stations, products, menus) => {
    const dishes = menus.flatMap(menu => menu.menu_pases.flatMap(course => course.menu_items))
    return stationRule({ stations, products, menuDishes: new Map(dishes.map(dish => [dish.id, dish])) })
  },
)

/** The stations that cook a dish, the first of which works on it; none when it is everybody's business. */
export const stationsOf = (dish: OrderLine) => whoCooks()(dish)
