/** From the chosen dishes to the menus in a cart, and from there to the lines of an order. */
import { sumMoney } from '../money.ts'
import type { ChosenDessert } from '../orders/line-changes.ts'
import type { OrderLine } from '../orders/order-line.ts'
import { unitPrice } from '../orders/prices.ts'
import { keptOptions } from '../orders/readers.ts'
import {
  basePriceOf,
  type Composition,
  type DishPick,
  formatCourses,
  isDoubled,
  isFull,
  openCourses,
  pickedIn,
  picksOf,
  takesCourse,
  wholePriceOf,
} from './composition.ts'
import { type MenuCourse, surchargeOf } from './menu.ts'

/** One set menu in a cart: a line with the menu's price, which carries the dishes of its guest. */
export interface MenuHeader extends OrderLine {
  /** Ties the dishes of one menu together; they carry it as `parent_menu_id`. */
  id: string
  precio_base: number
  isMenuHeader: true
  subItems: OrderLine[]
}

/** The courses of which at least one dish has been chosen. */
export const startedCourses = (composition: Composition) =>
  openCourses(composition).filter(course => pickedIn(composition, course.id) > 0)

export const fullCourses = (composition: Composition) =>
  openCourses(composition).filter(course => isFull(composition, course.id))

/**
 * Deals the dishes of these courses to the menus: the first menu gets the dishes chosen first. A menu that gets none
 * is left out.
 */
export function menusFor(composition: Composition, courses: MenuCourse[]): MenuHeader[] {
  const { menu, size } = composition
  const units = new Map(courses.map(course => [course.id, unitsOf(picksOf(composition, course.id))]))
  const headers: MenuHeader[] = []
  for (let place = 0; place < size; place++) {
    const subItems = courses
      .filter(course => takesCourse(composition, place, course.id))
      .flatMap(course =>
        (units.get(course.id) ?? [])
          .splice(0, isDoubled(composition, course.id) ? 2 : 1)
          .map((pick, unit) => menuDish(composition, place, course, pick, unit)),
      )
    const [first] = subItems
    if (!first) continue
    const base = basePriceOf(composition, place)
    // a course taken twice costs so, also where its second dish was not chosen
    const single = courses.filter(
      course =>
        isDoubled(composition, course.id) &&
        takesCourse(composition, place, course.id) &&
        subItems.filter(dish => dish.menu_pase_id === course.id).length < 2,
    )
    const surcharges = single.map(course => surchargeOf(menu, course) ?? 0)
    first.suplemento = sumMoney([first.suplemento, ...surcharges])
    first.precio_unitario = sumMoney([base, unitPrice(first), ...surcharges])
    if (place === 0) Object.assign(first, { _menu_batch: size, _menu_base_charged: base > 0 })
    headers.push({
      ...nameOfMenu(composition, place),
      precio_base: sumMoney(subItems.map(unitPrice)),
      cantidad: 1,
      isMenuHeader: true,
      menu_id: menu.id,
      subItems,
    })
  }
  return headers
}

function nameOfMenu({ menu, startedAt, begun, half }: Composition, place: number) {
  const isHalf = begun[place]?.half ?? half
  return {
    id: begun[place]?.id ?? `menu_${menu.id}_${place}_${startedAt}`,
    nombre: begun[place]?.name ?? `MENU: ${menu.nombre}${isHalf ? ' (Medio)' : ''}`,
  }
}

/**
 * One dish of the menu at this place of the batch; `unit` counts those of its course. It says what the whole menu
 * costs, for the database has one dish of each menu carry that price.
 */
function menuDish(composition: Composition, place: number, course: MenuCourse, pick: DishPick, unit: number) {
  const { id, nombre } = nameOfMenu(composition, place)
  const whole = wholePriceOf(composition, place)
  const recargo = isDoubled(composition, course.id) ? (surchargeOf(composition.menu, course) ?? 0) : 0
  return {
    ...dishLine(composition, course, pick, noteOfPick(pick)),
    id: pick.id,
    menu_nombre: nombre,
    parent_menu_id: id,
    _menu_half: composition.begun[place]?.half ?? composition.half,
    ...(whole !== undefined && { precio_menu: whole }),
    suplemento: pick.suplemento,
    ...(recargo && { recargo }),
    precio_unitario: sumMoney([pick.suplemento, unit ? recargo : 0]),
  }
}

const unitsOf = (picks: DishPick[]) => picks.flatMap(pick => Array<DishPick>(pick.qty).fill(pick))

