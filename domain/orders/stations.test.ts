/** At which stations dishes are cooked. */
import { expect, test } from 'vitest'
import type { OrderLine } from './order-line.ts'
import { routing, stationOf } from './stations.ts'

const slot = (digit: number) => `${digit}0000000-0000-4000-8000-000000000000`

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
const products = [
  product('steak', 'Solomillo', { categoria_id: 'meat' }),
  product('salad', 'Ensalada', { estacion_id: 'cold' }),
  product('tuna', 'Atún', { estacion_id: 'cold', estaciones_ids: ['cold', 'grill'], categoria_id: 'meat' }),
  product('other steak', 'solomillo', { estacion_id: 'cold' }),
]
const menuDishes = new Map([
  [slot(1), { estacion_id: 'grill', producto_id: 'salad', nombre_libre: null }],
  [slot(2), { estacion_id: null, producto_id: 'salad', nombre_libre: null }],
  [slot(3), { estacion_id: null, producto_id: null, nombre_libre: 'Sopa del día' }],
])
const routes = routing({
  stations: new Map(stations.map(station => [station.id, station])),
  products,
  menuDishes,
})

const menuDish = (id: string, rest = {}) => ({ es_menu: true, id: `menu_${id}_0`, nombre: 'Sopa', ...rest })

test.each<[what: string, dish: Partial<OrderLine>, stations: string[]]>([
  ['by its own station', { estacion_id: 'cold' }, ['cold']],
  [
    'by one of several stations',
    { estacion_id: 'cold', estaciones_ids: ['cold', 'grill'] },
    ['grill', 'cold'],
  ],
  ['by the other stations of its product', { estacion_id: 'cold', producto_id: 'tuna' }, ['grill', 'cold']],
  ['not by category when it has a station', { estacion_id: 'cold', producto_id: 'steak' }, ['cold']],
  ['by the category of its product', { producto_id: 'steak' }, ['grill']],
  ['by the name of a product, the first one of that name', { nombre: 'SOLOMILLO' }, ['grill']],
  [
    'by an earlier product of its name before its own',
    { producto_id: 'other steak', nombre: 'Solomillo' },
    ['grill'],
  ],
  ['not by a name that only looks alike', { nombre: 'Solomillo ' }, []],
  ['by its own category', { categoria_id: 'salads' }, ['cold']],
  ['nowhere without any of these', {}, []],
  ['of a menu: by the station of its place in the menu', menuDish(slot(1)), ['grill']],
  ['of a menu: by the product of that place', menuDish(slot(2)), ['cold']],
  ['of a menu: free dishes at general stations', menuDish(slot(3)), ['general']],
  ['of a menu: free dishes by a product of their name', menuDish(slot(3), { nombre: 'Ensalada' }), ['cold']],
  ['of a menu that was changed: by its station', menuDish(slot(9), { estacion_id: 'cold' }), ['cold']],
  ['of a menu that was changed: by its product', menuDish(slot(9), { producto_id: 'steak' }), ['grill']],
  ['of a menu that was changed: at general stations', menuDish(slot(9)), ['general']],
  ['by its product when its own station is gone', { estacion_id: 'gone', producto_id: 'steak' }, ['grill']],
  ['everywhere when nobody else takes it', { estacion_id: 'gone' }, ['grill', 'cold', 'general']],
])('a dish is routed %s', (_what, dish, stations) => {
  const shownAt = ['grill', 'cold', 'general'].filter(id =>
    routes({ nombre: 'Sopa', ...dish }, new Set([id])),
  )
  expect(shownAt).toEqual(stations)
})

test('a free dish of a menu shows when one of several chosen stations is a general one', () => {
  expect(routes(menuDish(slot(3)), new Set(['grill', 'general']))).toBe(true)
})

test.each<[what: string, dish: Partial<OrderLine>, station: string | undefined]>([
  ['its own', { estacion_id: 'cold', producto_id: 'steak' }, 'cold'],
  ['the first one of its product', { producto_id: 'tuna' }, 'grill'],
  ['that of a product with its name', { nombre: ' ensalada ' }, 'cold'],
  ['that of its product when its own is gone', { estacion_id: 'gone', producto_id: 'steak' }, 'grill'],
  ['that of its place in a menu', menuDish(slot(1)), 'grill'],
  ['none when nothing names one', menuDish(slot(3)), undefined],
])('the station that works on a dish is %s', (_what, dish, station) => {
  expect(stationOf({ nombre: 'Plato', ...dish }, { stations, products, menuDishes })?.id).toBe(station)
})
