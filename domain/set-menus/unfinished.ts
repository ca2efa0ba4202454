/** Set menus of a table that still lack courses, and how to go on with them. */
import type { OrderLine } from '../orders/order-line.ts'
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
  /** The menus to go on with. */
  next: Resumption
}

interface Resumption {
  half: boolean
  /** Ids of the courses that are complete. */
  sent: string[]
  menus: BegunMenu[]
}

/** The ids of the set menus among these lines, in the order in which they were sent. */
export const menuIdsIn = (lines: OrderLine[]) => [
  ...new Set(lines.filter(isCourseLine).map(line => line.menu_id as string)),
]

const isCourseLine = (line: OrderLine) => !!line.es_menu && !!line.menu_id && !!line.menu_pase_id

/**
 * What a menu still lacks at its table; null when nothing does. `lines` are those of the table's unpaid orders,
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
  const next = kinds.find(kind => kind.pending.length > 0)
  if (!next) return null

  const courses = coursesOf(menu, false).filter(({ id }) => kinds.some(kind => kind.courseIds.includes(id)))
  const pending = courses
    .map(course => ({ course, count: kinds.reduce((sum, kind) => sum + kind.shortfall(course.id), 0) }))
    .filter(({ count }) => count > 0)
  return {
    menu,
    sentCount: courses.length - pending.length,
    totalCount: courses.length,
    pendingPaseNames: pending.map(({ course }) => course.nombre),
    pendingDetail: pending.map(({ course, count }) => ({ nombre: course.nombre, count })),
    totalBatches: kinds.reduce((sum, kind) => sum + kind.count, 0),
    pendingUnits: Math.max(...pending.map(({ count }) => count)),
    next: {
      half: next.half,
      sent: next.courseIds.filter(id => next.shortfall(id) === 0),
      menus: next.begun(),
    },
  }
}

interface ServedMenu {
  /** Undefined for dishes sent course by course, which count as one menu. */
  id?: string
  half: boolean
  courseIds: Set<string>
}

/** The menus to which these lines belong. One that was cancelled whole does not count. */
function servedMenus(lines: OrderLine[]): ServedMenu[] {
  const byMenu = new Map<string | undefined, OrderLine[]>()
  for (const line of lines) {
    const id = line.parent_menu_id || undefined
    byMenu.set(id, [...(byMenu.get(id) ?? []), line])
  }
  return [...byMenu]
    .filter(([, own]) => own.some(line => line.estado_item !== 'cancelado'))
    .map(([id, own]) => ({
      id,
      half: isHalf(own),
      courseIds: new Set(own.map(line => line.menu_pase_id as string)),
    }))
}

/** The first dish of a batch says it; the menu's name says it on the others. */
const isHalf = (lines: OrderLine[]) =>
  lines.find(line => typeof line._menu_half === 'boolean')?._menu_half ??
  / \(Medio\)$/.test(lines[0].menu_nombre ?? '')

function kindOf(menu: SetMenu, half: boolean, served: ServedMenu[]) {
  const courseIds = coursesOf(menu, half).map((course: MenuCourse) => course.id)
  const having = (id: string) => served.filter(one => one.courseIds.has(id)).length
  const count = Math.max(0, ...courseIds.map(having))
  const shortfall = (id: string) => (courseIds.includes(id) ? count - having(id) : 0)
  const pending = courseIds.filter(id => shortfall(id) > 0)

  /** The known menus that lack a course get it; what is left over goes to menus without an id. */
  const begun = () => {
    const known: BegunMenu[] = served.filter(one => one.id).map(one => ({ id: one.id, lacks: [] }))
    const unknown: BegunMenu[] = []
    for (const course of pending) {
      const lacking = known.filter(one => !served.find(({ id }) => id === one.id)?.courseIds.has(course))
      const getting = lacking.slice(0, shortfall(course))
      for (let rest = shortfall(course) - getting.length, place = 0; rest > 0; rest--, place++) {
        unknown[place] ??= { lacks: [] }
        getting.push(unknown[place])
      }
      for (const one of getting) one.lacks.push(course)
    }
    return [...known.filter(one => one.lacks.length > 0), ...unknown]
  }
  return { half, courseIds, count, shortfall, pending, begun }
}

/** Goes on with unfinished menus: their complete courses are done, the others go to the menus that lack them. */
export function resumeMenu({ menu, next }: UnfinishedMenu): Composition {
  const { half, sent, menus } = next
  return {
    ...startMenu(menu),
    half,
    sent,
    begun: menus,
    size: menus.length,
    // dishes sent course by course do not say for how many menus they were
    most: menus.every(one => one.id) ? menus.length : Number.POSITIVE_INFINITY,
  }
}
