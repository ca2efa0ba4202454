/** The set menus that a person is putting together: how many, whole or half, and the dishes of each course. */
import { sumMoney } from '../money.ts'
import type { ChosenOption } from '../orders/order-line.ts'
import { coursesOf, isLater, type MenuCourse, priceOf, type SetMenu, surchargeOf } from './menu.ts'

/** A menu begun earlier, which gets the courses that it still lacks. */
export interface BegunMenu {
  /** The id that its dishes carry as `parent_menu_id`; dishes sent course by course carry none. */
  id?: string
  /** Under which it stands on the bill, whatever the menu is called by now. */
  name?: string
  half: boolean
  /** Ids of courses. */
  lacks: string[]
  /** The whole menu's price when it was begun; older dishes do not say it. */
  price?: number
  /** A dish that its guest has got carries the price. */
  isCharged: boolean
}

/** One chosen dish, of which several units may have been taken. */
export interface DishPick {
  /** Holds the id of the dish in the menu, by which the kitchen finds its station. */
  id: string
  nombre: string
  /** Surcharge for each unit. */
  suplemento: number
  qty: number
  producto_id?: string | null
  estacion_id?: string | null
  estaciones_ids?: string[] | null
  /** The dish that left the choice of the product. */
  _selectableParent?: string
  /** The dish of which this unit has options of its own. */
  _variantOf?: string
  _modifiers_flat?: ChosenOption[]
  _nota?: string
}

export interface Composition {
  menu: SetMenu
  /** In milliseconds; it keeps the ids of the menus apart from those of others. */
  startedAt: number
  /** Menus of the same kind that are put together at once. */
  size: number
  half: boolean
  /** Courses taken twice, by id. */
  doubled: string[]
  /** The dishes of each course, in the order in which they were first chosen. */
  picks: Record<string, DishPick[]>
  /** Courses that are already in the cart or in the kitchen, by id. */
  sent: string[]
  /** The menus that are continued; none in a fresh start. */
  begun: BegunMenu[]
  /** Menus whose price has been charged cannot become more. */
  most: number
}

export const startMenu = (menu: SetMenu, now: number): Composition => ({
  menu,
  startedAt: now,
  size: 1,
  half: false,
  doubled: [],
  picks: {},
  sent: [],
  begun: [],
  most: Number.POSITIVE_INFINITY,
})

/** Only one dish of a menu is chosen: the dessert that its guest had left for later. */
export function startDessert(menu: SetMenu, courseId: string): Composition {
  const course = menu.menu_pases.filter(({ id }) => id === courseId)
  const menu_pases = course.map(one => ({
    ...one,
    menu_items: one.menu_items?.filter(dish => !isLater(dish)),
  }))
  return {
    // it takes the place of one dish, so the course is not taken twice
    ...startMenu({ ...menu, menu_pases, reglas_oro: [] }, 0),
    begun: [{ half: false, lacks: [courseId], isCharged: true }],
    most: 1,
  }
}

/** The price of the menus was charged with an earlier course: their number and their kind are settled. */
export const isCharged = ({ begun, sent }: Composition) => begun.length > 0 || sent.length > 0

/** The price of the whole menu at this place of the batch; unknown when its older dishes do not say it. */
export const wholePriceOf = ({ menu, half, begun }: Composition, place: number) =>
  begun.length ? begun[place]?.price : priceOf(menu, half)

/** How much of that is still to be charged. */
export const basePriceOf = (composition: Composition, place: number) =>
  (composition.begun[place] ? composition.begun[place].isCharged : isCharged(composition))
    ? 0
    : (wholePriceOf(composition, place) ?? 0)

/** Whether the menus can be whole or half ones. */
export const offersHalf = (composition: Composition) =>
  (composition.menu.precio_medio_menu ?? 0) > 0 && !isCharged(composition)

/** The courses that this kind of menu has. */
export const formatCourses = ({ menu, half }: Composition) => coursesOf(menu, half)

/** The courses for which dishes can still be chosen. */
export const openCourses = (composition: Composition) =>
  formatCourses(composition).filter(course => !composition.sent.includes(course.id))

export const isDoubled = ({ doubled }: Composition, courseId: string) => doubled.includes(courseId)

