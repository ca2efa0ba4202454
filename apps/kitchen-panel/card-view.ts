/** The contents of an order's card: worked out once for each change of the order, drawn by card.ts. */
import { waitsSince } from '../../domain/orders/kitchen-board.ts'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { courseNameOf, courseOf, dishListOf, isDish, isToBeChosen } from '../../domain/orders/readers.ts'
import { isDone, isServed, stateOf } from '../../domain/orders/states.ts'
import { openMarchedCourse } from '../../domain/orders/urgency.ts'
import type { Order } from './records.ts'

/** A dish on the card, with its place in the stored order. */
export interface Row {
  /** "<order id>-<line>" or "<order id>-<line>-<dish of its set menu>". */
  key: string
  position: number
  place?: number
  dish: OrderLine
  /** The line that carries the dish, when it is one of a set menu's own. */
  menu?: OrderLine
  course: number
  /** Was held when the card was made: nobody has to read it from afar yet. */
  waits: boolean
  /** The button that starts this held course stands over the row. */
  marches?: true
}

/** By it the notes of an order are marked as new, as dishes are by the key of their row. */
export const notesKey = (orderId: string) => `${orderId}-notas`

/** By it a dish is marked that is wanted otherwise than before. */
export const changedKey = (rowKey: string) => `${rowKey}-cambio`

/** Dishes of one course, under its name. */
interface CourseGroup {
  /** 0 when the dishes have none. */
  course: number
  label: string
  held: boolean
  rows: Row[]
}

/** The courses of one set menu, or of the dishes à la carte. */
export interface Section {
  key: string
  menu: string | null
  courses: CourseGroup[]
}

export interface Card {
  order: Order
  /** The table's number, or who takes the order along. */
  title: string
  /** The end of the order's id, by which takeaway orders are called; "" at tables. */
  number: string
  takeaway: boolean
  /** Dishes that this screen has to do with, served ones too. */
  dishes: OrderLine[]
  /** Since when the oldest of them waits that is not served yet, in milliseconds. */
  since: number
  /** The course that the waiter released last, while it is open. */
  marched: { course: number; label: string; releasedAt: string | null } | null
  /** Something is cooking or at the pass. */
  isActive: boolean
  /** Stands among the cards with work to do: a set menu does until its last course is served. */
  isPending: boolean
  /** Nothing waits but at the pass: the button that serves all of it stands on the card. */
  allAtPass: boolean
  sections: Section[]
}

interface Choice {
  /** Whether a dish is shown on this screen. */
  isShown: (dish: OrderLine) => boolean
  hideWaiting: boolean
}

/** Null when this screen has nothing to do for the order. */
export function cardOf(order: Order, { isShown, hideWaiting }: Choice): Card | null {
  const rows = rowsOf(order).filter(row => isShown(row.dish))
  if (!order.unreadable && hasNothingToDo(rows)) return null

  const shown = rows
    .filter(row => !isServed(row.dish) && !(hideWaiting && isHeld(row)))
    .sort((a, b) => byMenu(a, b) || a.course - b.course)
  const heldCourse = Math.min(...rows.filter(canStart).map(row => row.course))
  const first = shown.find(row => canStart(row) && row.course === heldCourse)
  if (first) first.marches = true

  const dishes = rows.map(row => row.dish)
  const marched = openMarchedCourse({ ...order, items: dishes })
  return {
    order,
    title: titleOf(order),
    number: isTakeaway(order) ? `#${order.id.slice(-4)}` : '',
    takeaway: isTakeaway(order),
    dishes,
    since: waitsSince(order, dishes),
    marched: marched && { ...marched, label: marchedCourseLabel(dishes, marched.course) },
    isActive: !!order.unreadable || dishes.some(isActive),
    isPending: !!order.unreadable || rows.some(({ dish, menu }) => isActive(menu ?? dish)),
    allAtPass: isAllAtPass(shown),
    sections: sectionsOf(shown, rows),
  }
}

