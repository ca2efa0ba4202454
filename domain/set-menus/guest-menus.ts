/**
 * Set menus that guests put together on their phones. A phone only names what was chosen; `composeForGuest` makes the
 * menus of it anew from what the restaurant offers by then, in the backend as well as on a phone whose menu has changed.
 */
import { asAsked, firstOptions, isOneOf, keptOption } from '../options.ts'
import type { KeptOption, ModifierOption } from '../orders/order-line.ts'
import {
  type Composition,
  chooseFormat,
  type DishPick,
  doubleCourse,
  formatCourses,
  isFull,
  offersHalf,
  openCourses,
  pickedIn,
  picksOf,
  resize,
  startMenu,
} from './composition.ts'
import { dishName, isLater, type MenuDish, otherCourseSurcharge, type SetMenu, surchargeOf } from './menu.ts'
import { addDish, dishOfPick, pickDish, pickFromCourse, pickProduct, pickVariant } from './picks.ts'

/** Everything is named by its id. */
interface GuestMenus {
  menu: string
  size: number
  half: boolean
  doubled: string[]
  dishes: GuestDish[]
}

interface GuestDish {
  /** The course that it fills. */
  course: string
  /** A dish of that course, or of another one. */
  dish: string
  /** Taken for a dish that leaves the choice. */
  product?: string
  /** An option has no id: it is named by its group and its name. */
  options: { group: string; name: string }[]
  units: number
  /** Of a pick with options of its own: its diner may be choosing them while the menus are made anew. */
  key?: string
}

/** Products besides the menu; those that are sold out are not among them. */
export interface Larder {
  products: {
    id: string
    nombre: string
    modificadores_ids: string[]
    estacion_id?: string | null
    estaciones_ids?: string[] | null
  }[]
  groups: { id: string; nombre: string; tipo: string; opciones: ModifierOption[] }[]
}

/** Guests ask a waiter for more menus. */
const mostMenus = 20

export const startForGuest = (menu: SetMenu, now: number): Composition => ({
  ...startMenu(menu, now),
  most: mostMenus,
})

const lists = new WeakMap<{ id: string }[], Map<string, { id: string }>>()

/** A menu of thousands of dishes asks for thousands of them, each a hundred times, and everybody else waits. */
function withId<Thing extends { id: string }>(list: Thing[], id: string) {
  const known = lists.get(list) ?? new Map(list.map(thing => [thing.id, thing]))
  lists.set(list, known)
  return known.get(id) as Thing | undefined
}

const productWith = ({ products }: Larder, id?: string | null) => (id ? withId(products, id) : undefined)

/** The groups of options that a dish is offered with. */
export const optionGroupsOf = (larder: Larder, productId?: string | null) =>
  asAsked(
    (productWith(larder, productId)?.modificadores_ids ?? []).flatMap(id => withId(larder.groups, id) ?? []),
  )

export const isSoldOut = (larder: Larder, { producto_id, opciones_productos }: MenuDish) =>
  opciones_productos?.length
    ? !opciones_productos.some(choice => productWith(larder, choice.producto_id))
    : Boolean(producto_id) && !productWith(larder, producto_id)

/** The dish as it can be taken now; nothing when it cannot. `key` as for a variant. */
export function pickForGuest(
  composition: Composition,
  larder: Larder,
  { course: courseId, dish: dishId, product: productId, options }: Omit<GuestDish, 'units'>,
  key: string,
): DishPick | undefined {
  const { menu } = composition
  const courses = formatCourses(composition)
  const course = courses.find(({ id }) => id === courseId)
  const origin = courses.find(({ menu_items }) => menu_items?.some(({ id }) => id === dishId))
  const dish = origin?.menu_items?.find(({ id }) => id === dishId)
  if (!course || !origin || !dish || isSoldOut(larder, dish)) return
  const choice = dish.opciones_productos?.find(({ producto_id }) => producto_id === productId)
  const product = productWith(larder, choice ? productId : dish.producto_id)
  const chosen = optionsFrom(larder, product?.id, options)
  if (!chosen) return

  if (origin !== course) {
    if (!isOfferedElsewhere(menu, dish)) return
    const pick = pickFromCourse(origin, dish, otherCourseSurcharge(menu, course), product, chosen)
    const known = { ...pick, producto_id: product?.id ?? null }
    return optionGroupsOf(larder, product?.id).length
      ? { ...known, id: `${pick.id}_u_${key}`, _variantOf: pick.id }
      : known
  }
  if (dish.opciones_productos?.length)
    return choice && product ? pickProduct(dish, choice, product, chosen) : undefined
  return optionGroupsOf(larder, product?.id).length
    ? pickVariant(dish, key, product, chosen)
    : pickDish(dish, product)
}

