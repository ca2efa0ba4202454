/** How the kitchen reads its dishes on paper: by courses, set menus together, each dish with its options and notes. */
import { groupBy } from '../group-by.ts'
import type { OrderLine } from '../orders/order-line.ts'
import { quantityOf } from '../orders/prices.ts'
import {
  courseNameOf,
  courseOf,
  dishListOf,
  isDish,
  isToBeChosen,
  optionNames,
  ownNoteOf,
} from '../orders/readers.ts'
import { stateOf } from '../orders/states.ts'
import { line, type Part, rule, type Style, wrap } from './document.ts'
import { capitals } from './texts.ts'

export const columns = 42
export const small: Style = { align: 'left', width: 1, height: 1, em: false }
export const tall: Style = { align: 'left', font: 'a', width: 1, height: 2, em: false }
export const large = (size: 2 | 3, em = true): Style => ({
  align: 'center',
  font: 'a',
  width: size,
  height: size,
  em,
})

/** Another till may have printed the ticket before: of two that say the same the cook follows one. */
export const doubt = (mayBeOut: boolean): Part[] =>
  mayBeOut
    ? [
        line(' POSIBLE DUPLICADO ', { ...large(2), reverse: true }),
        line('Mira si ya ha salido', { align: 'center' }),
      ]
    : []

/** Where a dish stands within its course, as its category says. */
export type Rank = (dish: OrderLine) => number

/** The dishes of an order to cook; those of a set menu know their menu. */
export const dishesOfOrder = (lines: OrderLine[]): OrderLine[] =>
  lines
    .filter(isToCook)
    .flatMap(
      menu =>
        dishListOf(menu)?.map(dish => ({
          es_menu: true,
          menu_id: menu.menu_id ?? menu._menuId,
          menu_nombre: menu.nombre,
          parent_menu_id: menu.id,
          ...dish,
        })) ?? [menu],
    )
    .filter(isToCook)

const isToCook = (dish: OrderLine) => isDish(dish) && !isToBeChosen(dish) && stateOf(dish) !== 'cancelado'

const grouped = (dishes: OrderLine[], keyOf: (dish: OrderLine) => string | number) => [
  ...groupBy(dishes, keyOf).values(),
]

const inOrder = (dishes: OrderLine[], place: (dish: OrderLine) => number) =>
  [...dishes].sort((one, other) => place(one) - place(other))

// ---------------------------------------------------------------- by courses

const courseNames = ['1º Plato', '2º Plato', '3º Plato', 'Bebidas', 'Postres']
const courseName = (course: number) => courseNames[course - 1] ?? `${course}º Plato`
const courseLine = (name: string) => line(`· · · ${name} · · ·`, { ...tall, em: true })

const isOfMenu = (dish: OrderLine) => dish.es_menu === true && !!(dish.menu_id || dish.menu_nombre)

/** Its name without the mark that lines of orders put before it. */
const menuTitle = (dish: OrderLine) => capitals((dish.menu_nombre || 'Menú').replace(/^men[uú]:\s*/i, ''))

export function dishesForCooks(dishes: OrderLine[], rank: Rank): Part[] {
  const menus = grouped(dishes.filter(isOfMenu), dish => `${dish.menu_id} ${menuTitle(dish)}`)
  return [
    ...plainDishes(
      dishes.filter(dish => !isOfMenu(dish)),
      rank,
    ),
    ...menus.flatMap(menuDishes),
  ]
}

function plainDishes(dishes: OrderLine[], rank: Rank) {
  const courses = grouped(inOrder(dishes, courseOf), courseOf)
  return courses.flatMap(ofCourse => [
    ...(courses.length > 1 && courseOf(ofCourse[0]) ? [courseLine(courseName(courseOf(ofCourse[0])))] : []),
    ...inOrder(ofCourse, rank).flatMap(dish => dishLines(dish, quantityOf(dish), 3)),
  ])
}

/** All menus of one kind together: the cook sees how many of each dish a course takes. */
function menuDishes(dishes: OrderLine[]) {
  const menus = new Set(dishes.map(dish => dish.parent_menu_id).filter(Boolean)).size
  const frame = rule('=', 32, { ...small, align: 'center' })
  const title = `${menuTitle(dishes[0])}${menus > 1 ? ` (x${menus})` : ''}`
  const courses = grouped(
    inOrder(dishes, courseOf),
    dish => dish.menu_pase_id || courseNameOf(dish) || String(courseOf(dish)),
  )
  return [
    frame,
    ...wrap(title, columns / 2 - 6).map(text => line(`** ${text} **`, large(2))),
    frame,
    ...courses.flatMap(ofCourse => [
      courseLine(courseNameOf(ofCourse[0]) || `Pase ${courseOf(ofCourse[0])}`),
      ...together(ofCourse).flatMap(({ dish, units }) => dishLines(dish, units, 3)),
    ]),
    frame,
  ]
}

/** Set menus and single dishes course by course, for whoever brings the courses together. */
export function dishesByCourse(dishes: OrderLine[]): Part[] {
  const courses = grouped(inOrder(dishes, courseOf), courseOf)
  return courses.flatMap(ofCourse => [
    ...(courseOf(ofCourse[0]) && (courses.length > 1 || ofCourse.some(isOfMenu))
      ? [courseLine(ofCourse.map(courseNameOf).find(Boolean) || courseName(courseOf(ofCourse[0])))]
      : []),
    ...ofCourse.flatMap(dish => dishLines(dish, quantityOf(dish), 2)),
  ])
}

// ---------------------------------------------------------------- one dish

/** Equal dishes on one line, with all their units. */
export const together = (dishes: OrderLine[]) =>
  grouped(dishes, whatItIs).map(equal => ({
    dish: equal[0],
    units: equal.reduce((sum, dish) => sum + quantityOf(dish), 0),
  }))

const whatItIs = (dish: OrderLine) =>
  JSON.stringify([
    dish.nombre,
    optionNames(dish).sort(),
    ownNoteOf(dish),
    dish.urgente === true,
    isHeld(dish),
  ])

/** Its course has not been released yet. */
const isHeld = (dish: OrderLine) => stateOf(dish) === 'en_espera'

export const dishLines = (dish: OrderLine, units: number, height: 2 | 3): Part[] => [
  ...(dish.urgente ? [line(' ¡SALE YA! ', { ...tall, em: true, reverse: true })] : []),
  ...(isHeld(dish) ? [line(' EN ESPERA ', { ...tall, reverse: true })] : []),
  ...wrap(`${units}x ${dish.nombre}`, columns / 2, '   ').map(text =>
    line(text, { align: 'left', font: 'a', width: 2, height, em: true }),
  ),
  ...howItIsWanted(dish),
]

/** Its options and its note. */
export function howItIsWanted(dish: OrderLine): Part[] {
  const note = ownNoteOf(dish)
  return [...optionNames(dish).map(option => `+ ${option}`), ...(note ? [`* ${note}`] : [])].flatMap(words =>
    wrap(words, columns - 2, '  ').map(text => line(`  ${text}`, tall)),
  )
}