/** Whether the menu at this place of the batch gets a dish of the course. */
export const takesCourse = ({ begun }: Composition, place: number, courseId: string) =>
  begun[place]?.lacks.includes(courseId) ?? true

/** How many of the menus get a dish of the course. */
const menusWith = (composition: Composition, courseId: string) =>
  Array.from({ length: composition.size }, (_, place) => place).filter(place =>
    takesCourse(composition, place, courseId),
  ).length

/** How many dishes the course takes. */
export const quotaOf = (composition: Composition, courseId: string) =>
  menusWith(composition, courseId) * (isDoubled(composition, courseId) ? 2 : 1)

export const picksOf = ({ picks }: Composition, courseId: string) => picks[courseId] ?? []

export const pickedIn = (composition: Composition, courseId: string) =>
  picksOf(composition, courseId).reduce((sum, pick) => sum + pick.qty, 0)

export const isFull = (composition: Composition, courseId: string) =>
  pickedIn(composition, courseId) >= quotaOf(composition, courseId)

/** How many dishes are still to be chosen in all courses. */
export const missingDishes = (composition: Composition) =>
  openCourses(composition).reduce(
    (sum, { id }) => sum + Math.max(0, quotaOf(composition, id) - pickedIn(composition, id)),
    0,
  )

/** The first course after this one that still lacks dishes: where to go on when this one is full. */
export function nextUnfilled(composition: Composition, courseId: string): MenuCourse | undefined {
  const courses = openCourses(composition)
  const place = courses.findIndex(course => course.id === courseId)
  return courses.slice(place + 1).find(course => !isFull(composition, course.id))
}

/** The price of the menus so far. The prices of options are never part of it. */
export function priceSoFar(composition: Composition, decimals = 2) {
  const { menu, size, picks } = composition
  const menus = Array.from({ length: size }, (_, place) => basePriceOf(composition, place))
  const surcharges = openCourses(composition)
    .filter(course => isDoubled(composition, course.id))
    .map(course => (surchargeOf(menu, course) ?? 0) * menusWith(composition, course.id))
  const supplements = Object.values(picks)
    .flat()
    .map(pick => pick.suplemento * pick.qty)
  return sumMoney([...menus, ...surcharges, ...supplements], decimals)
}

export function resize(composition: Composition, size: number): Composition {
  return trimmed({ ...composition, size: Math.min(Math.max(1, size), composition.most) })
}

/** Whole or half menus. Courses that the new kind does not have lose their dishes. */
export function chooseFormat(composition: Composition, half: boolean): Composition {
  const kept = new Set(coursesOf(composition.menu, half).map(course => course.id))
  return {
    ...composition,
    half,
    doubled: composition.doubled.filter(id => kept.has(id)),
    picks: Object.fromEntries(Object.entries(composition.picks).filter(([id]) => kept.has(id))),
  }
}

/** Takes a course twice in each menu, or once again. */
export function doubleCourse(composition: Composition, courseId: string, on: boolean): Composition {
  const others = composition.doubled.filter(id => id !== courseId)
  return trimmed({ ...composition, doubled: on ? [...others, courseId] : others })
}

/** Courses that hold more dishes than they take keep the ones chosen first. */
function trimmed(composition: Composition): Composition {
  const trim = (courseId: string, picks: DishPick[]) => {
    let left = quotaOf(composition, courseId)
    return picks.flatMap(pick => {
      const qty = Math.min(pick.qty, left)
      left -= qty
      return qty > 0 ? { ...pick, qty } : []
    })
  }
  const picks = Object.entries(composition.picks).map(([id, chosen]) => [id, trim(id, chosen)])
  return { ...composition, picks: Object.fromEntries(picks) }
}

export const withPicks = (composition: Composition, courseId: string, picks: DishPick[]): Composition => ({
  ...composition,
  picks: { ...composition.picks, [courseId]: picks },
})

/** These courses are in the cart or in the kitchen now. */
export const markSent = (composition: Composition, courseIds: string[]): Composition => ({
  ...composition,
  sent: [...composition.sent, ...courseIds],
  picks: Object.fromEntries(Object.entries(composition.picks).filter(([id]) => !courseIds.includes(id))),
  most: Math.min(composition.most, composition.size),
})