/** Whether another course may have the dish, where the menu allows that at all. */
export const isOfferedElsewhere = (menu: SetMenu, dish: MenuDish) =>
  menu.permitir_platos_otros_pases === true && !isLater(dish) && !dish.opciones_productos?.length

/**
 * The chosen options, with the first one of each group of which one must be and none is. Nothing when one of them is not
 * offered, or does not go with another.
 */
function optionsFrom(larder: Larder, productId: string | undefined, options: GuestDish['options']) {
  const groups = optionGroupsOf(larder, productId)
  const chosen = groups.map((group): KeptOption[] => {
    const wanted = options.filter(one => one.group === group.id).map(({ name }) => name)
    const found = group.opciones.filter(({ nombre }) => wanted.includes(nombre))
    return isOneOf(group) && found.length > 1 ? [] : found.map(option => keptOption(group.id, option))
  })
  if (chosen.flat().length !== options.length) return
  return groups.flatMap((group, place) => (chosen[place].length ? chosen[place] : firstOptions([group])))
}

// ---------------------------------------------------------------- there and back

export const namesOf = (composition: Composition): GuestMenus => ({
  menu: composition.menu.id,
  size: composition.size,
  half: composition.half,
  doubled: composition.doubled,
  dishes: openCourses(composition).flatMap(({ id: course }) =>
    picksOf(composition, course).map(pick => ({
      course,
      dish: dishOfPick(composition, pick)?.id ?? '',
      ...(pick._selectableParent && { product: pick.producto_id ?? '' }),
      options: (pick._modifiers_flat ?? []).map(({ grupo = '', opcion = '' }) => ({
        group: grupo,
        name: opcion,
      })),
      units: pick.qty,
      ...(pick._variantOf && { key: pick.id.split('_u_')[1] }),
    })),
  ),
})

/** `lost` are dishes that these menus cannot have, or not so many of them. */
export function composeForGuest(menu: SetMenu, larder: Larder, asked: GuestMenus, now: number) {
  const whole = startForGuest(menu, now)
  const empty = asked.half && offersHalf(whole) ? chooseFormat(whole, true) : whole
  const twice = formatCourses(empty).filter(
    course => asked.doubled.includes(course.id) && surchargeOf(menu, course) !== undefined,
  )
  let composition = twice.reduce((menus, { id }) => doubleCourse(menus, id, true), resize(empty, asked.size))
  const lost = asked.dishes.filter((dish, place) => {
    const pick = pickForGuest(composition, larder, dish, dish.key ?? String(place))
    if (!pick) return true
    const wanted = pickedIn(composition, dish.course) + dish.units
    while (pickedIn(composition, dish.course) < wanted && !isFull(composition, dish.course))
      composition = addDish(composition, dish.course, pick)
    return pickedIn(composition, dish.course) < wanted
  })
  return { composition, lost }
}

/** The name of a dish that was lost, as far as anybody still knows. */
export const nameIn = ({ menu }: Composition, larder: Larder, { dish: id }: GuestDish) => {
  const dish = menu.menu_pases.flatMap(({ menu_items = [] }) => menu_items).find(one => one.id === id)
  return dish && dishName(dish, productWith(larder, dish.producto_id))
}
