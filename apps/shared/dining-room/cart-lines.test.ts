/*
 * Follows one cart from its price to the order lines it becomes, and back to what remains once an
 * order holds part of it. The cart has a plain dish, one with options, a weighing, two special
 * dishes and a set menu, so each kind of line passes through the same functions. The tests share
 * these objects and expect some of them back by identity, so none may be changed in place.
 */
import { expect, test } from 'vitest'
import type { KeptOption } from '../../../domain/orders/order-line.ts'
import { totalOf } from '../../../domain/orders/prices.ts'
import {
  type CartLine,
  leftBeside,
  linesLike,
  lineWithNote,
  orderLinesOf,
  totalOfCart,
  unitsByProduct,
} from './cart-lines.ts'
import type { Product } from './records.ts'

const now = '2026-05-04T13:00:00.000Z'
const product = (id: string, precio_base: number) =>
  ({
    id,
    nombre: id,
    precio_base,
    categoria_id: 'c1',
    estacion_id: 's1',
    estaciones_ids: ['s1'],
    modificadores_ids: [] as string[],
  }) as Product

const rare = { grupo: 'punto', nombre: 'Poco hecho', precio: 0 }
const sauce = { grupo: 'salsas', nombre: 'Roquefort', precio: 1.5 }
/**
 * A unit costs 24.1 + 0 + 1.5 = 25.6. The spaces around the note are there to be trimmed, both in
 * the order line and when notes are compared.
 */
const steak: CartLine = {
  product: product('Solomillo', 24.1),
  quantity: 2,
  course: 2,
  modifiers: [rare, sauce],
  note: ' sin sal ',
}
const starter: CartLine = { product: product('Croquetas', 9.5), quantity: 1, course: 1, modifiers: [] }
/**
 * The base price is 0, so the 10.5 can only come from the override, which stands for the whole
 * weight and is not multiplied by the grams.
 */
const fish: CartLine = {
  product: product('Dorada', 0),
  quantity: 1,
  course: 1,
  modifiers: [],
  _pesoGramos: 250,
  _precioOverride: 10.5,
}
/**
 * Course 0 is written to the order as 1, so both variants give equal lines.
 */
const special = (_pase: 0 | 1): CartLine => ({
  _especial: true,
  _nombre: 'Tataki',
  _precio: 4.5,
  _pase,
  _estacion_id: 's2',
  _estacion_nombre: 'Plancha',
  quantity: 3,
  course: 1,
})
const menu: CartLine = {
  id: 'menu_1',
  nombre: 'MENU: Del día',
  precio_base: 15,
  isMenuHeader: true,
  subItems: [
    { id: 'd1', nombre: 'Sopa', pase: 1, es_menu: true },
    { id: 'd2', nombre: 'Pollo', pase: 2, es_menu: true },
  ],
  quantity: 1,
  course: 1,
}
const cart = [starter, steak, fish, special(0), special(1), menu]

test('the order costs what the cart showed', () => {
  // 9.5 + 2 × 25.6 + 10.5 + 3 × 4.5 + 3 × 4.5 + 15 = 113.2. The menu counts once, and in the order
  // its first dish carries the whole 15.
  expect(totalOfCart(cart)).toBe(113.2)
  expect(totalOf(orderLinesOf(cart, now))).toBe(113.2)
})

test('the kitchen reads weight, note and options, and knows where each dish is cooked', () => {
  const lines = orderLinesOf(cart, now)
  expect(
    lines.map(line => [line.nombre, line.cantidad, line.precio_unitario, line.pase, line.notas]),
  ).toEqual([
    ['Croquetas', 1, 9.5, 1, ''],
    ['Solomillo', 2, 25.6, 2, 'sin sal | Poco hecho | Roquefort'],
    ['Dorada', 1, 10.5, 1, '250g'],
    ['Tataki', 3, 4.5, 1, '⭐ Plato especial · Plancha'],
    ['Tataki', 3, 4.5, 1, '⭐ Plato especial · Plancha'],
    ['Sopa', undefined, 15, 1, undefined],
    ['Pollo', undefined, 0, 2, undefined],
  ])
  expect(lines[1]).toMatchObject({ producto_id: 'Solomillo', estacion_id: 's1', estaciones_ids: ['s1'] })
})

test('the till names options before the note', () => {
  expect(orderLinesOf([steak], now, { atTill: true })[0].notas).toBe('Poco hecho | Roquefort | sin sal')
})

test('sent by courses, all but the first one waits', () => {
  // An empty list still asks for holding back, with nothing awaited at the table; only undefined
  // sends all courses at once.
  const held = (byCourseAfter?: []) =>
    orderLinesOf(cart, now, { byCourseAfter }).flatMap(({ nombre, estado_item }) =>
      estado_item === 'en_espera' ? nombre : [],
    )
  expect(held([])).toEqual(['Solomillo', 'Pollo'])
  expect(held()).toEqual([])
})

test('one more unit joins a line only with the same price, course, options and note, and never a weighing', () => {
  const like = (...asked: [name: string, price: number, course: number, options?: KeptOption[]]) => {
    const [name, price, course, options = []] = asked
    return linesLike(cart, product(name, price), course, options)
  }
  const steaks = like('Solomillo', 24.1, 2, [rare, sauce])
  expect(steaks).toEqual([steak])
  // Without a note asked for, a line that has one is no match, so an extra unit cannot inherit
  // "sin sal".
  expect([lineWithNote(steaks), lineWithNote(steaks, 'sin sal')]).toEqual([undefined, steak])
  expect(lineWithNote(like('Croquetas', 9.5, 1))).toBe(starter)
  expect(like('Solomillo', 26, 2, [rare, sauce])).toEqual([])
  // Leaving out the sauce changes the price as well, to 24.1 against 25.6, so two of the
  // conditions fail here.
  expect(like('Solomillo', 24.1, 2, [rare])).toEqual([])
  expect(like('Solomillo', 24.1, 1, [rare, sauce])).toEqual([])
  expect(like('Dorada', 0, 1)).toEqual([])
  // in an order that is changed, a prize costs nothing
  expect(linesLike([{ ...starter, _precioOverride: 0 }], starter.product, 1, [])).toEqual([])
  // Course 2 holds the steaks, 2 + 5 = 7. The menu's second dish is not counted, as a menu is no
  // product line.
  expect([...unitsByProduct([...cart, { ...steak, quantity: 5 }], 2)]).toEqual([['Solomillo', 7]])
})

test('what an order holds leaves the cart: units of a line, and those courses of a menu', () => {
  const stored = orderLinesOf([{ ...steak, quantity: 1 }, fish, menu], now)
  const later = { id: 'd3', nombre: 'Flan', pase: 3, es_menu: true, precio_unitario: 2 }
  // 17 is the stored 15 plus 2 for the added dessert. Once the stored dishes are taken out, the
  // menu's price is summed again from those that remain, which leaves 2.
  const longer = { ...menu, precio_base: 17, subItems: [...menu.subItems, later] } as CartLine
  // One of two steaks is stored, so the line stays with quantity 1; the fish is stored whole and
  // drops out; the starter is missing and stays as it was.
  const { left } = leftBeside([steak, fish, starter, longer], { items: stored })
  expect(left).toEqual([{ ...steak, quantity: 1 }, starter, { ...longer, precio_base: 2, subItems: [later] }])
})
