/** The tickets by which the kitchen learns of a new order: one with all of it, and one for each station with its dishes. */
import { groupBy } from '../group-by.ts'
import type { CustomerBag, OrderLine } from '../orders/order-line.ts'
import { quantityOf } from '../orders/prices.ts'
import {
  courseNameOf,
  courseOf,
  dishListOf,
  isDish,
  isToBeChosen,
  noteOf,
  notesOfOrder,
  optionNames,
} from '../orders/readers.ts'
import { stateOf } from '../orders/states.ts'
import { blank, cut, feed, line, type Part, rule, type Style, wrap } from './document.ts'
import { placeOf } from './pass-tickets.ts'
import { capitals, dayAndTime, hourAndMinutes } from './texts.ts'

export interface KitchenTicket {
  order: {
    tipo: string
    creado_el: string
    urgente: boolean
    notas_pedido: string | null
    datos_cliente: CustomerBag
  }
  /** The table's number. */
  table: string
  dishes: OrderLine[]
  /** Whose dishes these are; without it the ticket has the whole order. */
  station?: string
  /** Where a dish stands within its course, as its category says. */
  rank: (dish: OrderLine) => number
  /** Another till may have printed it before it went out. */
  mayBeOut?: boolean
  /** In place of "NUEVA COMANDA". */
  title?: string
  /** What is special about these dishes: "AÑADIDO". */
  banner?: string
}

const columns = 42
const small: Style = { align: 'left', width: 1, height: 1, em: false }
const tall: Style = { align: 'left', font: 'a', width: 1, height: 2, em: false }
const large = (size: 2 | 3): Style => ({ align: 'center', font: 'a', width: size, height: size, em: true })

/** What is to be cooked of an order; the dishes of a set menu know their menu. */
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

export function kitchenTicket(ticket: KitchenTicket): Part[] {
  const plain = ticket.dishes.filter(dish => !isOfMenu(dish))
  const menus = grouped(ticket.dishes.filter(isOfMenu), dish => `${dish.menu_id} ${menuTitle(dish)}`)
  return [
    ...head(ticket, ''),
    ...plainDishes(plain, ticket.rank),
    ...menus.flatMap(menuDishes),
    ...foot(ticket),
  ]
}

/** The second copy, for whoever brings the courses together: set menus and single dishes course by course. */
export function kitchenTicketCopy(ticket: KitchenTicket): Part[] {
  const courses = grouped(inOrder(ticket.dishes, courseOf), courseOf)
  return [
    ...head(ticket, 'DOBLE COPIA '),
    ...courses.flatMap(dishes => [
      ...(courseOf(dishes[0]) && (courses.length > 1 || dishes.some(isOfMenu))
        ? [courseLine(dishes.map(courseNameOf).find(Boolean) || courseName(courseOf(dishes[0])))]
        : []),
      ...dishes.flatMap(dish => dishLines(dish, quantityOf(dish), 2)),
    ]),
    ...foot(ticket),
  ]
}

// ---------------------------------------------------------------- whose order it is

function head(
  { order, table, station, mayBeOut, title: called = 'NUEVA COMANDA', banner }: KitchenTicket,
  before: string,
): Part[] {
  const sentAt = new Date(order.creado_el)
  const title = station ? capitals(station) : called
  return [
    line(`  ${before}${title}  `, { align: 'center', reverse: true }),
    blank({ reverse: false }),
    feed(1),
    ...(mayBeOut
      ? [
          line(' POSIBLE DUPLICADO ', { ...large(2), reverse: true }),
          line('Mira si ya ha salido', { align: 'center' }),
        ]
      : []),
    ...(banner ? [line(` ${banner} `, { ...large(2), reverse: true })] : []),
    ...(order.urgente ? [line(' ¡URGENTE! ', { ...large(3), reverse: true })] : []),
    ...(placeOf(order) === 'table'
      ? [
          rule('-', columns, small),
          line(`MESA ${table}`, large(3)),
          line(hourAndMinutes(sentAt), { ...large(2), em: false }),
        ]
      : customerLines(order, sentAt)),
    line((order.datos_cliente.creado_por || 'Cajero/Cliente').slice(0, 25), { ...small, font: 'b' }),
    rule('-', columns, small),
  ]
}

