/*
 * Sets the lines a sender asked for against stored ones and checks which units are missing and
 * which nobody asked for. Each table row holds both sides and the expected texts; `told` runs the
 * comparison and boils its result down to short strings, so that a failing case reads like a
 * sentence.
 */
import { expect, test } from 'vitest'
import type { OrderLine } from './order-line.ts'
import type { Order } from './states.ts'
import { compareWithStored } from './stored-order.ts'

const dish = (nombre: string, more: Partial<OrderLine> = {}): OrderLine => ({
  producto_id: nombre,
  nombre,
  cantidad: 1,
  precio_unitario: 10,
  pase: 1,
  notas: '',
  ...more,
})
/**
 * The one id serves as name and product too, but `es_menu` makes the comparison go by id and leave
 * the price out: "Sopa-2" stored at 0 still answers the one asked for at 10.
 */
const inMenu = (id: string, more: Partial<OrderLine> = {}) => dish(id, { id, es_menu: true, ...more })
const paella = dish('Paella')
const spicy = dish('Paella', { notas: 'picante' })

/** "2x Paella" for what is missing, "Paella → Paella: picante" when it is there otherwise. */
function told(asked: OrderLine[], items: OrderLine[], order: Partial<Order> = {}) {
  // `order` is spread last, so a case can replace the state of the stored order.
  const { missing, unasked } = compareWithStored(asked, { estado: 'en_cocina', items, ...order })
  const name = (line: OrderLine) => [line.nombre, line.notas].filter(Boolean).join(': ')
  return [
    missing.map(({ line, instead }) => [line, ...(instead ? [instead] : [])].map(name).join(' → ')),
    unasked.map(name),
  ]
}

// Equal units are paired first, and only then is a leftover of the same dish offered as `instead`.
// With a plain and a spicy paella asked for and two plain ones stored, the plain one takes the
// first unit and the spicy one gets the second, so nothing is left as unasked.
test.each<[string, OrderLine[], OrderLine[], missing: string[], unasked: string[]]>([
  [
    'units grouped otherwise',
    [dish('Paella', { cantidad: 2 }), dish('Flan')],
    [dish('Flan'), paella, paella],
    [],
    [],
  ],
  [
    'cooked, marked urgent and paid since',
    [paella],
    [{ ...paella, estado_item: 'servido', urgente: true, pagado_el: 'x' }],
    [],
    [],
  ],
  ['one more unit', [dish('Paella', { cantidad: 3 })], [dish('Paella', { cantidad: 2 })], ['Paella'], []],
  ['cancelled since', [paella], [{ ...paella, estado_item: 'cancelado' }], ['Paella'], []],
  ['no longer asked for', [paella], [paella, dish('Flan')], [], ['Flan']],
  [
    'a note written since',
    [paella, spicy],
    [dish('Paella', { cantidad: 2 })],
    ['Paella: picante → Paella'],
    [],
  ],
  ['another course', [dish('Paella', { pase: 2 })], [paella], ['Paella → Paella'], []],
  [
    'another weight',
    [dish('Dorada', { notas: '250g' })],
    [dish('Dorada', { notas: '300g' })],
    ['Dorada: 250g → Dorada: 300g'],
    [],
  ],
  ['another price', [dish('Tataki', { precio_unitario: 12 })], [dish('Tataki')], ['Tataki → Tataki'], []],
  [
    'set menus of two guests',
    [inMenu('Sopa-1'), inMenu('Sopa-2')],
    [inMenu('Sopa-2', { precio_unitario: 0 })],
    ['Sopa-1'],
    [],
  ],
  [
    'a dessert chosen since',
    [inMenu('Luego')],
    [inMenu('flan-Luego_resolved', { notas: 'sin nata' })],
    [],
    [],
  ],
])('%s', (_case, asked, items, missing, unasked) => {
  expect(told(asked, items)).toEqual([missing, unasked])
})

// The stored line is not offered as `instead` either, hence "Paella" without an arrow.
test('nothing of a cancelled order is cooked, whatever its lines say', () => {
  expect(told([paella], [paella], { estado: 'cancelada' })).toEqual([['Paella'], []])
})
