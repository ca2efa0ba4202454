/*
 * Runs a small fixed menu through shownCategories once and checks two things: which categories and
 * groups come out, and which dishes finder lets through. The result is built when the module loads
 * and both tests read it, so a dish added for one test changes what the other expects.
 */
import { expect, test } from 'vitest'
import type { Category, Product } from '../state.ts'
import { finder, type ShownCategory, shownCategories } from './shown.ts'

const category = (id: string, parent_id: string | null = null) => ({ id, nombre: id, parent_id }) as Category
const dish = (nombre: string, categoria_id: string, more: Partial<Product> = {}) =>
  ({ id: nombre, nombre, categoria_id, descripcion: '', solo_menus: false, ...more }) as Product

const names = (shown: ShownCategory[]) =>
  shown.map(({ id, groups }) => [
    id,
    ...groups.map(group => [group.nombre, ...group.products.map(one => one.nombre)]),
  ])

const shown = shownCategories(
  [
    category('Bebidas'),
    category('Vinos', 'Bebidas'),
    category('Zumos', 'Bebidas'),
    category('Menú'),
    category('Carnes'),
  ],
  [
    dish('Rioja', 'Vinos', { descripcion: 'Con cuerpo' }),
    dish('Pan', 'Menú', { solo_menus: true }),
    dish('Jamón', 'Carnes'),
    dish('Solomillo', 'Carnes', { descripcion: 'Con salsa de Rioja' }),
  ],
)

test('a category is shown for the dishes of its parts, and not for those of set menus', () => {
  expect(names(shown)).toEqual([
    ['Bebidas', ['Vinos', 'Rioja']],
    ['Carnes', [null, 'Jamón', 'Solomillo']],
  ])
})

// The first two rows need folding: ' JAMON ' is trimmed and meets "Jamón", and 'rioja' also finds
// Solomillo through its description. A lone space trims to nothing and finds everything but Pan,
// which shownCategories has already dropped.
test.each([
  [' JAMON ', ['Jamón']],
  ['rioja', ['Rioja', 'Solomillo']],
  ['sushi', []],
  [' ', ['Rioja', 'Jamón', 'Solomillo']],
])('a search for "%s"', (text, found) => {
  const dishes = shown.flatMap(({ groups }) => groups.flatMap(({ products }) => products))
  expect(dishes.filter(finder(text)).map(({ nombre }) => nombre)).toEqual(found)
})
