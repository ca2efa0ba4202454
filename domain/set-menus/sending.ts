/** From the chosen dishes to the menus in a cart, and from there to the lines of an order. */

import { sumMoney } from '../money.ts'
import type { ChosenDessert } from '../orders/line-changes.ts'
import type { LineState, OrderLine } from '../orders/order-line.ts'
import { unitPrice } from '../orders/prices.ts'
import {
  basePriceOf,
  type Composition,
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
import type { DishPick } from './picks.ts'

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
 * is left out. Every dish says what its menu costs: the database has one of them carry it.
 */
export function menusFor(composition: Composition, courses: MenuCourse[]): MenuHeader[] {
  const { menu, size, startedAt, begun } = composition
  const units = new Map(courses.map(course => [course.id, unitsOf(picksOf(composition, course.id))]))
  const headers: MenuHeader[] = []
  for (let place = 0; place < size; place++) {
    const id = begun[place]?.id ?? `menu_${menu.id}_${place}_${startedAt}`
    const half = begun[place]?.half ?? composition.half
    const nombre = `MENU: ${menu.nombre}${half ? ' (Medio)' : ''}`
    const whole = wholePriceOf(composition, place)
    const subItems = courses
      .filter(course => takesCourse(composition, place, course.id))
      .flatMap(course => {
        const twice = isDoubled(composition, course.id)
        const recargo = twice ? (surchargeOf(menu, course) ?? 0) : 0
        const picks = units.get(course.id)?.splice(0, twice ? 2 : 1) ?? []
        return picks.map((pick, unit) => ({
          ...dishLine(composition, course, pick, noteOfPick(pick)),
          id: pick.id,
          menu_nombre: nombre,
          parent_menu_id: id,
          ...(whole !== undefined && { precio_menu: whole }),
          suplemento: pick.suplemento,
          ...(recargo && { recargo }),
          precio_unitario: sumMoney([pick.suplemento, unit ? recargo : 0]),
          _menu_half: half,
        }))
      })
    const [first] = subItems
    if (!first) continue
    const base = basePriceOf(composition, place)
    first.precio_unitario = sumMoney([base, first.precio_unitario])
    if (place === 0) Object.assign(first, { _menu_batch: size, _menu_base_charged: base > 0 })
    const precio_base = sumMoney(subItems.map(unitPrice))
    headers.push({ id, nombre, precio_base, cantidad: 1, isMenuHeader: true, menu_id: menu.id, subItems })
  }
  return headers
}

const unitsOf = (picks: DishPick[]) => picks.flatMap(pick => Array<DishPick>(pick.qty).fill(pick))

/** What every line of a dish says, whichever way it goes to the kitchen. */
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
  const options = optionsOf(pick).map(nameOf).filter(Boolean).join(' | ') || pick.notas
  return [options, pick._nota?.trim()].filter(Boolean).join(' · ')
}

/** A menu of the cart with the dishes of courses that were chosen for it later. */
export const joinMenu = (header: MenuHeader, later: MenuHeader): MenuHeader => ({
  ...header,
  precio_base: sumMoney([header.precio_base, later.precio_base]),
  subItems: [...header.subItems, ...later.subItems],
})

/**
 * The order lines of a menu from a cart, one a dish. The notes name the options already; `withOptions` keeps them as a
 * list too. `now` is an ISO time.
 */
export const linesOfMenu = (
  header: MenuHeader,
  now: string,
  { stateOf = (_dish: OrderLine): LineState => 'en_cocina', withOptions = false } = {},
): OrderLine[] =>
  header.subItems.map((dish, place) => {
    const { nota, modifiers, modificaciones, ...line } = dish
    return {
      ...line,
      ...(withOptions && { nota, modifiers, modificaciones }),
      id: `${header.id}-${dish.id}-${place}`,
      // menus that were put in the cart before their dishes had prices
      precio_unitario: dish.precio_unitario ?? (place === 0 ? header.precio_base : 0),
      categoria_id: 'MENU',
      menu_nombre: header.nombre,
      estado_item: stateOf(dish),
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

/** What takes the place of a dessert that was left for later; undefined while none is chosen. */
export function chosenDessert(composition: Composition): ChosenDessert | undefined {
  const [course] = startedCourses(composition)
  if (!course) return
  const [pick] = picksOf(composition, course.id)
  const line = dishLine(composition, course, pick, noteOfPick(pick))
  return { ...line, id: pick.id, suplemento: pick.suplemento }
}

/** Every course of these menus is in the cart or in the kitchen. */
export const isComplete = (composition: Composition) =>
  formatCourses(composition).every(course => composition.sent.includes(course.id))