/** A dessert still to be chosen keeps no card on the board. */
const hasNothingToDo = (rows: Row[]) => rows.every(({ dish }) => isDone(dish) || isToBeChosen(dish))

export const isHeld = (row: Pick<Row, 'dish'>) => stateOf(row.dish) === 'en_espera'
const canStart = (row: Row) => isHeld(row) && !isToBeChosen(row.dish)
const isActive = (dish: OrderLine) => ['en_cocina', 'en_pase'].includes(stateOf(dish))

export function isAllAtPass(rows: Row[]) {
  const going = rows.filter(({ dish }) => isActive(dish))
  return going.length > 0 && going.every(({ dish }) => stateOf(dish) === 'en_pase')
}

function rowsOf(order: Order): Row[] {
  return order.items.flatMap((line, position) => {
    const key = `${order.id}-${position}`
    const dishes = dishListOf(line)
    const seen = (dish: OrderLine) => ({ position, dish, course: courseOf(dish), waits: isHeld({ dish }) })
    if (!dishes) return isDish(line) ? { key, ...seen(line) } : []
    return dishes.map((dish, place) => ({ key: `${key}-${place}`, place, menu: line, ...seen(dish) }))
  })
}

// ---------------------------------------------------------------- who it is for

const takeawayKinds = ['Llevar', 'Online', 'Para Llevar', 'Domicilio']

export const isTakeaway = (order: Pick<Order, 'tipo'>) => takeawayKinds.includes(order.tipo)

export const titleOf = ({ tipo, mesas, datos_cliente }: Pick<Order, 'tipo' | 'mesas' | 'datos_cliente'>) =>
  mesas?.numero_mesa || (isTakeaway({ tipo }) ? datos_cliente.nombre || 'Cliente' : 'BARRA')

// ---------------------------------------------------------------- courses

const ordinals = ['PRIMEROS', 'SEGUNDOS', 'TERCEROS', 'CUARTOS', 'QUINTOS', 'SEXTOS']

/** "SEGUNDOS", or what the set menu calls that course. */
const marchedCourseLabel = (dishes: OrderLine[], course: number) =>
  dishes.find(dish => courseOf(dish) === course && dish.pase_nombre)?.pase_nombre?.toUpperCase() ||
  ordinals[course - 1] ||
  `PASE ${course}º`

const courseNames = ['1º Plato / Entrantes', '2º Plato', '3º Plato', 'Bebidas', 'Postres']

const courseLabel = ({ dish, course }: Row) =>
  courseNameOf(dish) || courseNames[course - 1] || `Pase ${course}`

// ---------------------------------------------------------------- set menus

const menuKey = ({ dish }: Row) => (dish.es_menu && dish.menu_id ? `m_${dish.menu_id}` : '')

/** Set menus first, then the dishes à la carte. */
function byMenu(a: Row, b: Row) {
  const [one, other] = [menuKey(a), menuKey(b)]
  if (one === other) return 0
  return one && (!other || one < other) ? -1 : 1
}

function sectionsOf(shown: Row[], all: Row[]): Section[] {
  const sections: Section[] = []
  for (const row of shown) {
    const key = menuKey(row)
    let section = sections.at(-1)
    if (section?.key !== key) {
      section = { key, menu: key ? menuLabel(row, all) : null, courses: [] }
      sections.push(section)
    }
    const group = section.courses.at(-1)
    if (group?.course === row.course) group.rows.push(row)
    else section.courses.push({ course: row.course, label: courseLabel(row), held: isHeld(row), rows: [row] })
  }
  return sections
}

/** The menu's name, with the number of menus of that kind in the order. */
function menuLabel(row: Row, all: Row[]) {
  const name = (row.dish.menu_nombre || 'MENÚ').replace(/^MENU:\s*/i, '').trim()
  const menus = new Set(
    all
      .filter(other => menuKey(other) === menuKey(row))
      .map(({ dish, menu }) => menu?.id ?? dish.parent_menu_id),
  )
  return menus.size > 1 ? `${name} ×${menus.size}` : name
}