/** The common part of every dish's line, whichever way it goes to the kitchen. */
const dishLine = ({ menu }: Composition, course: MenuCourse, pick: DishPick, note: string): OrderLine => ({
  producto_id: pick.producto_id ?? null,
  nombre: pick.nombre,
  cantidad: 1,
  pase: course.orden,
  nombre_pase: course.nombre,
  es_menu: true,
  menu_id: menu.id,
  menu_pase_id: course.id,
  estacion_id: pick.estacion_id ?? null,
  ...(pick.estaciones_ids && { estaciones_ids: pick.estaciones_ids }),
  estado_item: 'en_cocina',
  notas: note,
  nota: note,
  modifiers: optionsOf(pick).map(option => ({ nombre: nameOf(option), precio: option.precio ?? 0 })),
  modificaciones: optionsOf(pick),
})

const optionsOf = (pick: DishPick) => pick._modifiers_flat ?? []
const nameOf = (option: { opcion?: string; nombre?: string }) => option.opcion || option.nombre || ''

/** The options and the note of a dish as the kitchen reads them. */
function noteOfPick(pick: DishPick) {
  const options = optionsOf(pick).map(nameOf).filter(Boolean).join(' | ')
  return [options, pick._nota?.trim()].filter(Boolean).join(' · ')
}

/** A menu of the cart with the dishes of courses that were chosen for it later. */
export const joinMenu = (header: MenuHeader, later: MenuHeader): MenuHeader => ({
  ...header,
  precio_base: sumMoney([header.precio_base, later.precio_base]),
  subItems: [...header.subItems, ...later.subItems],
})

/** The same menu for one more guest; `key` tells it from the others. */
export function anotherMenu(header: MenuHeader, key: string): MenuHeader {
  const id = `${header.id}_${key}`
  const subItems = header.subItems.map(dish => ({
    ...dish,
    parent_menu_id: id,
    ...(dish._menu_batch && { _menu_batch: 1 }),
  }))
  return { ...header, id, subItems }
}

/** Its price was charged with earlier courses: it only brings the later ones of a menu that its guest has begun. */
export const isLaterPart = ({ precio_base, subItems }: MenuHeader) =>
  subItems.some(({ precio_menu = 0 }) => precio_base < precio_menu)

/**
 * The order lines of a menu from a cart, one a dish. The notes name the options already; `withOptions` keeps them as the list
 * that is printed beside the note. `now` is an ISO time.
 */
export const linesOfMenu = (header: MenuHeader, now: string, { withOptions = false } = {}): OrderLine[] =>
  header.subItems.map((dish, place) => {
    const { nota, modifiers, modificaciones, ...line } = dish
    return {
      ...line,
      ...(withOptions
        ? { nota, modifiers, modificaciones }
        : modificaciones?.length && { opciones: keptOptions(dish) }),
      id: `${header.id}-${dish.id}-${place}`,
      // menus that were put in the cart before their dishes had prices
      precio_unitario: dish.precio_unitario ?? (place === 0 ? header.precio_base : 0),
      categoria_id: 'MENU',
      menu_nombre: header.nombre,
      estado_item: 'en_cocina',
      creado_el: now,
    }
  })

/** The order lines of courses that go to the kitchen at once, past the cart. */
export const linesOfCourses = (composition: Composition, courses: MenuCourse[], now: Date): OrderLine[] =>
  menusFor(composition, courses)
    .flatMap(menu => linesOfMenu(menu, now.toISOString(), { withOptions: true }))
    .map(line => {
      const notas = [line.notas, `[Menú ${composition.menu.nombre} · ${line.nombre_pase}]`]
        .filter(Boolean)
        .join(' · ')
      return { ...line, notas, nota: notas }
    })

/** The dessert that takes the place of one left for later; undefined while none is chosen. */
export function chosenDessert(composition: Composition): ChosenDessert | undefined {
  const [course] = startedCourses(composition)
  if (!course) return
  const [pick] = picksOf(composition, course.id)
  const line = dishLine(composition, course, pick, noteOfPick(pick))
  const { nombre, producto_id, estacion_id, estaciones_ids, notas, modifiers, modificaciones } = line
  return {
    ...{ id: pick.id, nombre, suplemento: pick.suplemento, producto_id, estacion_id },
    ...(estaciones_ids && { estaciones_ids }),
    ...{ notas, modifiers, modificaciones },
  }
}

/** Every course of these menus is in the cart or in the kitchen. */
export const isComplete = (composition: Composition) =>
  formatCourses(composition).every(course => composition.sent.includes(course.id))
