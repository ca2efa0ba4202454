import { expect, test } from 'vitest'
import { cashbackOffered, hasMenuOf, levelOf } from './club.ts'

const card = { menu_id: 'm1', menu_nombre: 'Menú del día' }

test.each([
  [{ nombre: 'MENÚ: menú del DÍA' }, true],
  [{ nombre: 'Medio  menu:Menú del día' }, true],
  [{ nombre: 'Sopa', menu_id: 'm1' }, true],
  [{ nombre: 'Sopa', menu_id: 'm2' }, false],
  [{ nombre: 'MENÚ: Menú del día', pagado_el: '2026-01-01' }, false],
  [{ nombre: 'MENÚ: Menú del día', estado_item: 'cancelado' as const }, false],
])('%o is the card’s menu: %s', (line, isIt) => expect(hasMenuOf([line], card)).toBe(isIt))

test.each([
  [[], 'MIEMBRO'],
  [[[1, 2]], 'MIEMBRO'],
  [
    [
      [2, 1],
      [0, 1],
    ],
    'ORO',
  ],
  [[[4, 5]], 'ORO'],
  [[[5, 5]], 'DIAMANTE'],
])('who has had as many menus as %j says is %s', (cards, level) => {
  expect(
    levelOf(
      cards.map(([current_stamps, total_redeemed_menus]) => ({ current_stamps, total_redeemed_menus })),
    ),
  ).toBe(level)
})

test.each([
  [0, [], 0],
  [3.2, [], 3.2],
  [100, [5, 10, 15, 20, 25], 30],
])('of %s€ there is offered', (balance, round, most) => {
  expect(cashbackOffered(balance)).toEqual({ round, most })
})
