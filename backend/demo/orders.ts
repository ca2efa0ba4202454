/** Order lines, as the waiters' page sends them. */
import { sumMoney } from '../../domain/money.ts'
import type { LineState, OrderLine } from '../../domain/orders/order-line.ts'
import { weighedPrice } from '../../domain/orders/prices.ts'
import {
  addDish,
  linesOfMenu,
  menusFor,
  pickDish,
  resize,
  type SetMenu,
  startedCourses,
  startMenu,
} from '../../domain/set-menus/index.ts'
import { categoryId, optionNamed, products } from './menu.ts'

/** 1 starters, 2 mains, 4 drinks, 5 desserts. */
const courses: [course: number, categories: string[]][] = [
  [1, ['Para picar', 'Fríos', 'Mariscos']],
  [2, ['Arroces', 'Pescados', 'De la lonja', 'Carnes']],
  [4, ['Agua y refrescos', 'Cervezas', 'Vinos', 'Cafés e infusiones']],
  [5, ['Postres']],
]
/**
 * The table turned round, from category id to course: the id of 'Carnes' leads to 2. 'Bebidas'
 * itself has no course, so a product placed directly in it would get an undefined `pase`.
 */
const courseOf = new Map(courses.flatMap(([course, names]) => names.map(name => [categoryId(name), course])))

interface Wishes {
  /**
   * Names as in the option groups; an unknown one throws. They add their surcharge and are
   * repeated in the notes.
   */
  opciones?: string[]
  nota?: string
  /** Of a dish that is sold by weight. */
  gramos?: number
  urgente?: boolean
}

/** An order line; without a state it has been served. */
export function some(
  cantidad: number,
  nombre: string,
  estado_item: LineState = 'servido',
  { opciones = [], nota, gramos, urgente }: Wishes = {},
): OrderLine {
  const product = products.find(one => one.nombre === nombre)
  if (!product) throw new Error(`The demo has no dish "${nombre}"`)
  const options = opciones.map(optionNamed)
  // Missing or zero grams fall back to `precio_base`, which is 0 for a dish sold by weight, so
  // such a dish needs its `gramos`.
  const price = gramos ? weighedPrice(product, gramos) : product.precio_base
  // `precio_unitario` is for one unit, surcharges included, and is not multiplied by `cantidad`.
  // Notes with 600 grams and 'Al punto' read '600g | Al punto'. Without options or urgency those
  // keys are absent, not empty.
  return {
    producto_id: product.id,
    nombre,
    cantidad,
    precio_unitario: sumMoney([price, ...options.map(({ precio }) => precio)]),
    categoria_id: product.categoria_id,
    estacion_id: product.estacion_id,
    estaciones_ids: product.estaciones_ids,
    pase: courseOf.get(product.categoria_id),
    estado_item,
    notas: [gramos && `${gramos}g`, nota, ...opciones].filter(Boolean).join(' | '),
    ...(options.length && { opciones: options }),
    ...(urgente && { urgente }),
  }
}

/** One set menu a guest, each with a dish for every course; `states` says how far each course is. */
export function setMenus(menu: SetMenu, guests: string[][], states: LineState[]): OrderLine[] {
  // `resize` and `addDish` hand back the composition to go on with, hence the reassignment.
  let composition = resize(startMenu(menu, 0), guests.length)
  menu.menu_pases.forEach((course, place) => {
    // A guest's dishes must follow the order of `menu_pases`: `place` indexes both.
    for (const dishes of guests) {
      const dish = course.menu_items?.find(one => one.nombre_libre === dishes[place])
      if (!dish) throw new Error(`The demo's ${menu.nombre} has no dish "${dishes[place]}"`)
      const product = products.find(one => one.id === dish.producto_id)
      composition = addDish(composition, course.id, pickDish(dish, product))
    }
  })
  // Course 1 reads `states[0]`, and a line without a course counts as course 1, so `states` needs
  // an entry for every course number.
  return menusFor(composition, startedCourses(composition))
    .flatMap(header => linesOfMenu(header, ''))
    .map(line => ({ ...line, estado_item: states[(line.pase ?? 1) - 1] }))
}
