/** What each dish of a bill costs, with all that lies on it. */
import { expect, test } from 'vitest'
import { owedDishes, paysPart } from './diner-bill.ts'
import type { OrderLine } from './order-line.ts'

/**
 * Builds small orders as plain lines and checks two answers about them: what each unpaid dish
 * costs once the discount lines are spread, and whether a guest pays a part of a divided bill.
 * Both tables go through the same helper that wraps lines into orders, whose ids are their index.
 * The name doubles as the guest's id, so owners are matched by id here.
 */
const [ana, luis] = ['Ana', 'Luis'].map(nombre => ({ comensal_id: nombre, comensal_nombre: nombre }))
/**
 * The amount is given as a positive number and stored as a negative price.
 */
const off = (amount: number, more: Partial<OrderLine> = {}): OrderLine => ({
  nombre: 'Descuento',
  precio_unitario: -amount,
  es_descuento: true,
  ...more,
})
const dish = (price: number, more: Partial<OrderLine> = {}): OrderLine => ({
  nombre: 'Plato',
  precio_unitario: price,
  ...more,
})
/**
 * The parent ends up as the tail of the menu's id, which is what a free menu's key is matched
 * against: 'b' finds menu_1_b.
 */
const menu = (parent: string, more: Partial<OrderLine>) =>
  dish(19, {
    es_menu: true,
    menu_nombre: 'Menú',
    menu_id: 'menú',
    parent_menu_id: `menu_1_${parent}`,
    ...more,
  })

const billed = (orders: OrderLine[][]) =>
  orders.map((items, n) => ({ id: String(n), estado: 'en_cocina', creado_el: '', version: 1, items }))

// Costs stand in the order of the dishes. In the cashback row the 1 off leaves 9 of Ana's first
// dish; the 20 then pays her 9 and 10, and the last 1 takes 0.50 from each dish of 5. In the row
// of equal units the shares are 0.33, 0.34 and 0.33, as rounding follows the running total.
test.each<{ what: string; orders: OrderLine[][]; costs: number[] }>([
  {
    what: 'a free menu is the one that was chosen with the card, not its neighbour’s',
    orders: [
      [menu('a', ana), menu('b', ana), menu('c', luis)],
      [off(19, { ...luis, club_meta: { type: 'free_menu', clave: 'b', menu_id: 'menú' } })],
    ],
    costs: [19, 0, 19],
  },
  {
    what: 'a prize from the till is its member’s dish',
    orders: [
      [dish(4, { producto_id: 'flan', ...luis }), dish(4, { producto_id: 'flan', ...ana }), dish(9, ana)],
      [off(4, { ...ana, club_meta: { type: 'prize', product_id: 'flan' } })],
    ],
    costs: [4, 0, 9],
  },
  {
    what: 'a discount that joined guests brought along stays with their order, the rest of cashback goes to the others',
    orders: [
      [dish(10, ana), off(1, ana)],
      [dish(10, ana), dish(5, luis), dish(5)],
      [off(20, { ...ana, club_meta: { type: 'cashback' } })],
    ],
    costs: [0, 0, 4.5, 4.5],
  },
  {
    what: 'no cent is lost between equal dishes',
    orders: [[dish(1, { cantidad: 3, ...ana })], [off(1, ana)]],
    costs: [0.67, 0.66, 0.67],
  },
])('$what', ({ orders, costs }) => {
  expect(owedDishes({ comandas: billed(orders), descuento: null }).map(({ amount }) => amount)).toEqual(costs)
})

test.each<{
  who: string
  first?: OrderLine[]
  later?: OrderLine[]
  counted?: boolean
  hasPaid?: boolean
  pays: boolean
}>([
  { who: 'who owes a dish', first: [dish(9, ana)], pays: true },
  { who: 'who only came to pay', pays: true },
  { who: 'who came later and has ordered', later: [dish(5, ana)], pays: false },
  {
    who: 'who has paid the own dishes before',
    first: [dish(9, { ...ana, pagado_el: 'antes' })],
    pays: false,
  },
  { who: 'who had paid all own dishes, of which the bill says nothing any more', hasPaid: true, pays: false },
  {
    who: 'who has paid a part of it when it was divided otherwise',
    first: [dish(9, ana)],
    hasPaid: true,
    pays: false,
  },
  { who: 'who was counted, and orders a coffee after it', later: [dish(2, ana)], counted: true, pays: true },
])(
  'of a divided bill a part is paid by $who: $pays',
  ({ first = [], later = [], counted, hasPaid, pays }) => {
    // Only order 0 is divided, so dishes in `later` lie outside it. Unless Ana is counted, her
    // dishes and earlier payment decide.
    const division = {
      id: 'd',
      partes: [],
      comandas: ['0'],
      comensales: counted ? [ana.comensal_id] : [luis.comensal_id],
    }
    const diner = { id: ana.comensal_id, nombre: ana.comensal_nombre, ha_pagado: hasPaid === true }
    expect(paysPart({ comandas: billed([[dish(20, luis), ...first], later]), division }, diner)).toBe(pays)
  },
)
