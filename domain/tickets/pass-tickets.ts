/** The tickets that go with dishes to the pass: one a dish, and one a station when a course is marched. */
import { groupBy } from '../group-by.ts'
import type { CustomerBag, OrderLine } from '../orders/order-line.ts'
import { quantityOf } from '../orders/prices.ts'
import { courseOf, optionNames, ownNoteOf } from '../orders/readers.ts'
import { cut, feed, line, rule, type Style, ticketDocument } from './document.ts'
import { capitals, hourAndMinutes } from './texts.ts'

/**
 * Builds two printable documents for the pass: one for a single dish, and one for a list of dishes
 * that a station brings out together. Both open with the same header, which names a table or else
 * channel, code and customer, and both end by feeding and cutting the paper. The grouped ticket
 * splits its dishes into set menus, arranged by course, and the rest. Both parts merge equal
 * dishes in the same way. No state is kept: the time comes from the caller.
 */
export interface PassOrder {
  tipo?: string | null
  datos_cliente?: CustomerBag | null
  mesas?: { numero_mesa: string | null } | null
}

const columns = 32
/**
 * Neither `small` nor `tall` sets an alignment. Callers write their own before the spread, so an
 * `align` added here would override it.
 */
const small: Style = { width: 1, height: 1, em: false }
const tall: Style = { font: 'a', width: 1, height: 2, em: false }
const centered = (size: 1 | 2 | 3 | 4, em = true): Style => ({
  align: 'center',
  font: 'a',
  width: size,
  height: size,
  em,
})

type Place = 'delivery' | 'takeaway' | 'table'

/**
 * Delivery is tested first and wins if both patterns match. A missing, empty or unknown `tipo`
 * counts as a table, so a new kind of order needs its own pattern here.
 */
export function placeOf({ tipo }: PassOrder): Place {
  const kind = (tipo ?? '').toLowerCase()
  if (/domicilio|delivery/.test(kind)) return 'delivery'
  return /llevar|take/.test(kind) ? 'takeaway' : 'table'
}

const tableOf = (order: PassOrder) => order.mesas?.numero_mesa || 'S/M'

/** Where the dish goes, in short: "M4", "LLV" (taken along) or "DOM" (delivered). */
export const placeCode = (order: PassOrder) =>
  ({ delivery: 'DOM', takeaway: 'LLV', table: `M${tableOf(order)}` })[placeOf(order)]

/**
 * `size` applies to the place and the code; channel and name stay at double size.
 */
function header(order: PassOrder, size: 3 | 4) {
  const place = placeOf(order)
  if (place === 'table') return [line(`MESA ${tableOf(order)}`, centered(size))]
  const channel = order.datos_cliente?.canal_nombre?.trim()
  const code = order.datos_cliente?.codigo_pedido?.trim()
  // Compared with the code after trimming but before either is shortened, so a name that merely
  // repeats the code is not printed twice.
  const name = order.datos_cliente?.nombre?.trim()
  return [
    line(place === 'delivery' ? 'DOMICILIO' : 'PARA LLEVAR', centered(size)),
    ...(channel ? [line(capitals(channel), centered(2))] : []),
    ...(code
      ? [
          line('CÓDIGO', { align: 'center', font: 'b', ...small }),
          line(capitals(code.slice(0, 14)), centered(size)),
        ]
      : []),
    ...(name && name !== code ? [line(capitals(name.slice(0, 18)), centered(2))] : []),
  ]
}

export function passTicket(station: string | null, order: PassOrder, dish: OrderLine, now: Date) {
  return ticketDocument([
    ...header(order, 3),
    line(hourAndMinutes(now), centered(2, false)),
    line(station || 'COCINA', { align: 'left', font: 'b', ...small }),
    rule('-', columns, small),
    line(`${quantityOf(dish)}x ${capitals(dish.nombre || 'Plato')}`, {
      font: 'a',
      width: 2,
      height: 3,
      em: true,
    }),
    ...optionNames(dish).map(option => line(`  + ${option}`, small)),
    ...(ownNoteOf(dish) ? [line(`  * ${ownNoteOf(dish)}`, small)] : []),
    rule('-', columns, small),
    feed(2),
    cut(),
  ])
}

