/** A set menu with its courses and dishes, and what its data say. */
import { daysAfter } from '../calendar.ts'
import type { OrderLine } from '../orders/order-line.ts'
import { isToBeChosen, laterDessert } from '../orders/readers.ts'
import type { Moment } from '../wall-clock.ts'

/** A course that may be taken twice, for a surcharge on each menu. */
export interface GoldenRule {
  /** The course's name. */
  pase: string
  recargo: number
}

/** When a menu is offered: on weekdays, or between two dates. Times are "HH:MM", dates "YYYY-MM-DD". */
export interface TimeBand {
  tipo: 'recurrente' | 'fecha'
  nombre?: string
  /** 0 = Sunday. */
  dias?: number[]
  inicio?: string
  fin?: string
  fecha_inicio?: string
  fecha_fin?: string
}

/** A product that may be taken for a dish which leaves the choice. */
export interface ProductChoice {
  producto_id: string
  suplemento?: number
}

export interface MenuDish {
  id: string
  producto_id?: string | null
  /** The name of a dish that is no product, or the title of a choice. */
  nombre_libre?: string | null
  /** The same in the kitchen's language, where it is read in another one. */
  nombre_en_cocina?: string | null
  /** Its picture, in place of the product's. */
  imagen_libre?: string | null
  suplemento?: number | null
  estacion_id?: string | null
  opciones_productos?: ProductChoice[] | null
}

export interface MenuCourse {
  id: string
  nombre: string
  orden: number
  incluido_en_medio_menu?: boolean | null
  menu_items?: MenuDish[]
}

export interface SetMenu {
  id: string
  nombre: string
  precio_base: number
  /** Half menus are offered above 0. */
  precio_medio_menu?: number | null
  reglas_oro?: GoldenRule[] | null
  permitir_platos_otros_pases?: boolean | null
  recargo_platos_otros_pases?: number | null
  menu_pases: MenuCourse[]
}

/** The courses that a whole or a half menu has, in their order. One without dishes could never be completed. */
export const coursesOf = (menu: SetMenu, half: boolean) =>
  menu.menu_pases
    .filter(course => course.menu_items?.length !== 0 && (!half || course.incluido_en_medio_menu !== false))
    .sort((a, b) => a.orden - b.orden)

export const priceOf = (menu: SetMenu, half: boolean) => (half && menu.precio_medio_menu) || menu.precio_base

/** The surcharge for taking a course twice; undefined when it may not be taken twice. */
export const surchargeOf = (menu: SetMenu, course: MenuCourse) =>
  menu.reglas_oro?.find(rule => rule.pase === course.nombre)?.recargo

/** The surcharge for a dish of another course: the menu's own where it has one, else that of taking the course twice. */
export const otherCourseSurcharge = (menu: SetMenu, course: MenuCourse) =>
  (menu.permitir_platos_otros_pases ? menu.recargo_platos_otros_pases : surchargeOf(menu, course)) ?? 0

/** The surcharge of a dessert that was chosen for this course; undefined where the menu has no such dish. */
export function surchargeOfDessert(
  menu: SetMenu,
  courseId: string,
  { id, producto_id }: { id?: string; producto_id?: string | null },
) {
  const course = menu.menu_pases.find(one => one.id === courseId)
  const origin = menu.menu_pases.find(({ menu_items = [] }) => menu_items.some(dish => id?.includes(dish.id)))
  const dish = origin?.menu_items?.find(one => id?.includes(one.id))
  if (!course || !dish) return
  if (origin !== course) return otherCourseSurcharge(menu, course)
  const choice = dish.opciones_productos?.find(one => one.producto_id === producto_id)
  return (dish.opciones_productos?.length ? choice?.suplemento : dish.suplemento) ?? 0
}

export const dishName = (dish: MenuDish, product?: { nombre: string } | null) =>
  dish.nombre_libre || product?.nombre || 'Plato'

/** The dish of its menu for which a line stands, whichever way it was chosen: the line's id holds the dish's. */
export const dishOfLine = (menu: SetMenu, { id }: Pick<OrderLine, 'id'>) =>
  menu.menu_pases.flatMap(({ menu_items = [] }) => menu_items).find(dish => id?.includes(dish.id))

/**
 * The menu has this dish no more, or has given its place to one of another name (`private.is_off_its_menu`). Who chose from a menu
 * that has gone since is served to the end.
 */
export function isOffItsMenu(menu: SetMenu | undefined, line: OrderLine) {
  if (!menu || !line.id || line.producto_id || isToBeChosen(line)) return false
  const dish = dishOfLine(menu, line)
  const name = dish?.nombre_en_cocina ?? dish?.nombre_libre
  // one of another course is followed by the name of that
  return !dish || (!!name && line.nombre !== name && !line.nombre.startsWith(`${name} (`))
}

/** The dessert that a guest leaves for later stands among the dishes of its course, and is none. */
export const isLater = ({ nombre_libre }: Pick<MenuDish, 'nombre_libre'>) => nombre_libre === laterDessert

/** Whether a menu is offered now: always without bands, else inside one of them. */
export const isOffered = (bands: TimeBand[] | null | undefined, now: Moment) =>
  !bands?.length || bands.some(band => isWithin(band, now))

function isWithin(band: TimeBand, { weekday, time, date }: Moment) {
  const [begin, end] = [band.inicio || '00:00', band.fin || '23:59']
  const isToday = isOnItsDay(band, { weekday, date })
  if (begin <= end) return isToday && time >= begin && time <= end
  // from 21:00 to 01:30: the hours after midnight belong to the evening before
  const wasYesterday = isOnItsDay(band, { weekday: (weekday + 6) % 7, date: daysAfter(date, -1) })
  return (isToday && time >= begin) || (wasYesterday && time <= end)
}

function isOnItsDay(
  { tipo, dias, fecha_inicio, fecha_fin }: TimeBand,
  { weekday, date }: Omit<Moment, 'time'>,
) {
  if (tipo !== 'fecha') return dias?.includes(weekday) ?? false
  // without a first date it has been offered all along; with only a first one, for that day
  return date >= (fecha_inicio || '') && date <= (fecha_fin || fecha_inicio || '')
}
