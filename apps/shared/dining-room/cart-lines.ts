/** The lines of a cart: what they cost, which of them are alike, and the order lines that they become. */
import { sumMoney } from '../../../domain/money.ts'
import { heldByCourse } from '../../../domain/orders/courses.ts'
import type { KeptOption, OrderLine } from '../../../domain/orders/order-line.ts'
import { unitPrice } from '../../../domain/orders/prices.ts'
import type { Order } from '../../../domain/orders/states.ts'
import { compareWithStored } from '../../../domain/orders/stored-order.ts'
import { joinMenu, linesOfMenu, type MenuHeader } from '../../../domain/set-menus/index.ts'
import type { Product } from './records.ts'

export type CartLine = ProductLine | SpecialDishLine | MenuLine

interface AnyLine {
  quantity: number
  /** The course tab that was open when the line was made: 1 to 3 dishes, 4 drinks, 5 desserts. */
  course: number
  /** Words for the kitchen. */
  note?: string
}

export interface ProductLine extends AnyLine {
  /** The product as it was when picked: it may leave the menu before the order is sent. */
  product: Product
  /** The chosen options, in the order of the sheet. */
  modifiers: KeptOption[]
  /** Sold by weight: the grams, and the price of that weight. */
  _pesoGramos?: number
  _precioOverride?: number
  /** As it stands in the order that is being changed. */
  _stored?: OrderLine
  _especial?: never
  isMenuHeader?: never
}

/** A dish that is not on the menu, typed by the waiter. */
interface SpecialDishLine extends AnyLine {
  _especial: true
  _nombre: string
  _precio: number
  /** 0 goes to the kitchen directly; 1, 2, 3 or 5 is its course. */
  _pase: SpecialCourse
  _estacion_id: string | null
  _estacion_nombre: string | null
  isMenuHeader?: never
}

export type SpecialCourse = 0 | 1 | 2 | 3 | 5

/** A set menu with the dishes of its guest. */
export type MenuLine = AnyLine & MenuHeader & { _especial?: never }

export const isProduct = (line: CartLine): line is ProductLine => !line._especial && !line.isMenuHeader

export const nameOf = (line: CartLine) =>
  isProduct(line) ? line.product.nombre : line._especial ? line._nombre : line.nombre

// ---------------------------------------------------------------- prices

function unitPriceOf(line: CartLine) {
  if (line.isMenuHeader) return line.precio_base
  if (line._especial) return line._precio
  return (
    line._precioOverride ??
    sumMoney([line.product.precio_base, ...line.modifiers.map(({ precio }) => precio)])
  )
}

export const totalOfCart = (lines: CartLine[]) =>
  sumMoney(lines.map(line => unitPriceOf(line) * line.quantity))

export const unitsIn = (lines: CartLine[]) => lines.reduce((sum, line) => sum + line.quantity, 0)

// ---------------------------------------------------------------- which lines are alike

/** The lines of a product at this price, in this course, with these very options, whatever their notes; no weighings. */
export function linesLike(
  lines: CartLine[],
  { id, precio_base }: Pick<Product, 'id' | 'precio_base'>,
  course: number,
  options: KeptOption[],
) {
  const price = sumMoney([precio_base, ...options.map(({ precio }) => precio)])
  return lines.filter(
    (line): line is ProductLine =>
      isProduct(line) &&
      line.product.id === id &&
      unitPriceOf(line) === price &&
      line.course === course &&
      !line._pesoGramos &&
      line.modifiers.length === options.length &&
      line.modifiers.every(
        ({ grupo, nombre }, place) => grupo === options[place].grupo && nombre === options[place].nombre,
      ),
  )
}

/** The one of them that takes one more unit: with this very note, or without any. */
export const lineWithNote = (alike: ProductLine[], note = '') =>
  alike.find(line => (line.note ?? '').trim() === note)

