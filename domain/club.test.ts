import { expect, test } from 'vitest'
import { hasMenuOf } from './club.ts'

const card = { menu_id: 'm1', menu_nombre: 'Menú del día' }

test.each([
  [{ nombre: 'MENÚ: menú del DÍA' }, true],
  [{ nombre: 'Medio  menu:Menú del día' }, true],
  [{ nombre: 'Sopa', menu_id: 'm1' }, true],
  [{ nombre: 'Sopa', menu_id: 'm2' }, false],
  [{ nombre: 'MENÚ: Menú del día', pagado_el: '2026-01-01' }, false],
  [{ nombre: 'MENÚ: Menú del día', estado_item: 'cancelado' as const }, false],
])('%o is the card’s menu: %s', (line, isIt) => expect(hasMenuOf([line], card)).toBe(isIt))