/** All dishes of a marched course for one station, those of set menus under their menu. */
export function groupedPassTicket(station: string | null, order: PassOrder, dishes: OrderLine[], now: Date) {
  // Menu dishes without a menu name share the one group "MENU". The heading for dishes outside
  // menus is printed only if both kinds are present, as there is nothing to separate otherwise.
  const menus = [...groupBy(dishes.filter(isOfMenu), dish => dish.menu_nombre || 'MENU')]
  const plain = dishes.filter(dish => !isOfMenu(dish))
  return ticketDocument([
    ...header(order, 4),
    line(`${station || 'COCINA'}  ${hourAndMinutes(now)}`, { align: 'center', ...small }),
    rule('=', columns, small),
    ...menus.flatMap(([name, ofMenu]) => menuLines(name, ofMenu)),
    ...(menus.length && plain.length
      ? [
          line('', { align: 'center', ...tall }),
          line('*** PLATOS DE CARTA ***', { align: 'center', ...tall }),
        ]
      : []),
    ...dishLines(plain),
    rule('=', columns, small),
    feed(2),
    cut(),
  ])
}

/**
 * Both halves of the grouped ticket use this one test, so a dish lands in exactly one of them.
 */
const isOfMenu = (dish: OrderLine) => !!dish.es_menu || !!dish.menu_nombre

const unitsIn = (dishes: OrderLine[]) => dishes.reduce((sum, dish) => sum + quantityOf(dish), 0)

function menuLines(name: string, dishes: OrderLine[]) {
  // A dish without a named course falls back to its number, and number 0 or none becomes "Pase 1".
  // The groups are sorted later by the course number of their first dish.
  const courses = [
    ...groupBy(dishes, dish => dish.nombre_pase || dish.pase_nombre || `Pase ${courseOf(dish) || 1}`),
  ]
  // The fullest course gives the number of menus: 2 starters and 2 mains are 2 menus, where a sum
  // would say 4.
  const menus = Math.max(...courses.map(([, ofCourse]) => unitsIn(ofCourse)))
  const frame = rule('#', columns, { align: 'center', ...small })
  return [
    line('', { align: 'center', ...tall }),
    frame,
    line(
      `*** ${menus}x ${capitals(name)
        .replace(/MEN[UÚ]: /, '')
        .trim()} ***`,
      { align: 'center', ...tall },
    ),
    frame,
    ...courses
      .sort(([, [a]], [, [b]]) => courseOf(a) - courseOf(b))
      .flatMap(([course, ofCourse]) => [courseHeading(course), ...dishLines(ofCourse)]),
    frame,
  ]
}

/**
 * Dashes fill the line up to `columns`: a name of 8 letters gets 23, and 8 + 1 + 23 = 32. At least
 * two remain, so a name of 30 letters or more runs past that width.
 */
function courseHeading(course: string) {
  const dashes = '-'.repeat(Math.max(2, columns - course.length - 1))
  return line(`${capitals(course)} ${dashes}`, { width: 1, height: 2, em: true })
}

/** Equal dishes, with the same options and note, stand on one line. */
function dishLines(dishes: OrderLine[]) {
  // Options and note are printed from the first dish of a group only, so whatever is printed below
  // a dish has to be part of this key, or the cook would lose it.
  const keyOf = (dish: OrderLine) =>
    [dish.producto_id ?? dish.nombre, optionNames(dish).join('|'), ownNoteOf(dish)].join('-')
  return [...groupBy(dishes, keyOf).values()].flatMap(([dish, ...others]) => [
    line(`  ${unitsIn([dish, ...others])}x ${capitals(dish.nombre || 'Plato')}`, tall),
    ...optionNames(dish).map(option => line(`      + ${option}`, small)),
    ...(ownNoteOf(dish) ? [line(`      * ${ownNoteOf(dish)}`, small)] : []),
  ])
}