function customerLines(order: KitchenTicket['order'], sentAt: Date): Part[] {
  const { canal_nombre, codigo_pedido, nombre, telefono, hora_recogida } = order.datos_cliente
  const code = codigo_pedido?.trim()
  const name = nombre?.trim()
  return [
    line(placeOf(order) === 'delivery' ? 'DOMICILIO' : 'PARA LLEVAR', large(3)),
    feed(1),
    ...(canal_nombre?.trim() ? [line(capitals(canal_nombre.trim()), large(2))] : []),
    ...(code
      ? [
          line('CÓDIGO PEDIDO', { ...small, align: 'center', font: 'b' }),
          line(capitals(code.slice(0, 14)), large(3)),
          feed(1),
        ]
      : []),
    ...(name && name !== code ? [line(capitals(name.slice(0, 18)), large(2)), feed(1)] : []),
    ...(telefono?.trim() ? [line(`Tel: ${telefono.trim()}`, { ...tall, align: 'center' })] : []),
    ...(hora_recogida
      ? [line(`RECOGER: ${dayAndTime(hora_recogida)}`, { ...tall, align: 'center', em: true })]
      : []),
    rule('-', columns, small),
    line(`Hora pedido: ${hourAndMinutes(sentAt)}`, small),
  ]
}

function foot({ order }: KitchenTicket): Part[] {
  const note = notesOfOrder(order)
  return [
    ...(note
      ? [
          feed(1),
          line(' NOTAS DEL PEDIDO ', { align: 'left', reverse: true }),
          ...wrap(note, columns).map(text => line(text, { ...tall, reverse: false })),
        ]
      : []),
    feed(5),
    cut(),
  ]
}

// ---------------------------------------------------------------- its dishes

const courseNames = ['1º Plato', '2º Plato', '3º Plato', 'Bebidas', 'Postres']
const courseName = (course: number) => courseNames[course - 1] ?? `${course}º Plato`
const courseLine = (name: string) => line(`· · · ${name} · · ·`, { ...tall, em: true })

const isOfMenu = (dish: OrderLine) => dish.es_menu === true && !!(dish.menu_id || dish.menu_nombre)

/** Its name without the mark that lines of orders put before it. */
const menuTitle = (dish: OrderLine) => capitals((dish.menu_nombre || 'Menú').replace(/^men[uú]:\s*/i, ''))

const grouped = (dishes: OrderLine[], keyOf: (dish: OrderLine) => string | number) => [
  ...groupBy(dishes, keyOf).values(),
]

const inOrder = (dishes: OrderLine[], place: (dish: OrderLine) => number) =>
  [...dishes].sort((one, other) => place(one) - place(other))

function plainDishes(dishes: OrderLine[], rank: KitchenTicket['rank']) {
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
      ...grouped(ofCourse, whatItIs).flatMap(equal =>
        dishLines(
          equal[0],
          equal.reduce((sum, dish) => sum + quantityOf(dish), 0),
          3,
        ),
      ),
    ]),
    frame,
  ]
}

/** Its course has not been released yet. */
const isHeld = (dish: OrderLine) => stateOf(dish) === 'en_espera'

const whatItIs = (dish: OrderLine) =>
  JSON.stringify([
    dish.nombre,
    optionNames(dish).sort(),
    kitchenNote(dish),
    dish.urgente === true,
    isHeld(dish),
  ])

/** Lines of set menus repeat their options and the name of their menu in the note. */
const kitchenNote = (dish: OrderLine) =>
  noteOf(dish)
    .replace(/\[Menú [^\]]*\]$/, '')
    .replace(optionNames(dish).join(' | '), '')
    .replace(/^[ ·]+|[ ·]+$/g, '')

function dishLines(dish: OrderLine, units: number, height: 2 | 3): Part[] {
  const name: Style = { align: 'left', font: 'a', width: 2, height, em: true }
  const note = kitchenNote(dish)
  return [
    ...(dish.urgente ? [line(' ¡SALE YA! ', { ...tall, em: true, reverse: true })] : []),
    ...(isHeld(dish) ? [line(' EN ESPERA ', { ...tall, reverse: true })] : []),
    ...wrap(`${units}x ${dish.nombre}`, columns / 2, '   ').map(text => line(text, name)),
    ...optionNames(dish).flatMap(option =>
      wrap(`+ ${option}`, columns - 2, '  ').map(text => line(`  ${text}`, tall)),
    ),
    ...(note ? wrap(`* ${note}`, columns - 2, '  ').map(text => line(`  ${text}`, tall)) : []),
  ]
}
