/** From the chosen dishes to the menus in a cart, and from there to the lines of an order. */

import { sumMoney } from '../money.ts'
import type { ChosenDessert } from '../orders/line-changes.ts'
import type { LineState, OrderLine } from '../orders/order-line.ts'
import { unitPrice } from '../orders/prices.ts'
import {
  type Composition,
  formatCourses,
  isCharged,
  isDoubled,
  isFull,
  openCourses,
  pickedIn,
  picksOf,
  takesCourse,
} from './composition.ts'
import { type MenuCourse, priceOf, surchargeOf } from './menu.ts'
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
 * is left out. `now` is in milliseconds and keeps the ids apart.
 */
export function menusFor(composition: Composition, courses: MenuCourse[], now: number): MenuHeader[] {
  const { menu, size, begun } = composition
  const units = new Map(courses.map(course => [course.id, unitsOf(picksOf(composition, course.id))]))
  const headers: MenuHeader[] = []
  for (let place = 0; place < size; place++) {
    const own = courses.filter(course => takesCourse(composition, place, course.id))
    const dishes = own.flatMap(course =>
      (units.get(course.id) ?? [])
        .splice(0, isDoubled(composition, course.id) ? 2 : 1)
        .map(pick => ({ course, pick })),
    )
    if (dishes.length === 0) continue
    const id = begun[place]?.id ?? `menu_${menu.id}_${place}_${now}`
    const half = begun[place]?.half ?? composition.half
    const nombre = `MENU: ${menu.nombre}${half ? ' (Medio)' : ''}`
    const subItems = dishes.map(({ course, pick }) => ({
      ...dishLine(composition, course, pick, noteOfPick(pick)),
      id: pick.id,
      menu_nombre: nombre,
      parent_menu_id: id,
      suplemento: pick.suplemento,
    }))
    const surcharges = own
      .filter(course => isDoubled(composition, course.id))
      .map(course => surchargeOf(menu, course) ?? 0)
    const base = isCharged(composition) ? 0 : priceOf(menu, half)
    const precio_base = sumMoney([base, ...surcharges, ...dishes.map(({ pick }) => pick.suplemento)])
    if (place === 0) Object.assign(subItems[0], batchMarks(composition, half))
    headers.push({ id, nombre, precio_base, cantidad: 1, isMenuHeader: true, menu_id: menu.id, subItems })
  }
  return headers
}

const unitsOf = (picks: DishPick[]) => picks.flatMap(pick => Array<DishPick>(pick.qty).fill(pick))

const batchMarks = (composition: Composition, half: boolean) => ({
  _menu_batch: composition.size,
  _menu_half: half,
  _menu_base_charged: !isCharged(composition),
})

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
 * The order lines of a menu from a cart, one a dish; the first carries the menu's price. The notes name the options
 * already; `withOptions` keeps them as a list too. `now` is an ISO time.
 */
export const linesOfMenu = (
  header: MenuHeader,
  now: string,
  { stateOf = (_dish: OrderLine): LineState => 'en_cocina', withOptions = false } = {},
): OrderLine[] =>
  header.subItems.map((dish, place) => {
    const { suplemento: _included, nota, modifiers, modificaciones, ...line } = dish
    return {
      ...line,
      ...(withOptions && { nota, modifiers, modificaciones }),
      id: `${header.id}-${dish.id}-${place}`,
      precio_unitario: place === 0 ? unitPrice(header) : 0,
      categoria_id: 'MENU',
      menu_nombre: header.nombre,
      estado_item: stateOf(dish),
      creado_el: now,
    }
  })

/**
 * The order lines of courses that go to the kitchen at once, past the cart. The first carries the price of the whole
 * batch, charged with the first course, and the surcharges of these dishes.
 */
export function linesOfCourses(composition: Composition, courses: MenuCourse[], now: Date): OrderLine[] {
  const { menu, half, size } = composition
  const lines = courses.flatMap(course =>
    picksOf(composition, course.id).flatMap(pick =>
      Array.from({ length: pick.qty }, (_, unit) => ({
        ...dishLine(composition, course, pick, courseNote(menu.nombre, course, pick)),
        id: `partial_${course.id}_${pick.id}_${unit}_${now.getTime()}`,
        precio_unitario: 0,
        categoria_id: 'MENU',
        menu_nombre: menu.nombre,
        creado_el: now.toISOString(),
      })),
    ),
  )
  if (lines.length === 0) return []
  const supplements = courses.flatMap(course => unitsOf(picksOf(composition, course.id)))
  const price = sumMoney([
    isCharged(composition) ? 0 : priceOf(menu, half) * size,
    ...supplements.map(pick => pick.suplemento),
  ])
  return lines.with(0, { ...lines[0], precio_unitario: price, ...batchMarks(composition, half) })
}

/** What takes the place of a dessert that was left for later; undefined while none is chosen. */
export function chosenDessert(composition: Composition): ChosenDessert | undefined {
  const [course] = startedCourses(composition)
  if (!course) return
  const [pick] = picksOf(composition, course.id)
  const line = dishLine(composition, course, pick, noteOfPick(pick))
  return { ...line, id: pick.id, suplemento: pick.suplemento }
}

const courseNote = (menuName: string, course: MenuCourse, pick: DishPick) =>
  [noteOfPick(pick), `[Menú ${menuName} · ${course.nombre}]`].filter(Boolean).join(' · ')

/** Every course of these menus is in the cart or in the kitchen. */
export const isComplete = (composition: Composition) =>
  formatCourses(composition).every(course => composition.sent.includes(course.id))
