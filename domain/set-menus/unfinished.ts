/** Set menus of a table that still lack courses, and how to go on with them. */
import type { OrderLine } from '../orders/order-line.ts'
import { isToBeChosen } from '../orders/readers.ts'
import { type BegunMenu, type Composition, startMenu } from './composition.ts'
import { coursesOf, type MenuCourse, type SetMenu } from './menu.ts'

export interface UnfinishedMenu {
  menu: SetMenu
  /** Courses that every menu has, of how many. */
  sentCount: number
  totalCount: number
  pendingPaseNames: string[]
  /** How many menus lack each of these courses. */
  pendingDetail: { nombre: string; count: number }[]
  totalBatches: number
  /** How many menus lack something. */
  pendingUnits: number
  /** The menus that lack something: all of them are continued together. */
  begun: BegunMenu[]
}

/** The ids of the set menus among these lines, in the order in which they were sent. */
export const menuIdsIn = (lines: OrderLine[]) => [
  ...new Set(lines.filter(isCourseLine).map(line => line.menu_id as string)),
]

/** A dish that was taken off makes room for another one. */
const isCourseLine = (line: OrderLine) =>
  !!line.es_menu && !!line.menu_id && !!line.menu_pase_id && line.estado_item !== 'cancelado'

/**
 * The courses that a menu still lacks at its table; null when nothing does. `lines` are those of the table's unpaid orders,
 * followed by the dishes (`subItems`) of the menus in the cart.
 */
export function findUnfinished(menu: SetMenu, lines: OrderLine[]): UnfinishedMenu | null {
  const served = servedMenus(lines.filter(line => isCourseLine(line) && line.menu_id === menu.id))
  // whole and half menus have different courses: each kind is looked at on its own
  const kinds = [false, true]
    .map(half =>
      kindOf(
        menu,
        half,
        served.filter(one => one.half === half),
      ),
    )
    .filter(kind => kind.count > 0)
  const courses = coursesOf(menu, false).filter(({ id }) => kinds.some(kind => kind.courseIds.includes(id)))
  const pending = courses
    .map(course => ({ course, count: sum(kinds.map(kind => kind.shortfall(course.id))) }))
    .filter(({ count }) => count > 0)
  if (pending.length === 0) return null
  return {
    menu,
    sentCount: courses.length - pending.length,
    totalCount: courses.length,
    pendingPaseNames: pending.map(({ course }) => course.nombre),
    pendingDetail: pending.map(({ course, count }) => ({ nombre: course.nombre, count })),
    totalBatches: sum(kinds.map(kind => kind.count)),
    pendingUnits: Math.max(...pending.map(({ count }) => count)),
    begun: kinds.flatMap(kind => kind.begun()),
  }
}

const sum = (numbers: number[]) => numbers.reduce((one, other) => one + other, 0)

/** A menu without an id stands for all older dishes that were sent course by course. */
interface ServedMenu extends Omit<BegunMenu, 'lacks'> {
  courseIds: Set<string>
}

/** The menus to which these lines belong. */
function servedMenus(lines: OrderLine[]): ServedMenu[] {
  const byMenu = new Map<string | undefined, OrderLine[]>()
  for (const line of lines) {
    const id = line.parent_menu_id || undefined
    byMenu.set(id, [...(byMenu.get(id) ?? []), line])
  }
  return [...byMenu].map(([id, own]) => ({
    id,
    name: (id && own[0].menu_nombre) || undefined,
    half: isHalf(own),
    price: own.find(line => line.precio_menu !== undefined)?.precio_menu,
    isCharged: own.some(line => !isToBeChosen(line)),
    courseIds: new Set(own.map(line => line.menu_pase_id as string)),
  }))
}

/** Every dish says it; of older ones only the first of a batch, and the menu's name. */
const isHalf = (lines: OrderLine[]) =>
  lines.find(line => typeof line._menu_half === 'boolean')?._menu_half ??
  / \(Medio\)$/.test(lines[0].menu_nombre ?? '')

function kindOf(menu: SetMenu, half: boolean, served: ServedMenu[]) {
  const courseIds = coursesOf(menu, half).map((course: MenuCourse) => course.id)
  const having = (id: string) => served.filter(one => one.courseIds.has(id)).length
  const known = served.filter(one => one.id && courseIds.some(id => one.courseIds.has(id)))
  const count = Math.max(known.length, ...courseIds.map(having))
  const shortfall = (id: string) => (courseIds.includes(id) ? count - having(id) : 0)

  /** The known menus that lack a course get it; what is left over goes to menus without an id. */
  const begun = () => {
    const menus = known.map(one => ({ ...one, lacks: [] as string[] }))
    const unknown: BegunMenu[] = []
    for (const course of courseIds) {
      const getting: BegunMenu[] = menus.filter(one => !one.courseIds.has(course)).slice(0, shortfall(course))
      for (let rest = shortfall(course) - getting.length, place = 0; rest > 0; rest--, place++) {
        unknown[place] ??= { half, lacks: [], isCharged: true }
        getting.push(unknown[place])
      }
      for (const one of getting) one.lacks.push(course)
    }
    return [...menus.map(({ courseIds: _had, ...one }) => one), ...unknown].filter(
      one => one.lacks.length > 0,
    )
  }
  return { courseIds, count, shortfall, begun }
}

/** Goes on with unfinished menus: each gets the courses that it lacks. `now` as for a new one. */
export function resumeMenu({ menu, begun }: UnfinishedMenu, now: number): Composition {
  const half = begun.every(one => one.half)
  const complete = coursesOf(menu, half).filter(({ id }) => !begun.some(one => one.lacks.includes(id)))
  return {
    ...startMenu(menu, now),
    half,
    sent: complete.map(course => course.id),
    begun,
    size: begun.length,
    // dishes sent course by course do not say for how many menus they were
    most: begun.every(one => one.id) ? begun.length : Number.POSITIVE_INFINITY,
  }
}
