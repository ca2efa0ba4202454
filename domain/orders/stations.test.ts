/** At which stations dishes are cooked. */
import { expect, test } from 'vitest'
import type { OrderLine } from './order-line.ts'
import { stationRule } from './stations.ts'

/**
 * The rule finds menu ids by the pattern of a UUID, so these must have its shape: slot(1) is
 * 10000000-0000-4000-8000-000000000000. With two digits the pattern would match from the second
 * character and give another id.
 */
const slot = (digit: number) => `${digit}0000000-0000-4000-8000-000000000000`

/**
 * By default a product claims no station, so each one below states just what leads to its own.
 */
const product = (id: string, nombre: string, rest = {}) => ({
  id,
  nombre,
  estacion_id: null,
  estaciones_ids: [],
  categoria_id: null,
  ...rest,
})

const stations = [
  { id: 'grill', categorias_asignadas: ['meat'] },
  { id: 'cold', categorias_asignadas: ['salads'] },
  { id: 'general', categorias_asignadas: [] },
]
/**
 * Their order counts: names are compared without case, so 'Solomillo' and 'solomillo' are one
 * name, and the steak at place 0 wins over the other one at place 3.
 */
const products = [
  product('steak', 'Solomillo', { categoria_id: 'meat' }),
  product('salad', 'Ensalada', { estacion_id: 'cold' }),
  product('tuna', 'Atún', { estacion_id: 'cold', estaciones_ids: ['cold', 'grill'], categoria_id: 'meat' }),
  product('other steak', 'solomillo', { estacion_id: 'cold' }),
]
/**
 * No dish has slot(9) here: a line with it falls back to its own station and product.
 */
const menuDishes = new Map([
  [slot(1), { estacion_id: 'grill', producto_id: 'salad', nombre_libre: null }],
  [slot(2), { estacion_id: null, producto_id: 'salad', nombre_libre: null }],
  [slot(3), { estacion_id: null, producto_id: null, nombre_libre: 'Sopa del día' }],
])
/**
 * No product is called 'Sopa', so a case without a name of its own is decided by its other keys.
 */
const cookedAt = (dish: Partial<OrderLine>, among = stations) =>
  stationRule({ stations: among, products, menuDishes })({ nombre: 'Sopa', ...dish }).map(({ id }) => id)

const menuDish = (id: string, rest = {}) => ({ es_menu: true, id: `menu_${id}_0`, nombre: 'Sopa', ...rest })

// A dish's own station leads, the others follow in the kitchen's order. The tuna's line names
// 'cold' and its product 'cold' and 'grill'; 'cold' is not listed twice, as the leading one is
// taken out of the others.
test.each<[what: string, dish: Partial<OrderLine>, stations: string[]]>([
  ['at its own station', { estacion_id: 'cold' }, ['cold']],
  ['at several stations', { estacion_id: 'cold', estaciones_ids: ['cold', 'grill'] }, ['cold', 'grill']],
  ['at the other stations of its product', { estacion_id: 'cold', producto_id: 'tuna' }, ['cold', 'grill']],
  ['not by category when it has a station', { estacion_id: 'cold', producto_id: 'steak' }, ['cold']],
  ['by the category of its product', { producto_id: 'steak' }, ['grill']],
  ['by the name of a product, the first one of that name', { nombre: ' SOLOMILLO' }, ['grill']],
  [
    'by an earlier product of its name before its own',
    { producto_id: 'other steak', nombre: 'Solomillo' },
    ['grill'],
  ],
  ['by its own category', { categoria_id: 'salads' }, ['cold']],
  ['at the general stations when nobody claims it', { categoria_id: 'new' }, ['general']],
  ['of a menu: by the station of its place in the menu', menuDish(slot(1)), ['grill']],
  ['of a menu: by the product of that place', menuDish(slot(2)), ['cold']],
  ['of a menu: free dishes at general stations', menuDish(slot(3)), ['general']],
  ['of a menu: free dishes by a product of their name', menuDish(slot(3), { nombre: 'Ensalada' }), ['cold']],
  ['of a menu that was changed: by its station', menuDish(slot(9), { estacion_id: 'cold' }), ['cold']],
  ['of a menu that was changed: by its product', menuDish(slot(9), { producto_id: 'steak' }), ['grill']],
  ['by its product when its own station is gone', { estacion_id: 'gone', producto_id: 'steak' }, ['grill']],
  ['at the general stations when its own is gone', { estacion_id: 'gone' }, ['general']],
])('a dish is cooked %s', (_what, dish, stations) => expect(cookedAt(dish)).toEqual(stations))

// The slice drops the one station without categories, so the fallback list is empty too.
test('without a general station nobody in particular has what no station claims', () =>
  expect(cookedAt({ categoria_id: 'new' }, stations.slice(0, 2))).toEqual([]))
