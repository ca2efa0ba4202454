/*
 * Checks the club's rules on plain data: whether a bill still has a menu that a card can make
 * free, which level the stamps give, and how much cashback is offered.
 */
import { expect, test } from 'vitest'
import { cashbackOffered, clubLevel, hasMenuOf } from './club.ts'
import { billLines } from './orders/bill-lines.ts'
import type { OrderLine } from './orders/order-line.ts'

const card = { menu_id: 'm1', menu_nombre: 'Menú del día' }
/**
 * Its negative price keeps it from counting as a menu to pay; its `club_meta` uses up one.
 */
const free: Partial<OrderLine> = {
  nombre: '🍱 Menú gratis: Menú del día',
  precio_unitario: -12,
  club_meta: { type: 'free_menu', menu_id: 'm1' },
}

// The menu is known by its id or by its name without prefix and case. Two pieces beside one gift
// leave one to pay, one beside one gift leaves none.
test.each<[Partial<OrderLine>[], boolean]>([
  [[{ nombre: 'MENÚ: menú del DÍA' }], true],
  [[{ nombre: 'Medio  menu:Menú del día' }], true],
  [[{ nombre: 'Sopa', menu_id: 'm1' }], true],
  [[{ nombre: 'Sopa', menu_id: 'm2' }], false],
  [[{ nombre: 'MENÚ: Menú del día', pagado_el: '2026-01-01' }], false],
  [[{ nombre: 'MENÚ: Menú del día', estado_item: 'cancelado' }], false],
  [[{ nombre: 'MENÚ: Menú del día', precio_unitario: 0 }], false],
  [[{ nombre: 'MENÚ: Menú del día' }, free], false],
  [[{ nombre: 'MENÚ: Menú del día', cantidad: 2 }, free], true],
])('the card makes a menu free on %o: %s', (lines, isOffered) => {
  const items = lines.map(line => ({ nombre: '', precio_unitario: 12, ...line }))
  expect(hasMenuOf(billLines([{ id: 'o1', items }]), card)).toBe(isOffered)
})

// Each redeemed menu adds nine stamps: 3 + 2 × 9 = 21, so 29 are missing to 50, and 1 of 30 steps
// is 3 %.
test.each([
  [19, 0, 'MIEMBRO', 1, 95],
  [20, 0, 'ORO', 30, 0],
  [3, 2, 'ORO', 29, 3],
  [49, 0, 'ORO', 1, 97],
  [50, 0, 'DIAMANTE', 0, 100],
])('%i stamps and %i free menus are %s', (current_stamps, total_redeemed_menus, name, missing, progress) =>
  expect(clubLevel([{ current_stamps, total_redeemed_menus }])).toMatchObject({ name, missing, progress }),
)

// A balance below the smallest round amount can still be taken whole.
test.each([
  [0, 'EUR', [], 0],
  [3.2, 'EUR', [], 3.2],
  [100, 'EUR', [5, 10, 15, 20, 25], 30],
  [12_000, 'CLP', [5000, 10_000], 12_000],
])('of %s %s there is offered', (balance, currency, round, most) => {
  expect(cashbackOffered(balance, currency)).toEqual({ round, most })
})