/** Later courses join the menu that waits in the cart. */
export function putMenu(lines: CartLine[], menu: MenuHeader, course: number) {
  const place = lines.findIndex(line => line.isMenuHeader && line.id === menu.id)
  const begun = lines[place]
  if (begun?.isMenuHeader) lines[place] = { ...begun, ...joinMenu(begun, menu) }
  else lines.push({ ...menu, quantity: 1, course })
}

/** Counts for the product cards: all units of each product, whatever their options; in one course, when it is given. */
export function unitsByProduct(lines: CartLine[], course?: number) {
  const units = new Map<string, number>()
  for (const line of lines)
    if (isProduct(line) && line.course === (course ?? line.course))
      units.set(line.product.id, (units.get(line.product.id) ?? 0) + line.quantity)
  return units
}

// ---------------------------------------------------------------- the order

/** How a page writes its order lines. */
export interface Writing {
  /** Holds back later courses until the waiter releases them. These lines are still awaited at the table. */
  byCourseAfter?: OrderLine[]
  /** The till names options before the note, and lists those of set-menu dishes as well. */
  atTill?: boolean
}

/** The cart as order lines. `now` is an ISO time. */
export function orderLinesOf(
  cart: CartLine[],
  now: string,
  { byCourseAfter, atTill = false }: Writing = {},
): OrderLine[] {
  const lines = cart.flatMap(line => {
    if (line.isMenuHeader) return linesOfMenu(line, now, { withOptions: atTill })
    const dish = line._especial ? specialDish(line) : productLine(line, atTill)
    return { ...dish, estado_item: 'en_cocina' as const, creado_el: now }
  })
  return byCourseAfter ? heldByCourse(lines, byCourseAfter) : lines
}

function productLine(line: ProductLine, atTill: boolean): OrderLine {
  const options = line.modifiers.map(({ nombre }) => nombre)
  const note = line.note?.trim()
  return {
    ...line._stored,
    producto_id: line.product.id,
    nombre: line.product.nombre,
    cantidad: line.quantity,
    precio_unitario: unitPriceOf(line),
    categoria_id: line.product.categoria_id,
    estacion_id: line.product.estacion_id,
    estaciones_ids: line.product.estaciones_ids,
    pase: line.course,
    notas: [line._pesoGramos && `${line._pesoGramos}g`, ...(atTill ? [...options, note] : [note, ...options])]
      .filter(Boolean)
      .join(' | '),
    ...(!line._stored && line.product.modificadores_ids.length && { opciones: line.modifiers }),
  }
}

const specialDish = (line: SpecialDishLine): OrderLine => ({
  producto_id: null,
  nombre: line._nombre,
  cantidad: line.quantity,
  precio_unitario: line._precio,
  categoria_id: null,
  estacion_id: line._estacion_id,
  pase: line._pase || 1,
  notas: ['⭐ Plato especial', line._estacion_nombre].filter(Boolean).join(' · '),
  es_especial: true,
})

// ---------------------------------------------------------------- what the kitchen has

/** The lines with what a stored order lacks of them, and how the two differ. */
export function leftBeside(lines: CartLine[], order: Order, writing?: Writing) {
  const asked = lines.map(line => orderLinesOf([line], '', writing))
  const differences = compareWithStored(asked.flat(), order)
  const missing = differences.missing.map(({ line }) => line)
  const left = lines.flatMap((line, place) => {
    const units = missing.filter(unit => asked[place].includes(unit))
    return units.length ? withOnly(line, asked[place], units) : []
  })
  return { left, ...differences }
}

function withOnly(line: CartLine, asked: OrderLine[], units: OrderLine[]): CartLine {
  if (!line.isMenuHeader) return units.length === line.quantity ? line : { ...line, quantity: units.length }
  if (units.length === asked.length) return line
  const subItems = line.subItems.filter((_dish, place) => units.includes(asked[place]))
  return { ...line, subItems, precio_base: sumMoney(subItems.map(unitPrice)) }
}
